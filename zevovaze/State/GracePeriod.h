#pragma once

#include "platform/queue/Timer.h"

namespace zevovaze {

/// The time in which a fault may mend itself before clients hear of it.
class GracePeriod {
 public:
  /// `onOver` runs on `queue` when a period has passed to its end.
  GracePeriod(const SerialQueue& queue, Task onOver) : queue_{queue}, onOver_{std::move(onOver)} {}

  bool isRunning() const { return state_ == State::running; }
  bool isOver() const { return state_ == State::over; }

  /// Does nothing while the fault is known.
  void begin(TimeInterval length) {
    if (state_ != State::noFault) return;
    state_ = State::running;
    timer_ = {length, queue_, [this] {
                state_ = State::over;
                onOver_();
              }};
  }
  void faultIsGone() {
    state_ = State::noFault;
    timer_ = {};
  }

 private:
  enum class State {
    noFault,
    running,  ///< The fault may still mend itself.
    over,     ///< The fault has lasted too long.
  };

  const SerialQueue queue_;
  const Task onOver_;
  State state_ = State::noFault;
  Timer timer_;
};

}  // namespace zevovaze
