#include "frameworks/hopkit/PeerlinkSPITransactionRequestor.h"

#include "frameworks/hopkit/ClientSession.h"
#include "frameworks/hopkit/ResponderMsgport.h"

namespace hopkit {
namespace {

using RemoteTransaction = PeerlinkSPITransactionResponderMsgport;

ResultHandler<PeerlinkError> completing(Completion completion) {
  return [completion = std::move(completion)](const Result<PeerlinkError>& code) {
    if (completion) completion(code ? ClientSession::errorIn(*code) : code.error());
  };
}

}  // namespace

void PeerlinkSPITransactionRequestor::beginTransaction(PeerlinkSPITransactionType type, Completion completion) {
  responder_.request<&RemoteTransaction::beginTransaction>(completing(std::move(completion)), type);
}

void PeerlinkSPITransactionRequestor::endTransaction(PeerlinkSPITransactionType type, Completion completion) {
  responder_.request<&RemoteTransaction::endTransaction>(completing(std::move(completion)), type);
}

}  // namespace hopkit
