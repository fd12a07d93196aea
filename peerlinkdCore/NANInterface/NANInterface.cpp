#include "peerlinkdCore/NANInterface/NANInterface.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANInfra/NANInfraManager.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANOutOfBoundActionFrameTransmitter.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"
#include "peerlinkdCore/NANNetworkAgent/NANNetworkAgent.h"

namespace peerlink {
namespace {

/// The chip has this long to synchronize its clock with the cluster's after NAN has come up.
constexpr TimeInterval synchronizationGrace = 8s;

void dispatchDriverEvent(const std::weak_ptr<NANInterface>& interface, const DriverEvent& event) {
  if (const auto held = interface.lock()) return held->handle(event);
  interfaceLogger.logError(
      "Failed to dispatch event {} because the NANInterface was deallocated before the event was received from the "
      "driver",
      event);
}

}  // namespace

std::shared_ptr<NANInterface> NANInterface::make(const std::shared_ptr<NANWiFiDriver>& driver,
                                                 std::shared_ptr<Components> components) {
  if (!driver) return nullptr;
  std::shared_ptr<NANInterface> interface;
  try {
    driver->setLinkState(WiFiInterfaceLinkState::linkUp);
    // A daemon that was killed may have left NAN on. Its services would stay on the air beside the new ones, so a
    // refusal fails the creation, and the next request starts over.
    if (driver->isNANEnabled() != false) driver->setNANEnabled(false);
    interface.reset(new NANInterface{driver, std::move(components), driver->nanCapabilities()});
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed while initializing chip interface: {}", error);
    return nullptr;
  }
  try {
    driver->startMonitoringEvents(std::bind_front(dispatchDriverEvent, std::weak_ptr{interface}));
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Unable to create NANInterface for {} because initialization error: {}",
                             interface->interfaceName, error);
    return nullptr;
  }
  interface->components->radioResourceManager.setNANRadio({.supportedBands = interface->nanCapabilities.supportedBands,
                                                           .supportsDataTransfer = interface->supportsDataTransfer()});
  interface->updateDriverState();
  if (interface->components->preferences.createNetworkAgent.get()) {
    interface->networkAgent_ = NANNetworkAgent::make(interface->discoveryEngine());
  }
  interfaceLogger.logInfo("Created {}", *interface);
  return interface;
}

NANInterface::NANInterface(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
                           NANDriverCapabilities capabilities)
    : NANLink{driver, std::move(components), std::move(capabilities)},
      discoveryEngine_{std::make_unique<NANDiscoveryEngine>(*this)},
      infraManager_{std::make_unique<NANInfraManager>(
          *this, [this] { return discoveryEngine_->datapaths().establishedDatapathCount() > 0; })},
      localeManager_{*this, this->components->preferences} {
  peers().neededPeers = [this] { return discoveryEngine_->neededPeers(); };
}

NANInterface::~NANInterface() = default;

NANCensus NANInterface::census() const {
  nanMain().assertCurrent();
  auto census = discoveryEngine_->census();
  census.peers = peers().size();
  census.timers += timerCount();
  return census;
}

bool NANInterface::hasServices() const { return discoveryEngine_->serviceCount() > 0; }
void NANInterface::endServices(hopkit::WiFiAwareTerminationReason reason) { discoveryEngine_->reset(reason); }
void NANInterface::restoreServices() { discoveryEngine_->watchdogResetCompleted(); }
void NANInterface::stateChanged() { infraManager_->nanStateChanged(); }

void NANInterface::updatePeer(const WiFiAddress& sender, const auto&... frame) {
  if (state() != NANState::enabled) return;  // The event was on its way when NAN was switched off.
  const auto& peer = peers().update(sender, frame...);
  if (peer.countryCode) localeManager_.receivedPeerCountryCode(*peer.countryCode);
}

void NANInterface::handleNANEvent(const auto& nan) {
  if (const auto peer = peerAttributes(nan)) updatePeer(peer->managementAddress, peer->attributes);
  std::visit(
      Overloaded{
          [&](const NANClusterChangeEvent& change) { settings().clusterID.updateCachedValue(change.clusterID); },
          [&](const NANRoleChangeEvent& change) { handleRoleChanged(change.role); },
          [&](const NANOOBActionFrameTrasmitStatus& status) { outOfBoundActionFrameTransmitter().handle(status); },
          [&](const NANDiscoveryWindowStartEvent& start) {
            discoveryEngine_->handle(start);
            interfaceLogger.log("DW Start: {}", start);
          },
          [&](const NANBeaconEvent& received) {
            updatePeer(received.beacon.frameHeader.transmitterAddress, received.beacon, received.metadata);
            checkSynchronization(received);
          },
          [&](const NANEventMetricsMetrics& metrics) { submitStatistics(metrics); },
          [&](const auto& serviceEvent) { discoveryEngine_->handle(serviceEvent); },
      },
      nan);
}

void NANInterface::handle(const DriverEvent& event) {
  nanMain().assertCurrent();
  std::visit(Overloaded{
                 [&](const NANEvent& nan) { handleNANEvent(nan); },
                 [](const FennelEvent&) {},
                 [&](const InfraEvent& infra) { infraManager_->handleEvent(infra); },
                 [&](ChannelChangeEvent) { infraManager_->handleNotifyChannelChange(); },
                 [&](WatchdogResetStatus status) { NANLink::handle(status); },
                 [&](MACAddressChangedEvent) { handleMACAddressChanged(); },
                 [&](CountryCodeChangedEvent) { localeManager_.handleCountryCodeChanged(); },
             },
             event.payload());
}

void NANInterface::checkSynchronization(const NANBeaconEvent& event) const {
  if (timeSinceStart() <= synchronizationGrace) return;
  const NANTimeSynchronizationFunction peer{event.beacon.beaconHeader.timestamp};
  const auto local = event.metadata.tsf;
  // Two clocks in the same discovery window are also in the same schedule period, so one comparison covers both.
  if (peer.schedulePeriodStart() == local.schedulePeriodStart()) return;
  interfaceLogger.logError(
      "Peer {} not synced.\nTSF: {}:{}\nDW TSF: {}:{}\nDW0 TSF: {}:{}\nDW Count: {}:{}\n(Peer:Local)",
      event.beacon.frameHeader.transmitterAddress, peer, local, peer.truncatedToDiscoveryWindow(),
      local.truncatedToDiscoveryWindow(), peer.schedulePeriodStart(), local.schedulePeriodStart(),
      peer.discoveryWindowIndex(), local.discoveryWindowIndex());
}

void NANInterface::submitStatistics(NANEventMetricsMetrics metrics) {
  interfaceLogger.log("Attempting to submit low latency statistics for {}", *this);
  const auto* peer = peers().find(metrics.peerAddress);
  metrics.singleBandPeers = peer != nullptr && peer->supportsSimultaneousDualBand ? 0 : 1;
  if (internetSharingStatistics && !internetSharingStatistics->submitted) {
    metrics.internetSharingStatistics = internetSharingStatistics;
    internetSharingStatistics->submitted = true;
  }
  EventMetricsCommunicator::sendNANStatistics(metrics);
}

}  // namespace peerlink
