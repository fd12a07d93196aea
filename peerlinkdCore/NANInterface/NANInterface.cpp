#include "peerlinkdCore/NANInterface/NANInterface.h"

#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"

namespace peerlink {
namespace {

constexpr NANAttribute::MasterIndication defaultElectionMetric{.masterPreference = 10, .randomFactor = 0};
constexpr NANAwakeDWPeriods defaultAwakePeriods{NANAwakeDWInterval::one, NANAwakeDWInterval::zero};
constexpr int switchAttempts = 2;
constexpr TimeInterval switchOffRetryInterval = 5s;
constexpr TimeInterval logsnareInterval = 5s;

NANAttribute::List listOf(const NANInterface::CustomAttributes& attributes) {
  NANAttribute::List list;
  for (const auto& [type, attribute] : attributes) list.push_back(attribute);
  return list;
}

void setLink(WiFiInterface* interface, bool isUp) {
  using enum WiFiInterfaceLinkState;
  if (interface != nullptr) interface->linkState.set(isUp ? linkUp : linkDown);
}

}  // namespace

std::shared_ptr<NANInterface> NANInterface::make(const std::shared_ptr<NANWiFiDriver>& driver,
                                                 std::shared_ptr<Components> components) {
  if (!driver) return nullptr;
  std::shared_ptr<NANInterface> interface;
  try {
    driver->setLinkState(WiFiInterfaceLinkState::linkUp);
    interface.reset(new NANInterface{driver, std::move(components), driver->nanCapabilities()});
  } catch (const WiFiError& error) {
    logger.logError("Failed while initializing chip interface: {}", error);
    return nullptr;
  }
  try {
    driver->startMonitoringEvents(std::bind_front(&NANInterface::dispatchDriverEvent, std::weak_ptr{interface}));
  } catch (const WiFiError& error) {
    logger.logError("Unable to create NANInterface for {} because initialization error: {}", interface->interfaceName,
                    error);
    return nullptr;
  }
  interface->updateDriverState();  // a daemon that was killed has left NAN on
  if (interface->components->preferences.createNetworkAgent.get()) logger.logError("No NAN network agent is available");
  logger.logInfo("Created {}", *interface);
  return interface;
}

NANInterface::NANInterface(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
                           NANDriverCapabilities capabilities)
    : WiFiInterface{"NANInterface", driver},
      driver_{*driver},
      components{std::move(components)},
      nanCapabilities{std::move(capabilities)},
      clusterID{"WiFiAddress", driver->clusterID(), WiFiAddress::nanClusterIDBase,
                std::bind_front(&NANWiFiDriver::setClusterID, driver)},
      electionMetric{"MasterIndication", driver->masterPreference(), defaultElectionMetric,
                     std::bind_front(&NANWiFiDriver::setMasterPreference, driver)},
      discoveryBeaconTransmissionSchedule{"NANDiscoveryBeaconTransmissionSchedule", std::nullopt,
                                          std::bind_front(&NANWiFiDriver::forceDiscoveryBeaconTransmission, driver)},
      primaryChannel{"Channel", driver->primaryMasterChannel(),
                     std::bind_front(&NANWiFiDriver::setPrimaryMasterChannel, driver)},
      secondaryChannel{"Channel", driver->secondaryMasterChannel(),
                       std::bind_front(&NANWiFiDriver::setSecondaryMasterChannel, driver)},
      dwAwakePeriods{"NANAwakeDWPeriods", std::nullopt, defaultAwakePeriods,
                     std::bind_front(&NANWiFiDriver::setDWAwakePeriod, driver)},
      dataCluster{"DataCluster", NANAttribute::DataCluster::defaultValue(),
                  [driver](const auto& cluster) {
                    driver->setAvailabilityEntries(cluster.clusterID, cluster.scheduleEntries);
                  }},
      customAttributes{"custom attributes",
                       {},
                       [driver](const auto& attributes) { driver->validateAttributes(listOf(attributes)); }},
      discoveryEngine_{std::make_unique<NANDiscoveryEngine>(*this)} {
  try {
    neighborDiscoveryTable.removeAll();
  } catch (const WiFiError& error) {
    logger.logError("Failed to initially clear the peer presence table because {}", error);
  }
}

NANInterface::~NANInterface() { logger.logInfo("Destroyed {}", *this); }

void NANInterface::dispatchDriverEvent(const std::weak_ptr<NANInterface>& interface, const DriverEvent& event) {
  if (const auto held = interface.lock()) return held->handle(event);
  logger.logError(
      "Failed to dispatch event {} because the NANInterface was deallocated before the event was received from the "
      "driver",
      event);
}

NANCensus NANInterface::census() const {
  nanMain().assertCurrent();
  auto census = discoveryEngine_->census();
  census.peers = peers_.size();
  for (const bool isArmed : {peers_.hasTimer(), isWatchdogResetInProgress(), static_cast<bool>(switchOffRetryTimer_)}) {
    if (isArmed) ++census.timers;
  }
  return census;
}

void NANInterface::ensureEnabled() const {
  nanMain().assertCurrent();
  if (!isUsable()) throw WiFiError{PeerlinkError::unavailable};
}

void NANInterface::setState(NANState state) {
  nanMain().assertCurrent();
  switchOffRetryTimer_ = {};
  if (state == state_) return;
  if (state == NANState::enabled) {
    updateDiscoveryInterfaceMACAddress();
    updateCompanionInterfaceMACAddress();
    updateDataInterfaceMACAddress();
  }
  adoptState(state);
  if (isWatchdogResetInProgress()) return;  // its end tells the driver
  if (driverAgrees()) logger.logError("Ignoring request to {} NAN because it is already {}", verb(state_), state_);
  updateDriverState();
}

/// All that follows from the state on our own side, whatever the driver says.
void NANInterface::adoptState(NANState state) {
  if (std::exchange(state_, state) == state) return;
  lastUpdatedStateAt_ = now();
  updateActivityHolds();
  if (state == NANState::enabled) return;
  discoveryEngine_->reset(hopkit::WiFiAwareTerminationReason::daemonTerminated);
  if (outOfBoundActionFrameTransmitter) outOfBoundActionFrameTransmitter->reset();
  peers_.clear();
  deviceRole_.reset();
  wantsDataLink_ = false;
}

void NANInterface::updateActivityHolds() {
  const bool isEnabled = state_ == NANState::enabled;
  transaction_.reset();
  if (isEnabled) transaction_.emplace("morvanesys.peerlinkd.nan_transaction");
  if (const auto infra = components->infraInterface.lock()) infra->updateDisableLinkRecovery(isEnabled);
}

/// The links come up before NAN is switched on, and go down after it is switched off.
void NANInterface::updateDriverState() {
  if (state_ == NANState::enabled) updateLinks();
  if (!driverAgrees() && !switchDriver()) followDriver();
  updateLinks();
}

bool NANInterface::switchDriver() {
  for (int retries = 0; retries < switchAttempts; ++retries) {
    try {
      driver_.setNANEnabled(state_ == NANState::enabled);
    } catch (const WiFiError& error) {
      logger.logError("Failed to {} NAN because {}", verb(state_), error);
    }
    if (!driverAgrees()) continue;
    logger.log("{} {} NAN after {}", *this, state_, retriesDescription(retries));
    return true;
  }
  logger.logError("Giving up attempt to {} NAN after {}", verb(state_), retriesDescription(switchAttempts - 1));
  return false;
}

void NANInterface::followDriver() {
  adoptState(driver_.isNANEnabled() == true ? NANState::enabled : NANState::disabled);
  if (state_ == NANState::disabled || discoveryEngine_->serviceCount() > 0) return;
  switchOffRetryTimer_ = {switchOffRetryInterval, nanMain(), [this] { setState(NANState::disabled); }};
}

void NANInterface::updateLinks() {
  const bool isEnabled = state_ == NANState::enabled;
  setLink(this, isEnabled);
  setLink(companionLowLatencyInterface_.get(), isEnabled);
  setLink(dataInterface_.get(), isEnabled && wantsDataLink_);
}

void NANInterface::setWantsDataLink(bool isWanted) {
  wantsDataLink_ = isWanted;
  setLink(dataInterface_.get(), state_ == NANState::enabled && isWanted);
}

void NANInterface::triggerLogsnare(std::string_view reason) {
  if (lastHostTriggeredLogsnare_ && now() - *lastHostTriggeredLogsnare_ <= logsnareInterval) return;
  lastHostTriggeredLogsnare_ = now();
  try {
    driver_.writeDriverLogMessage(reason);
  } catch (const WiFiError& error) {
    logger.logError("Failed because {} while triggering a logsnare for {}", error, reason);
  }
}

}  // namespace peerlink
