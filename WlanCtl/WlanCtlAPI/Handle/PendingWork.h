#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <variant>

#include "platform/queue/Condition.h"

namespace wlanctl {

/// What the driver has been asked to do, and whose event has not come yet. The driver tells every client of each end,
/// so an event that finds nothing here has ended another client's work. Any thread may call.
template <class Work>
class PendingWork {
 public:
  /// `send` asks the driver. If it returns an error, earlier work stays pending.
  template <class F>
  std::int32_t start(Work work, F send) {
    {
      const std::lock_guard lock{mutex_};
      ++requests_;
    }
    const auto error = send();
    const std::lock_guard lock{mutex_};
    if (error == 0) work_ = std::move(work);
    --requests_;
    answered_.notifyAll();
    return error;
  }

  /// Returns none if an event has ended another client's work. While a request is under way nobody can tell, because
  /// the event of quick work comes before the answer.
  std::optional<Work> take() {
    std::unique_lock lock{mutex_};
    answered_.wait(lock, [&] { return requests_ == 0; });
    return std::exchange(work_, std::nullopt);
  }

  /// Puts back what `take` has returned, unless other work has started since.
  void putBack(Work work) {
    const std::lock_guard lock{mutex_};
    if (!work_) work_ = std::move(work);
  }

 protected:
  mutable std::mutex mutex_;
  std::optional<Work> work_;

 private:
  platform::Condition answered_;
  int requests_ = 0;
};

/// An ANQP query or a ranging run.
using PendingQuery = PendingWork<std::monostate>;

class ScanResultList;

struct ScanWork {
  bool isBlocking() const { return !results; }

  /// The event of an asynchronous scan fills this list. A blocking scan has none and fetches its own results.
  std::shared_ptr<ScanResultList> results;
};

class PendingScan : public PendingWork<ScanWork> {
 public:
  bool isAsynchronous() const {
    const std::lock_guard lock{mutex_};
    return work_ && !work_->isBlocking();
  }

  /// A blocking scan stays noted after its end if nobody monitors its event. The end of another client's scan would
  /// then pass for its own.
  void forgetBlocking() {
    const std::lock_guard lock{mutex_};
    if (work_ && work_->isBlocking()) work_.reset();
  }
};

/// All that is pending over one binding of a handle.
struct PendingWorks {
  PendingScan scan;
  PendingQuery anqp;
  PendingQuery ranging;
  std::atomic<bool> isScanCallRunning = false;
};

}  // namespace wlanctl
