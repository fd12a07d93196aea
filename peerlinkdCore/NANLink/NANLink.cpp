#include "peerlinkdCore/NANLink/NANLink.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/WiFiInterface/InterfaceAddress.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANOutOfBoundActionFrameTransmitter.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink {
namespace {

constexpr int switchAttempts = 2;
constexpr TimeInterval switchOffRetryInterval = 5s;
constexpr TimeInterval logsnareInterval = 5s;

}  // namespace

NANLink::NANLink(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
                 NANDriverCapabilities capabilities)
    : WiFiInterface{"NANInterface", driver},
      components{std::move(components)},
      nanCapabilities{std::move(capabilities)},
      driver_{*driver},
      settings_{std::make_unique<NANDriverSettings>(*driver)},
      peers_{std::make_unique<NANPeerTable>()},
      transmitter_{std::make_unique<NANOutOfBoundActionFrameTransmitter>(*this)} {
  clearNeighbors();
}

void NANLink::clearNeighbors() {
  try {
    neighborDiscoveryTable.removeAll();
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to initially clear the peer presence table because {}", error);
  }
}

NANLink::~NANLink() { interfaceLogger.logInfo("Destroyed {}", *this); }

bool NANLink::supportsDataTransfer() const { return driver_.capabilities().supportsNANDataTransfer(); }

bool NANLink::supportsSimultaneousDualBand() const { return driver_.capabilities().supportsSimultaneousDualBand(); }

std::size_t NANLink::timerCount() const {
  return transmitter_->timerCount() + std::ranges::count(std::array{peers_->hasTimer(), isWatchdogResetInProgress(),
                                                                    static_cast<bool>(switchOffRetryTimer_)},
                                                         true);
}

void NANLink::ensureEnabled() const {
  nanMain().assertCurrent();
  if (!isUsable()) throw WiFiError{PeerlinkError::unavailable};
}

void NANLink::setState(NANState state) {
  nanMain().assertCurrent();
  if (state == state_) return;
  if (state == NANState::enabled) {
    const auto address = components->preferences.nanMACAddress.get().value_or(WiFiAddress::random());
    assignAddress(*this, address.locallyAdministered());
    secondaryInterfaces_.renewAddresses();
  }
  enter(state);
  if (isWatchdogResetInProgress()) return;  // The driver is switched when the reset ends.
  if (driverAgrees())
    interfaceLogger.logError("Ignoring request to {} NAN because it is already {}", verb(state_), state_);
  updateDriverState();
}

/// Does all that follows from a state on the daemon's side, whatever the driver says. While NAN is on, the daemon holds
/// an activity transaction and keeps the link recovery of the infrastructure connection off.
void NANLink::enter(NANState state) {
  if (std::exchange(state_, state) == state) return;
  lastUpdatedStateAt_ = now();
  const bool isEnabled = state == NANState::enabled;
  if (isEnabled) {
    transaction_.emplace("morvanesys.peerlinkd.nan_transaction");
  } else {
    transaction_.reset();
  }
  components->infraInterface->updateDisableLinkRecovery(isEnabled);
  stateChanged();
  if (isEnabled) return;
  endServices(hopkit::WiFiAwareTerminationReason::daemonTerminated);
  transmitter_->reset();
  peers_->clear();
  deviceRole_.reset();
  secondaryInterfaces_.wantsDataLink_ = false;
}

bool NANLink::driverAgrees() const { return driver_.isNANEnabled() == (state_ == NANState::enabled); }

/// The links come up before NAN is switched on, and go down after it is switched off.
void NANLink::updateDriverState() {
  if (state_ == NANState::enabled) updateLinks();
  if (!driverAgrees()) switchDriver();
  updateLinks();
}

void NANLink::switchDriver() {
  bool isThere = true;
  for (int retries = 0; retries < switchAttempts; ++retries) {
    try {
      driver_.setNANEnabled(state_ == NANState::enabled);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to {} NAN because {}", verb(state_), error);
      isThere = isTransient(error);
    }
    if (!driverAgrees()) continue;
    return interfaceLogger.log("{} {} NAN after {}", *this, state_, retriesDescription(retries));
  }
  interfaceLogger.logError("Giving up attempt to {} NAN after {}", verb(state_),
                           retriesDescription(switchAttempts - 1));
  const auto isOn = driver_.isNANEnabled();
  enter(isOn == true ? NANState::enabled : NANState::disabled);
  const bool mayBeOn = isOn.value_or(isThere);  // The driver may just be too busy to tell.
  if (!mayBeOn || hasServices()) return;
  switchOffRetryTimer_ = {switchOffRetryInterval, nanMain(), [this] { switchOffAgain(); }};
}

void NANLink::switchOffAgain() {
  switchOffRetryTimer_ = {};
  if (hasServices()) return;
  enter(NANState::disabled);
  if (!isWatchdogResetInProgress()) updateDriverState();
}

void NANLink::updateLinks() {
  linkState.set(state_ == NANState::enabled ? WiFiInterfaceLinkState::linkUp : WiFiInterfaceLinkState::linkDown);
  secondaryInterfaces_.updateLinks();
}

void NANLink::restoreInterfaces() {
  // The driver takes addresses only while the link is up. `restoreDriver` lowers the link again if NAN is off.
  linkState.updateCachedValue(WiFiInterfaceLinkState::linkUp);
  linkState.reapply();
  macAddress.reapply();
  ipv6Addresses.reapply();
  clearNeighbors();
  secondaryInterfaces_.recreate();
  ++interfaceGeneration_;
}

NANResetRecovery::Obstacle NANLink::restoreDriver(bool mayWait) {
  using enum NANResetRecovery::Obstacle;
  linkState.reapply();
  secondaryInterfaces_.reapplyLinks();
  countryCode.reapply();
  settings_->reapply();
  try {
    if (!driverAgrees()) driver_.setNANEnabled(state_ == NANState::enabled);
    updateLinks();  // The driver is not asked again, because it may be too busy to say that it has followed.
  } catch (const WiFiError& error) {
    if (error.is(Morvane80211Status{platform::errors::poweredOff})) return wiFiIsOff;
    if (isTransient(error) && mayWait) return chipIsBusy;
    updateDriverState();
  }
  return none;
}

void NANLink::restoreAfterReset() {
  transmitter_->watchdogResetCompleted();
  restoreServices();
}

void NANLink::giveUpRecovery(hopkit::WiFiAwareTerminationReason reason) {
  endServices(reason);
  enter(NANState::disabled);
  updateDriverState();
}

void NANLink::handleMACAddressChanged() {
  if (adoptReportedAddress(*this)) secondaryInterfaces_.followAddressChange();
}

void NANLink::handleRoleChanged(NANRole role) {
  if (state_ == NANState::enabled) deviceRole_ = role;
}

void NANLink::triggerLogsnare(std::string_view reason) {
  if (lastHostTriggeredLogsnare_ && now() - *lastHostTriggeredLogsnare_ <= logsnareInterval) return;
  lastHostTriggeredLogsnare_ = now();
  try {
    driver_.writeDriverLogMessage(reason);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed because {} while triggering a logsnare for {}", error, reason);
  }
}

}  // namespace peerlink
