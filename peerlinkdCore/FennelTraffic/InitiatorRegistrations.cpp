#include "peerlinkdCore/FennelTraffic/InitiatorRegistrations.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/Components/ActivityCoordinatorControls.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"
#include "peerlinkdCore/FennelTraffic/RetroModeRules.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {

namespace services = hopkit::services;
namespace RegistrationOption = hopkit::FennelTrafficRegistrationOption;

namespace {

std::string holderOf(const RegistrationKey& key) {
  return fmt::format("traffic registration for {} to {}", key.service, key.peer);
}

bool needsNeighbor(const RegistrationKey& key) { return key.isLowLatency() && key.peer != WiFiAddress::zero; }

/// A companion interface that is missing gets all entries once it is made.
void changeNeighbor(const WiFiInterface* companion, const WiFiAddress& peer, bool isPresent) {
  if (companion == nullptr) return;
  const auto change = isPresent ? &WiFiDriver::postPeerPresence : &WiFiDriver::postPeerAbsence;
  (companion->driver().*change)(peer, peer.ipv6LinkLocalAddress());
}

}  // namespace

InitiatorRegistrations::InitiatorRegistrations(Owner& owner, FennelLink& link, LowLatencySession& session)
    : owner_{owner},
      link_{link},
      session_{session},
      neighbors_{[&link](const WiFiAddress& peer, std::monostate, bool isPresent) {
                   changeNeighbor(link.companionLowLatencyInterface(), peer, isPresent);
                 },
                 [](const WiFiAddress& peer, const auto& service, const WiFiError& error) {
                   interfaceLogger.logError("Failed to post the presence of {} for {} again: {}", peer, service, error);
                 }} {}

// The requests of clients

void InitiatorRegistrations::set(const Registration& registration) {
  const auto key = RegistrationKey::of(registration);
  const auto* known = table_.find(key);
  const auto parked = known != nullptr && known->isParked() ? table_.take(key) : std::nullopt;
  try {
    owner_.admit(registration);
    activate({registration});
  } catch (const WiFiError&) {
    if (parked) withdrawParked(parked->configuration);
    throw;
  }
}

void InitiatorRegistrations::activate(RegistrationTable::Entry entry) {
  const auto& registration = entry.configuration;
  const auto key = entry.key();
  if (key.service == services::vidcastConnectivity) {  // This one is only a question.
    return link_.driver().registerPeerTraffic(trafficOf(registration), /*isActive=*/true);
  }
  link_.activities().registerTraffic(holderOf(key), trafficOf(registration));
  postPresence(registration);
  if (key.isLowLatency()) session_.begin();
  table_.put(std::move(entry));
  if (key.service == services::assistedDiscovery) owner_.assistedDiscoveryStarted();
}

void InitiatorRegistrations::update(const Registration& registration) {
  const auto key = RegistrationKey::of(registration);
  const auto* known = table_.find(key);
  if (known == nullptr) return set(registration);  // The link has just given it up.
  if (!known->isParked()) link_.activities().registerTraffic(holderOf(key), trafficOf(registration));
  auto entry = *known;
  entry.configuration = registration;
  table_.put(std::move(entry));
}

void InitiatorRegistrations::clear(const Registration& registration) {
  const auto key = RegistrationKey::of(registration);
  if (const auto entry = table_.take(key)) {
    if (entry->isParked()) return withdrawParked(registration);
    entry->reportStop(/*isInitiator=*/true);
    postAbsence(key);
  }
  auto withdrawal = registration;
  if (key.service == services::vidcast && key.peer == WiFiAddress::zero) {
    withdrawal.options &= ~RegistrationOption::overInfrastructure;
  }
  withdraw(withdrawal);
}

// Peers

std::size_t InitiatorRegistrations::park(const WiFiAddress& peer) {
  const auto parked = table_.park(peer);
  for (const auto& key : parked) postAbsence(key);
  return parked.size();
}

void InitiatorRegistrations::peerHeard(FennelPeer& peer, bool isNew) {
  auto& needsToRecover = peer.needsToRecoverTrafficRegistrations;
  if (isNew) {
    const auto* assisted = table_.find({peer.macAddress, services::assistedDiscovery});
    if (assisted != nullptr && !assisted->isParked()) owner_.assistedDiscoveryStarted();
    needsToRecover = true;
  }
  // Just after a reset there is no network yet, whose name a Tandem registration needs for its hash.
  if (!needsToRecover || link_.isRecoveringFromWatchdogReset()) return;
  needsToRecover = false;
  for (const auto& entry : table_.withPeer(peer.macAddress)) {
    if (!entry.isParked()) continue;
    needsToRecover = true;
    recover(entry);
  }
}

void InitiatorRegistrations::recover(const RegistrationTable::Entry& parked) {
  const auto key = parked.key();
  if (table_.find(key) == nullptr) return;  // The recovery of another registration has given this one up.
  if (owner_.isConflicting(parked.configuration)) return;
  try {
    activate({.configuration = parked.configuration, .startedTime = parked.startedTime});
    interfaceLogger.logInfo("Successfully recovered traffic registration for {} to {}", key.service, key.peer);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to recover traffic registration for {} to {}: {}", key.service, key.peer, error);
  }
}

void InitiatorRegistrations::peerRequestedRecovery(const WiFiAddress& peer) {
  interfaceLogger.log("Received a recovery UMI from {}", peer);
  for (auto& entry : table_.withPeer(peer)) {
    if (entry.isParked()) continue;
    const auto& service = entry.configuration.uniqueIdentifier;
    try {
      entry.configuration.options |= RegistrationOption::recovery;
      link_.driver().registerPeerTraffic(trafficOf(entry.configuration), /*isActive=*/true);
      interfaceLogger.log("Successfully recovered registration for {} to {}", service, peer);
    } catch (const WiFiError& error) {
      interfaceLogger.logError("Failed to recover the traffic registration for {} to {}: {}", service, peer, error);
    }
  }
}

void InitiatorRegistrations::peerLeftInfrastructure(const WiFiAddress& peer) {
  auto entries = table_.withPeer(peer);
  const auto entry = std::ranges::find_if(entries, [](const RegistrationTable::Entry& one) {
    return !one.isParked() && !isAdaptiveOrVidcast(one.configuration.uniqueIdentifier);
  });
  if (entry == entries.end()) {
    return interfaceLogger.logError(
        "Peer {} notified about infrastructure disconnect but no active traffic registration was found", peer);
  }
  if (std::exchange(entry->disconnectNotificationShown, true)) {
    return interfaceLogger.logError(
        "Peer {} notified about infrastructure disconnect but already presented notification for this session", peer);
  }
  table_.put(*entry);
  const auto& service = entry->configuration.uniqueIdentifier;
  interfaceLogger.log("Peer {} disconnected infrastructure network to avoid retro mode while running {}", peer,
                      service);
  p2pMain().async([coordinator = link_.components->activityCoordinator, service] {
    coordinator->showInfrastructureDisconnectOnRetroMode(service);
  });
}

// The driver

FennelPeerTraffic InitiatorRegistrations::trafficOf(const Registration& registration) const {
  const auto key = RegistrationKey::of(registration);
  FennelPeerTraffic traffic{.service = key.service,
                            .peer = key.peer,
                            .preferredChannel = {registration.preferredChannel},
                            .secondaryPreferredChannel = {registration.secondaryPreferredChannel},
                            .options = registration.options};
  if (traffic.service == services::remoteCamera) {
    traffic.service = services::tandem;
    traffic.options |= RegistrationOption::remoteCamera;
  }
  if (traffic.service != services::tandem) return traffic;
  if (const auto network = link_.components->infraInterface->currentNetwork()) {
    traffic.ssidHash = ssidHash(network->ssid, link_.macAddress.get(), key.peer);
    interfaceLogger.log("Using SSID hash for traffic registration: {} [ssid: {}]", *traffic.ssidHash, network->ssid);
  }
  return traffic;
}

void InitiatorRegistrations::withdraw(const Registration& registration) {
  link_.activities().withdrawTraffic(holderOf(RegistrationKey::of(registration)), trafficOf(registration));
}

/// The withdrawal makes the driver tell the peer, which may have left its Wi-Fi network for this registration.
void InitiatorRegistrations::withdrawParked(const Registration& registration) {
  try {
    withdraw(registration);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to withdraw the parked traffic registration for {} to {}: {}",
                             registration.uniqueIdentifier, registration.peerAddress, error);
  }
}

// The companion interface

/// A failure takes the registration out of the driver again, unless the driver is only busy. One that is being
/// recovered stays there, because it is still parked.
void InitiatorRegistrations::postPresence(const Registration& registration) {
  const auto key = RegistrationKey::of(registration);
  if (!needsNeighbor(key)) return;
  try {
    neighbors_.want(key.peer, key.service);
  } catch (const WiFiError& error) {
    if (isTransient(error)) return;
    postAbsence(key);
    if (table_.find(key) != nullptr) throw;
    interfaceLogger.logError(
        "Will clear traffic registration for {} to {} because failed to post peer presence on {}: {}", key.service,
        key.peer, link_.companionLowLatencyInterface()->interfaceName, error);
    withdraw(registration);
    throw;
  }
}

void InitiatorRegistrations::postAbsence(const RegistrationKey& key) {
  if (!needsNeighbor(key)) return;
  try {
    neighbors_.release(key.peer, key.service);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to clear peer {} on {}: {}", key.peer,
                             link_.companionLowLatencyInterface()->interfaceName, error);
  }
}

}  // namespace peerlink
