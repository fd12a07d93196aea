/*
 * Runs a handler on a queue, once or repeatedly, through an alarm of the queue's lane. `arm` sets
 * the alarm, whose task calls `fire`, and `fire` arms the next repeat before it runs the handler.
 */
#include "platform/queue/Timer.h"

namespace platform {

struct Timer::Armed : std::enable_shared_from_this<Armed> {
  Armed(const SerialQueue& queue, TimeInterval repeat, Task handler)
      : queue{queue}, repeat{repeat}, handler{std::move(handler)}, alarm{queue.lane().alarm()} {}

  /// The alarm's task holds a timer weakly, except for a one-shot timer that has no other owner.
  void arm(TimePoint next, std::shared_ptr<Armed> keeper = nullptr) {
    deadline = next;
    // A one-shot's `keeper` is released on return, so a timer that never comes due does not keep
    // itself alive.
    if (deadline == TimePoint::distantFuture()) return;
    alarm->set(deadline, [weak = weak_from_this(), keeper = std::move(keeper)]() mutable {
      auto self = weak.lock();
      if (!self) return;
      keeper.reset();
      // The queue is copied because the lambda may drop the last reference to the timer once
      // `fire` returns.
      SerialQueue{self->queue}.perform([&] { std::exchange(self, nullptr)->fire(); });
    });
  }

  void fire() {
    // A repeat of zero or less counts as none, which also keeps the remainder below from dividing
    // by zero.
    if (!repeat.isNever() && repeat > TimeInterval{}) {
      const auto lateness = (now() - deadline).nanoseconds();
      // Skips the missed repeats but stays on the grid: due at 4 s, run at 9 s and repeated every
      // 2 s, the lateness of 5 s is cut to 4 s, and the next deadline is 4 + 4 + 2 = 10 s.
      arm(deadline + std::chrono::nanoseconds{lateness - lateness % repeat.nanoseconds()} + repeat);
    }
    handler();
  }

  const SerialQueue queue;
  const TimeInterval repeat;
  const Task handler;
  const std::unique_ptr<Alarm> alarm;
  TimePoint deadline;
};

Timer::Timer(TimeInterval after, const SerialQueue& queue, Task handler)
    : Timer{after, queue, TimeInterval::never(), std::move(handler)} {}

Timer::Timer(TimeInterval after, const SerialQueue& queue, TimeInterval repeat, Task handler)
    : armed_{std::make_shared<Armed>(queue, repeat, std::move(handler))} {
  armed_->arm(now() + after);
}

void Timer::scheduleOneShot(TimeInterval after, const SerialQueue& queue, Task handler) {
  const auto armed = std::make_shared<Armed>(queue, TimeInterval::never(), std::move(handler));
  armed->arm(now() + after, armed);
}

}  // namespace platform
