#pragma once

#include "platform/queue/World.h"

namespace platform {

/// A condition variable that also works in the simulation, where a wait lets other tasks run and the clock move.
/// The waiter must hold no lock but the one that it passes, and must not be a destructor: a wait throws `Ended` when
/// its process is killed.
class Condition {
 public:
  /// Returns false if the deadline came first.
  template <class Predicate>
  bool waitUntil(std::unique_lock<std::mutex>& lock, TimePoint deadline, Predicate holds) {
    while (!holds()) {
      if (world_.now() >= deadline) return false;
      world_.wait(changed_, lock, deadline);
    }
    return true;
  }

  template <class Predicate>
  void wait(std::unique_lock<std::mutex>& lock, Predicate holds) {
    waitUntil(lock, TimePoint::distantFuture(), std::move(holds));
  }

  void notifyAll() { world_.notify(changed_); }

 private:
  World& world_ = World::current();
  std::condition_variable changed_;
};

/// Blocks the calling task.
inline void sleepFor(TimeInterval interval) {
  std::mutex mutex;
  std::unique_lock lock{mutex};
  Condition{}.waitUntil(lock, now() + interval, [] { return false; });
}

}  // namespace platform
