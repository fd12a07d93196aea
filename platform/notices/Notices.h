#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

enum class NoticeStatus : std::uint32_t {
  success,
  invalidName,
  invalidToken,
  invalidPort,
  invalidFile,
  invalidSignal,
  invalidRequest,
  notAuthorized,
  optionDisabled,
  serverNotFound,
  nullInput,
};

std::string_view notificationStatusDescription(NoticeStatus status);

/// Tells all observers of `name` on this machine, those of this process too. A notice carries nothing and is not kept
/// for later observers. Whoever may write to the runtime directory may post.
NoticeStatus postNotice(std::string_view name);

/// Calls a handler on a queue after a notice was posted; posts close together may become one call. Once the observer is
/// destroyed on its queue, the handler is never called again.
class NoticeObserver {
 public:
  NoticeObserver() = default;  ///< Makes an observer that is not registered.
  NoticeObserver(std::string_view name, const SerialQueue& queue, Task handler);

  NoticeObserver(NoticeObserver&&) = default;
  NoticeObserver& operator=(NoticeObserver&&) = default;

  bool isValid() const { return watch_ != nullptr; }
  /// Tells whether the registration succeeded.
  NoticeStatus status() const { return status_; }

 private:
  std::shared_ptr<void> watch_;
  NoticeStatus status_ = NoticeStatus::invalidToken;
};

}  // namespace platform
