#pragma once

#include <memory>
#include <mutex>
#include <utility>

namespace wlanctl {

struct Scan;

/// The scan of a handle whose scan-done event has not come yet. The scanning thread sets it before it sends its
/// request, and the thread that receives the handle's events takes it.
class PendingScan {
 public:
  using Mark = std::shared_ptr<const Scan>;

  Mark exchange(Mark next) {
    const std::lock_guard lock{mutex_};
    return std::exchange(mark_, std::move(next));
  }

  /// Does nothing if another thread has changed the pending scan since it was `expected`.
  void replace(const Mark& expected, Mark next) {
    const std::lock_guard lock{mutex_};
    if (mark_ == expected) mark_ = std::move(next);
  }

 private:
  std::mutex mutex_;
  Mark mark_;
};

}  // namespace wlanctl
