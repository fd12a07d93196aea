#include "peerlinkdCore/NANLink/NANResetRecovery.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwareTerminationReason;

constexpr TimeInterval watchdogResetTimeout = 5s;
constexpr TimeInterval recreationTimeout = 20s;
constexpr TimeInterval poweredOffRetryDelay = 10s;
/// When the chip resets again this soon, the services that were restored are taken to be the cause.
constexpr TimeInterval leastTimeBetweenResets = 1s;

}  // namespace

TimeInterval NANResetRecovery::timeSinceLastReset() const {
  return lastWatchdogResetCompletedAt_ ? now() - *lastWatchdogResetCompletedAt_ : TimeInterval::never();
}

void NANResetRecovery::handle(WatchdogResetStatus status) {
  switch (status) {
    case WatchdogResetStatus::inProgress:
      interfaceLogger.logError("Watchdog reset in progress");
      if (state_ == State::running) enter(State::resetting);
      return;
    case WatchdogResetStatus::complete:
      if (state_ != State::running) return completeReset();
      return interfaceLogger.logError("Watchdog reset completed without a watchdog being in progress");
    case WatchdogResetStatus::interfaceRemoved:
      interfaceLogger.logError("Driver interface was removed");
      return enter(State::removed);
    case WatchdogResetStatus::interfaceRecreated:
      interfaceLogger.log("Driver interface was re-created");
      owner_.restoreInterfaces();
      enter(State::resetting);  // The chip may be busy at first, however long the interface was away.
      interfaceLogger.log("Watchdog reset completed");
      return restore();
  }
}

void NANResetRecovery::enter(State next) {
  if (std::exchange(state_, next) != next) enteredAt_ = now();
  timeLimit_ = {};
  if (next == State::running) return;
  timeLimit_ = {next == State::resetting ? watchdogResetTimeout : recreationTimeout, nanMain(),
                [this, began = now()] { timedOut(now() - began); }};
}

void NANResetRecovery::timedOut(TimeInterval elapsed) {
  if (state_ == State::resetting) {
    interfaceLogger.logError("Watchdog reset timed out because it has been in progress since {}", elapsed);
    return completeReset();
  }
  interfaceLogger.logError("Interface re-creation timed out because it has been in progress since {}", elapsed);
  giveUp(WiFiAwareTerminationReason::chipFailure);
}

void NANResetRecovery::completeReset() {
  interfaceLogger.log("Watchdog reset completed");
  const auto sinceLast = timeSinceLastReset();
  if (sinceLast >= leastTimeBetweenResets) return restore();
  interfaceLogger.logError("Last watchdog occurred {} ago, skipping restore", sinceLast);
  giveUp(WiFiAwareTerminationReason::daemonTerminated);
}

void NANResetRecovery::restore() {
  const auto obstacle = owner_.restoreDriver(/*mayWait=*/now() - enteredAt_ < recreationTimeout);
  if (obstacle != Obstacle::none) {
    enter(State::resetting);
    const bool isWiFiOff = obstacle == Obstacle::wiFiIsOff;
    if (isWiFiOff) enteredAt_ = now();  // The chip may be busy when Wi-Fi comes back, however late that is.
    timeLimit_ = {isWiFiOff ? poweredOffRetryDelay : busyDriverRetryDelay, nanMain(), [this] { restore(); }};
    return;
  }
  enter(State::running);
  owner_.restoreAfterReset();
  lastWatchdogResetCompletedAt_ = now();
}

void NANResetRecovery::giveUp(WiFiAwareTerminationReason reason) {
  enter(State::running);
  owner_.giveUpRecovery(reason);
  lastWatchdogResetCompletedAt_ = now();
}

}  // namespace peerlink
