#include "radiostatd/Submission/Submitter.h"

#include "radiostatd/Submission/MessageStore.h"

namespace radiostatd {

std::optional<RSError> RSMessageTelemSubmitter::submitMessage(const Message& message) {
  const auto error = deliver(message);
  if (store_) store_->messageWasSubmittedWithUUID(message.uuid());
  return error;
}

}  // namespace radiostatd
