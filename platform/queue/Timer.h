#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

/// Calls a handler on a queue, never early. A timer is armed from its construction until it is destroyed or replaced.
/// If that happens on its queue, even inside the handler, the timer never fires again, although it may be due.
class Timer {
 public:
  Timer() = default;  ///< Makes a timer that is not armed.
  Timer(TimeInterval after, const SerialQueue& queue, Task handler);
  /// Repeats at fixed multiples of `repeat`. Firings that a busy queue has missed are merged into one.
  Timer(TimeInterval after, const SerialQueue& queue, TimeInterval repeat, Task handler);

  Timer(Timer&&) = default;
  Timer& operator=(Timer&&) = default;

  /// Fires once and cannot be cancelled.
  static void scheduleOneShot(TimeInterval after, const SerialQueue& queue, Task handler);

  /// Tells whether the timer holds a handler. It still does after it has fired.
  explicit operator bool() const { return armed_ != nullptr; }

 private:
  struct Armed;
  std::shared_ptr<Armed> armed_;
};

}  // namespace platform
