#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwareTerminationReason;

constexpr TimeInterval watchdogResetTimeout = 5s;
constexpr TimeInterval recreationTimeout = 20s;
/// A chip that resets again this soon is taken to be failing over what we give it.
constexpr TimeInterval leastTimeBetweenResets = 1s;

}  // namespace

TimeInterval NANInterface::timeSinceLastWatchdogReset() const {
  return lastWatchdogResetCompletedAt_ ? now() - *lastWatchdogResetCompletedAt_ : TimeInterval::never();
}

void NANInterface::handleWatchdogReset(WatchdogResetStatus status) {
  switch (status) {
    case WatchdogResetStatus::inProgress:
      return watchdogResetBegan();
    case WatchdogResetStatus::complete:
      return watchdogResetCompleted();
    case WatchdogResetStatus::interfaceRemoved:
      return interfaceWasRemoved();
    case WatchdogResetStatus::interfaceRecreated:
      return interfaceWasRecreated();
  }
}

void NANInterface::watchdogResetBegan() {
  logger.logError("Watchdog reset in progress");
  if (isWatchdogResetInProgress()) return;
  const auto expire = [this, began = now()] {
    logger.logError("Watchdog reset timed out because it has been in progress since {}", now() - began);
    watchdogResetCompleted();
  };
  watchdogResetInProgressExpiryTimer_ = {watchdogResetTimeout, nanMain(), expire};
}

void NANInterface::watchdogResetCompleted() {
  if (!isWatchdogResetInProgress())
    return logger.logError("Watchdog reset completed without a watchdog being in progress");
  logger.log("Watchdog reset completed");
  const auto sinceLast = timeSinceLastWatchdogReset();
  if (sinceLast >= leastTimeBetweenResets) return restore();
  logger.logError("Last watchdog occurred {} ago, skipping restore", sinceLast);
  giveUpRecovery(WiFiAwareTerminationReason::daemonTerminated);
}

void NANInterface::interfaceWasRemoved() {
  logger.logError("Driver interface was removed");
  const auto expire = [this, began = now()] {
    logger.logError("Interface re-creation timed out because it has been in progress since {}", now() - began);
    giveUpRecovery(WiFiAwareTerminationReason::chipFailure);
  };
  watchdogResetInProgressExpiryTimer_ = {recreationTimeout, nanMain(), expire};
}

void NANInterface::interfaceWasRecreated() {
  logger.log("Driver interface was re-created");
  // Addresses are taken only while the link is up. The restore brings it back to what the state asks for.
  linkState.updateCachedValue(WiFiInterfaceLinkState::linkUp);
  linkState.reapply();
  macAddress.reapply();
  ipv6Addresses.reapply();
  recreate(companionLowLatencyInterface_, &NANInterface::createCompanionLowLatencyInterface, "low latency");
  recreate(dataInterface_, &NANInterface::createNANDataInterface, "nan data");
  logger.log("Watchdog reset completed");
  restore();
}

void NANInterface::recreate(std::unique_ptr<WiFiInterface>& interface, WiFiInterface& (NANInterface::*create)(),
                            std::string_view kind) {
  if (!interface) return;
  const auto name = interface->interfaceName;
  interface.reset();
  try {
    (this->*create)();
  } catch (const WiFiError&) {
    logger.logError("Failed to recover the {} interface {}", kind, name);
  }
}

/// Cluster, election metric, channels and custom attributes are not written again: the chip may keep its defaults.
void NANInterface::restore() {
  watchdogResetInProgressExpiryTimer_ = {};
  linkState.reapply();
  if (companionLowLatencyInterface_) companionLowLatencyInterface_->linkState.reapply();
  if (dataInterface_) dataInterface_->linkState.reapply();
  countryCode.reapply();
  discoveryBeaconTransmissionSchedule.reapply();
  dwAwakePeriods.reapply();
  updateDriverState();
  const DriverEvent completion{WatchdogResetStatus::complete};
  if (outOfBoundActionFrameTransmitter) outOfBoundActionFrameTransmitter->handleEvent(completion);
  discoveryEngine_->handleEvent(completion);
  peers_.updateAll([](NANPeer& peer) { peer.assignedKeepAliveUUID.reset(); });
  lastWatchdogResetCompletedAt_ = now();
}

void NANInterface::giveUpRecovery(WiFiAwareTerminationReason reason) {
  watchdogResetInProgressExpiryTimer_ = {};
  switchOffRetryTimer_ = {};
  discoveryEngine_->reset(reason);
  adoptState(NANState::disabled);
  updateDriverState();
  lastWatchdogResetCompletedAt_ = now();
}

}  // namespace peerlink
