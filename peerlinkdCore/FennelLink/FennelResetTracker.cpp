/*
 * Turns the driver's reset reports into one of three states and puts a time limit on the two that
 * should pass. A reset that takes longer than its limit is treated as completed, while an
 * interface that stays away too long leads to the `stayedAway_` callback.
 */
#include "peerlinkdCore/FennelLink/FennelResetTracker.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr TimeInterval longestReset = 5s;
constexpr TimeInterval longestAbsence = 20s;

}  // namespace

void FennelResetTracker::handle(WatchdogResetStatus status) {
  switch (status) {
    case WatchdogResetStatus::inProgress:
      interfaceLogger.logError("Watchdog reset in progress");
      return enter(State::resetting);
    case WatchdogResetStatus::complete:
      return completeReset();
    case WatchdogResetStatus::interfaceRemoved:
      interfaceLogger.logError("Driver interface was removed");
      return enter(State::removed);
    case WatchdogResetStatus::interfaceRecreated:
      interfaceLogger.log("Driver interface was re-created");
      return enter(State::running);
  }
}

void FennelResetTracker::completeReset() {
  if (state_ != State::resetting) {
    return interfaceLogger.logError("Watchdog reset completed without a watchdog being in progress");
  }
  interfaceLogger.log("Watchdog reset completed");
  lastWatchdogResetCompletedAt_ = now();
  enter(State::running);
}

TimeInterval FennelResetTracker::timeSinceLastReset() const {
  return lastWatchdogResetCompletedAt_ ? now() - *lastWatchdogResetCompletedAt_ : TimeInterval::never();
}

void FennelResetTracker::enter(State next) {
  // A repeated report ends here, so it does not extend the time limit that is already running.
  if (std::exchange(state_, next) == next) return;
  // The limit of the state just left must not fire in the next one.
  timeLimit_ = {};
  if (next == State::removed) timeLimit_ = {longestAbsence, fennelMain(), stayedAway_};
  if (next != State::resetting) return;
  timeLimit_ = {longestReset, fennelMain(), [this, start = now()] {
                  interfaceLogger.logError("Watchdog reset timed out because it has been in progress since {}",
                                           now() - start);
                  // The timeout ends the reset as a report would and records the time. If the
                  // report still comes, it finds the state `running` and is only logged.
                  completeReset();
                }};
}

}  // namespace peerlink
