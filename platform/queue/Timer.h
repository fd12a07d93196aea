#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

/// Calls a handler on a queue, never early. It is armed from construction until it is destroyed or replaced; when
/// that happens on its queue, the handler's own call included, it never fires again, even if it was already due.
class Timer {
 public:
  Timer() = default;  ///< Not armed.
  Timer(TimeInterval after, const SerialQueue& queue, Task handler);
  /// Repeats on a fixed grid; firings that a busy queue has missed become one.
  Timer(TimeInterval after, const SerialQueue& queue, TimeInterval repeat, Task handler);

  Timer(Timer&&) = default;
  Timer& operator=(Timer&&) = default;

  /// Fires once and cannot be cancelled.
  static void scheduleOneShot(TimeInterval after, const SerialQueue& queue, Task handler);

  /// Whether it holds a handler, also one that has fired.
  explicit operator bool() const { return armed_ != nullptr; }

 private:
  struct Armed;
  std::shared_ptr<Armed> armed_;
};

}  // namespace platform
