#include "peerlinkdCore/FennelInterface/FennelInterface.h"

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"
#include "peerlinkdCore/FennelMonitors/PeerQuery.h"
#include "peerlinkdCore/FennelMonitors/StateMonitors.h"
#include "peerlinkdCore/FennelNetworkAgent/FennelNetworkAgent.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {
namespace {

void dispatchFennelEvent(const std::weak_ptr<FennelInterface>& interface, const DriverEvent& event) {
  if (const auto held = interface.lock()) return held->handle(event);
  interfaceLogger.logError(
      "Failed to dispatch event {} because the FennelInterface was deallocated before the event was received from the "
      "driver",
      event.name());
}

/// An indication counts once, with the frame that carries it. The peer's record keeps the last one for longer.
std::optional<FennelActionFrame::UnicastMasterIndicationOptions> indicationIn(const FennelActionFrame::Frame& frame) {
  std::optional<FennelActionFrame::UnicastMasterIndicationOptions> last;
  for (const auto& attribute : frame.attributes) {
    const auto* state = std::get_if<FennelActionFrame::DataPathState>(&attribute.payload);
    if (state != nullptr) last = state->unicastOptions;
  }
  return last;
}

}  // namespace

std::shared_ptr<FennelInterface> FennelInterface::make(const std::shared_ptr<FennelWiFiDriver>& driver,
                                                       std::shared_ptr<Components> components) {
  if (!driver) return nullptr;
  auto interface = std::shared_ptr<FennelInterface>{new FennelInterface{driver, std::move(components)}};
  try {
    interface->prepareDriver();
    driver->startMonitoringEvents(std::bind_front(dispatchFennelEvent, interface->weak_from_this()));
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Unable to create FennelInterface for {} because initialization error: {}",
                             interface->interfaceName, error);
    return nullptr;
  }
  // The interface may have been made anew, and the link switched, before there was anybody to hear of it.
  interface->equipInterface();
  interface->followDriver();
  interface->networkAgent_ = FennelNetworkAgent::make(*interface);
  return interface;
}

FennelInterface::FennelInterface(const std::shared_ptr<FennelWiFiDriver>& driver,
                                 std::shared_ptr<Components> components)
    : FennelLink{driver, std::move(components)},
      monitors_{std::make_shared<StateMonitors>(*this, traffic_)},
      localeManager_{*this, this->components->preferences},
      discoveryEngine_{std::make_unique<FennelDiscoveryEngine>(*this)} {}

FennelInterface::~FennelInterface() = default;

// Requests

hopkit::PeerlinkFennelState FennelInterface::stateObject(bool includingChannelSequence) const {
  return monitors_->stateObject(includingChannelSequence);
}

platform::Dictionary FennelInterface::lowLatencyStatisticsDictionary() const {
  const auto record = driver().lowLatencyStatistics();
  auto statistics =
      record ? FennelStatistics::LowLatencyStatistics::driverKeyedDictionary(*record) : platform::Dictionary{};
  traffic_.lowLatencySession().complete(statistics);
  return statistics;
}

std::int32_t FennelInterface::queryVidcastConnectivity(const WiFiAddress& peer) {
  return traffic_.queryVidcastConnectivity(peer);
}

void FennelInterface::monitorState(const std::shared_ptr<MsgportSession>& session,
                                   const hopkit::PeerlinkFennelStateMonitorConfiguration& configuration) {
  monitors_->add(session, configuration);
}

void FennelInterface::queryPeers(const std::shared_ptr<MsgportSession>& session, hopkit::Reply<PeerlinkError> reply) {
  deliverPeerInformation(shared_from_this(), traffic_.assistedDiscoveryPeers(), *session, std::move(reply));
}

void FennelInterface::shutDown() {
  discoveryEngine_->stopAllSessions();
  setState(NANState::disabled);
}

// The driver's events

void FennelInterface::handleFennelEvent(const auto& event) {
  std::visit(Overloaded{
                 [&](const FennelActionFrameEvent& frame) { received(frame); },
                 [&](const FennelLostPeerEvent& lost) { peers().ageOut(lost.address); },
                 [&](FennelUpdatedStateEvent) { followDriver(); },
                 [&](FennelRealtimeModeEvent mode) {
                   interfaceLogger.log("Realtime mode updated {}", mode.hasStarted);
                   setRealtimeMode(mode.hasStarted);
                 },
                 [&](const FennelChannelSequenceEvent& event) {
                   const auto sequence = driver().channelSequence();
                   monitors_->setChannelSequence(sequence.empty() ? event.sequence : sequence);
                 },
                 [&](FennelUpdatedStatisticsEvent) { monitors_->notifyStatistics(); },
                 [&](const FennelThreadCoexistenceEvent& coexistence) { monitors_->notify(coexistence); },
                 [&](const FennelSoftAPChannelChangedEvent& change) { monitors_->notify(change); },
                 [&](const FennelSoftErrorReport& report) { reportSoftError(report); },
                 [&](const FennelFailureEvent& failed) { EventMetricsCommunicator::sendP2PFailure(failed.failure); },
                 [&](const FennelVidcastStatisticsEvent& ended) {
                   EventMetricsCommunicator::sendVidcastStatistics(ended.statistics);
                 },
                 [&](FennelLowLatencyStatisticsEvent ended) {
                   traffic_.lowLatencySession().complete(ended.statistics);
                   EventMetricsCommunicator::sendLowLatencyStatistics(ended.statistics);
                 },
             },
             event);
}

void FennelInterface::handle(const DriverEvent& event) {
  fennelMain().assertCurrent();
  std::visit(Overloaded{
                 [&](const FennelEvent& fennel) { handleFennelEvent(fennel); },
                 [&](WatchdogResetStatus status) { FennelLink::handle(status); },
                 [&](MACAddressChangedEvent) { handleMACAddressChanged(); },
                 [&](CountryCodeChangedEvent) { localeManager_.handleCountryCodeChanged(); },
                 [](const auto&) {},
             },
             event.payload());
}

void FennelInterface::received(const FennelActionFrameEvent& event) {
  if (state() != NANState::enabled) return traffic_.frameIgnored();
  // Registrations for no particular peer have the zero address. The loss of a peer with that address would park them.
  if (event.header.macAddress == WiFiAddress::zero) return;
  const auto update = peers().update(event.frame, event.header);
  traffic_.peerHeard(update.peer, update.isNew, indicationIn(event.frame));
  localeManager_.receivedPeerCountryCode(update.peer.countryCode());
  if (!update.formerServices) return;
  discoveryEngine_->peerServicesUpdated(update.peer, *update.formerServices);
  if (networkAgent_) networkAgent_->peersUpdated();
}

/// A real-time stream starves the infrastructure link on purpose, so nobody must try to recover that link meanwhile.
void FennelInterface::setRealtimeMode(bool isOn) {
  if (isOn == monitors_->realtimeMode()) return;
  components->infraInterface->updateDisableLinkRecovery(isOn);
  monitors_->setRealtimeMode(isOn);
}

void FennelInterface::reportSoftError(FennelSoftErrorReport report) {
  report.wantsProblemReport = components->preferences.reportSoftErrorsWithBugdrop.get();
  try {
    driver().reportLeakedServiceRegistration(report);
    interfaceLogger.log("Successfully reported soft error: {}", report);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed while sending a soft error report: {} because: {}", report, error);
  }
}

// What the link and the registrations report

void FennelInterface::agedOut(const FennelPeer& peer) {
  traffic_.peerLost(peer.macAddress);
  discoveryEngine_->stopDatapathsToPeer(peer);
  discoveryEngine_->peerServicesUpdated(FennelPeer{peer.macAddress}, peer.advertisedServices);
  if (networkAgent_) networkAgent_->peersUpdated();
}

void FennelInterface::stateChanged() {
  if (state() == NANState::enabled) {
    traffic_.linkEnabled();
    return monitors_->setChannelSequence(driver().channelSequence());
  }
  traffic_.linkDisabled();
  setRealtimeMode(false);
  monitors_->setChannelSequence(channelSequenceOf(channelSlots::idle));
}

void FennelInterface::adoptedState() { monitors_->notifyState(); }

/// The driver has forgotten a stream, so it will never report its end.
void FennelInterface::interfaceRemoved() { setRealtimeMode(false); }

void FennelInterface::restoreServices() { discoveryEngine_->reregisterAllServices(); }

void FennelInterface::companionReplaced() {
  if (state() == NANState::enabled) traffic_.linkEnabled();
}

void FennelInterface::registrationsChanged() { monitors_->updateAvailability(); }

void FennelInterface::assistedDiscoveryStarted() { discoveryEngine_->notifyAssistedDiscoveryStarted(); }

}  // namespace peerlink
