#include "peerlinkdCore/FennelLink/FennelResetTracker.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr TimeInterval longestReset = 5s;
constexpr TimeInterval longestAbsence = 20s;

}  // namespace

void FennelResetTracker::resetStarted() {
  interfaceLogger.logError("Watchdog reset in progress");
  enter(State::resetting);
}

void FennelResetTracker::resetCompleted() {
  if (state_ != State::resetting) {
    return interfaceLogger.logError("Watchdog reset completed without a watchdog being in progress");
  }
  interfaceLogger.log("Watchdog reset completed");
  lastWatchdogResetCompletedAt_ = now();
  enter(State::running);
}

void FennelResetTracker::interfaceRemoved() {
  interfaceLogger.logError("Driver interface was removed");
  enter(State::removed);
}

void FennelResetTracker::interfaceRecreated() {
  interfaceLogger.log("Driver interface was re-created");
  enter(State::running);
}

TimeInterval FennelResetTracker::timeSinceLastReset() const {
  return lastWatchdogResetCompletedAt_ ? now() - *lastWatchdogResetCompletedAt_ : TimeInterval::never();
}

void FennelResetTracker::enter(State next) {
  if (std::exchange(state_, next) == next) return;
  timeLimit_ = {};
  if (next == State::removed) timeLimit_ = {longestAbsence, fennelMain(), stayedAway_};
  if (next != State::resetting) return;
  timeLimit_ = {longestReset, fennelMain(), [this, start = now()] {
                  interfaceLogger.logError("Watchdog reset timed out because it has been in progress since {}",
                                           now() - start);
                  resetCompleted();
                }};
}

}  // namespace peerlink
