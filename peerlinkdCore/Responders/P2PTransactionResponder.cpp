#include "peerlinkdCore/Responders/P2PTransactionResponder.h"

#include "peerlinkdCore/Activities/ActivityLog.h"

namespace peerlink {

void P2PTransactionResponder::beginTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) {
  activityLogger.logInfo("{} is starting transaction: {}", *session(), hopkit::description(type));
  if (auto completion = admit<PeerlinkError>(std::move(reply), PeerlinkError::insufficientResources))
    coordinator_.beginTransaction(type, session(), std::move(completion));
}

void P2PTransactionResponder::endTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) {
  activityLogger.logInfo("{} is ending transaction: {}", *session(), hopkit::description(type));
  if (auto completion = admit<PeerlinkError>(std::move(reply), PeerlinkError::insufficientResources))
    coordinator_.endTransaction(type, session(), std::move(completion));
}

}  // namespace peerlink
