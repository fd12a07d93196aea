#include "peerlinkdCore/FennelLink/FennelLink.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {
namespace {

constexpr int mostCleanUpRetries = 3;
constexpr TimeInterval followRetryDelay = 1s;
/// A driver that has just made the interface anew may be too busy at first to take what keeps the link on.
constexpr TimeInterval longestRestoration = 5s;
constexpr TimeInterval resetRecoveryWindow = 10s;

WiFiInterfaceLinkState linkStateFor(bool isPoweredOn) {
  return isPoweredOn ? WiFiInterfaceLinkState::linkUp : WiFiInterfaceLinkState::linkDown;
}

void removeNeighbors(FennelLink& link) {
  link.neighborDiscoveryTable.removeAll();
  if (auto* companion = link.companionLowLatencyInterface()) companion->neighborDiscoveryTable.removeAll();
}

}  // namespace

FennelLink::FennelLink(const std::shared_ptr<FennelWiFiDriver>& driver, std::shared_ptr<Components> components)
    : WiFiInterface{"FennelInterface", driver}, components{std::move(components)}, driver_{*driver} {}

void FennelLink::prepareDriver() {
  if (driver_.isSyncEnabled() != true) rotateAddress();
  clearServices();
  activities_.endAbandonedActivities();
  neighborDiscoveryTable.removeAll();
}

void FennelLink::equipInterface() {
  addresses_.restore();
  createCompanion();
  linkState.set(linkStateFor(components->infraInterface->power()));
  try {
    driver_.addMulticastAddress(WiFiAddress::fennelMulticastAddress);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to set Fennel multicast address because: {}", error);
  }
}

/// A busy driver is asked again even if nobody needs the companion interface, because that may still have the
/// neighbour entries of a killed daemon. Any other failure is only logged.
void FennelLink::createCompanion() {
  companionRetryTimer_ = {};
  try {
    addresses_.createCompanionLowLatencyInterface();
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to create the companion low latency interface for Fennel: {}", error);
    if (isTransient(error)) companionRetryTimer_ = {busyDriverRetryDelay, fennelMain(), [this] { createCompanion(); }};
  }
  companionReplaced();
}

void FennelLink::clearServices() {
  try {
    driver_.sendServiceRequest(/*isAdding=*/false, {}, std::nullopt);
    restoreServices();  // A repeated attempt has taken away the services of this daemon's clients too.
  } catch (const WiFiError& error) {
    if (isInterfaceMissing(error)) return;
    interfaceLogger.logError("Failed to clear all Fennel services because: {}", error);
    if (isTransient(error))
      clearServicesRetryTimer_ = {busyDriverRetryDelay, fennelMain(), [this] { clearServices(); }};
  }
}

// The state

void FennelLink::setState(NANState state) {
  fennelMain().assertCurrent();
  if (state == state_) return;
  if (state == NANState::disabled && !isAddressNeeded()) {
    rotateAddress();
    addresses_.updateCompanionInterfaceMACAddress();
  }
  enter(state);
  if (state == NANState::disabled) peers_.ageOutAllPeers();
  stateChanged();
  finishStateChange(0);
}

void FennelLink::enter(NANState state) {
  state_ = state;
  cleanUpRetryTimer_ = {};
  if (state == NANState::enabled) {
    transaction_.emplace("morvanesys.peerlinkd.fennel_transaction");
  } else {
    transaction_.reset();
  }
}

/// A disabled link must be left without neighbour entries. The retries come after 1, 2 and 3 seconds.
void FennelLink::finishStateChange(int retries) {
  try {
    if (state_ == NANState::disabled) removeNeighbors(*this);
    interfaceLogger.log("{} {} Fennel after {}", *this, state_, retriesDescription(retries));
  } catch (const WiFiError& error) {
    if (retries == mostCleanUpRetries) {
      return interfaceLogger.logError("Giving up attempt to {} Fennel after {}", verb(state_),
                                      retriesDescription(retries));
    }
    const auto retry = retries + 1;
    interfaceLogger.logError("Fennel failed to be {} because: {}. Attempting retry #{}", state_, error, retry);
    cleanUpRetryTimer_ = {retry * 1s, fennelMain(), [this, retry] { finishStateChange(retry); }};
  }
}

void FennelLink::followDriver() {
  followRetryTimer_ = {};
  if (activities_.isSuspended() || resets_.isInterfaceGone()) return;
  if (const auto isOn = driver_.isSyncEnabled()) return adopt(*isOn ? NANState::enabled : NANState::disabled);
  followRetryTimer_ = {followRetryDelay, fennelMain(), [this] { followDriver(); }};
}

void FennelLink::adopt(NANState state) {
  setState(state);
  adoptedState();
}

void FennelLink::followPower(bool isOn) {
  interfaceLogger.log("WiFi powered {}, setting link {} on {}", isOn ? "on" : "off", isOn ? "up" : "down", *this);
  if (!isOn) setState(NANState::disabled);  // This comes first, because a new address raises the link.
  linkState.set(linkStateFor(isOn));
  if (isOn) followDriver();  // The driver reports nothing if it was too busy to notice that the link was down.
}

// Addresses

void FennelLink::rotateAddress() {
  linkState.set(WiFiInterfaceLinkState::linkUp);
  if (activities_.isMACAddressInUse()) return interfaceLogger.log("Skipping address rotation because in use");
  addresses_.updateFennelInterfaceMACAddress(
      components->preferences.fennelMACAddress.get().value_or(WiFiAddress::random()));
}

void FennelLink::forceIPV6() {
  if (components->infraInterface->power()) addresses_.forceIPV6();
}

// Resets

bool FennelLink::isRecoveringFromWatchdogReset() const {
  return resets_.timeSinceLastReset() < resetRecoveryWindow && !components->infraInterface->currentNetwork();
}

void FennelLink::handle(WatchdogResetStatus status) {
  resets_.handle(status);
  if (status == WatchdogResetStatus::interfaceRemoved) interfaceRemoved();
  if (status == WatchdogResetStatus::interfaceRecreated) restoreInterface();
}

/// The peers come back with their next frames, and their traffic registrations with them.
void FennelLink::restoreInterface() {
  equipInterface();
  restoreServices();
  activities_.restore();
  try {
    neighborDiscoveryTable.removeAll();
    peers_.resetPeerPresencePosted();
  } catch (const WiFiError&) {
    interfaceLogger.logError("Failed to clear all previous peer presence after interface recovery");
  }
  peers_.ageOutAllPeers();
  followRetryTimer_ = {longestRestoration, fennelMain(), [this] { followDriver(); }};
}

}  // namespace peerlink
