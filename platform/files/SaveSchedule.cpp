/*
 * Lets `saveSoon` mark changes as due and set a timer, whose `saveNow` writes them, answers the
 * waiting tasks and tries again after a failure.
 */
#include "platform/files/SaveSchedule.h"

namespace platform {
namespace {

constexpr auto shortestPause = 100ms;
constexpr auto pauseAfterFailure = 10s;

}  // namespace

void SaveSchedule::saveNow() {
  const bool isOnDisk = write_();
  state_ = isOnDisk ? State::saved : State::failed;
  nextWrite_ = isOnDisk ? Timer{} : Timer{pauseAfterFailure, queue_, [this] { saveNow(); }};
  earliestWrite_ = now() + shortestPause;
  // The list is emptied first, so a task may call `whenSaved` again.
  for (auto& task : std::exchange(waiting_, {})) task(isOnDisk);
}

void SaveSchedule::saveSoon() {
  if (std::exchange(state_, State::due) == State::due) return;
  nextWrite_ = {std::max(earliestWrite_, now()) - now(), queue_, [this] { saveNow(); }};
}

void SaveSchedule::whenSaved(Task task) {
  if (state_ != State::due) return task(state_ == State::saved);
  waiting_.push_back(std::move(task));
}

}  // namespace platform
