#pragma once

#include <memory>
#include <optional>

#include "platform/queue/Condition.h"

namespace wlanctl {

struct AsynchronousScan;

/// The scan of a handle whose scan-done event has not come yet. Any thread may call.
class PendingScan {
 public:
  /// It is null for a blocking scan, which fetches its own results.
  using Mark = std::shared_ptr<AsynchronousScan>;

  /// `send` asks the driver for the scan. If it returns an error, an earlier asynchronous scan stays pending. An
  /// earlier blocking one is forgotten in any case, or its mark would turn another client's event into the end of
  /// `scan`.
  template <class F>
  std::int32_t start(Mark scan, F send) {
    {
      const std::lock_guard lock{mutex_};
      if (mark_ && !*mark_) mark_.reset();
      ++requests_;
    }
    const auto error = send();
    const std::lock_guard lock{mutex_};
    if (error == 0) mark_ = std::move(scan);
    --requests_;
    answered_.notifyAll();
    return error;
  }

  /// Returns none if an event has ended another client's scan. While a request is under way nobody can tell, because
  /// the event of a quick scan comes before the answer.
  std::optional<Mark> take() {
    std::unique_lock lock{mutex_};
    answered_.wait(lock, [&] { return requests_ == 0; });
    return std::exchange(mark_, std::nullopt);
  }

  /// Puts back what `take` has returned, unless another scan has started since.
  void putBack(Mark scan) {
    const std::lock_guard lock{mutex_};
    if (!mark_) mark_ = std::move(scan);
  }

  bool isAsynchronous() const {
    const std::lock_guard lock{mutex_};
    return mark_ && *mark_;
  }

  void clear() {
    const std::lock_guard lock{mutex_};
    mark_.reset();
  }

 private:
  mutable std::mutex mutex_;
  platform::Condition answered_;
  int requests_ = 0;
  std::optional<Mark> mark_;
};

}  // namespace wlanctl
