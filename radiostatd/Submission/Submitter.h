#pragma once

#include "radiostatd/Submission/MessageStore.h"

namespace radiostatd {

/// Hands the messages of one group type to their sink. A submitter belongs to the engine's queue; `Submitters.h` makes
/// the one of each group.
class RSMessageTelemSubmitter {
 public:
  /// A message leaves `store`, if there is one, once its submission has been tried, whatever the outcome.
  explicit RSMessageTelemSubmitter(RSMessageTelemStore* store = nullptr) : store_{store} {}
  RSMessageTelemSubmitter(const RSMessageTelemSubmitter&) = delete;
  virtual ~RSMessageTelemSubmitter() = default;

  std::optional<RSError> submitMessage(const Message& message) {
    const auto error = deliver(message);
    if (store_) store_->messageWasSubmittedWithUUID(message.uuid());
    return error;
  }

 private:
  virtual std::optional<RSError> deliver(const Message& message) = 0;

  RSMessageTelemStore* const store_;
};

}  // namespace radiostatd
