#include "peerlinkdCore/FennelTraffic/RetroMode.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {
namespace {

constexpr TimeInterval reevaluationDelay = 5s;
constexpr TimeInterval longestWaitForPeer = 180s;
/// Leaving and joining are work for other queues, which a peer must not be able to order with every frame.
constexpr TimeInterval shortestTimeOnNetwork = 1s;
constexpr auto retroModeReason = InfrastructureDisableReason::lowLatencyRequired;

RetroModeSide sideOf(const FennelPeer& peer) {
  return {peer.infrastructureChannel(), peer.supportsSimultaneousDualBand(), peer.supportsDFSProxy()};
}

ChannelInformation infraChannelOf(const std::optional<WiFiNetwork>& network) {
  return network ? network->channelInfo : ChannelInformation::none;
}

}  // namespace

void RetroMode::started(const RegistrationKey& key, const FennelPeer& peer) {
  Decision decision;
  if (key.service == hopkit::services::tandem) {
    decision = evaluate(key, peer, Patience::network);
    session_.sameSSID = decision.sameSSID;
  }
  reportStart(key, sideOf(peer), decision);
}

void RetroMode::parked(const RegistrationKey& key) {
  nextSteps_.erase(key);
  const auto holder = holders_.find(key);
  if (holder == holders_.end()) return;
  if (link_.activities().isSuspended()) return ended(key);  // The peer cannot return, so the network need not wait.
  holder->second = {longestWaitForPeer, fennelMain(), [this, key] { giveUp_(key); }};
}

void RetroMode::recovered(const RegistrationKey& key, const FennelPeer& peer) {
  if (holders_.contains(key)) return watchPeer(key);
  if (key.service == hopkit::services::tandem) evaluate(key, peer, Patience::network);
}

void RetroMode::ended(const RegistrationKey& key) {
  nextSteps_.erase(key);
  if (holders_.erase(key) == 0 || !holders_.empty()) return;
  interfaceLogger.log("Exiting retro mode on responder for {} from {}, enabling infrastructure Wi-Fi", key.service,
                      key.peer);
  lastEndedAt_ = now();
  link_.components->infraInterface->restartInfrastructureConnectivity(retroModeReason);
}

void RetroMode::linkDisabled() {
  while (!holders_.empty()) ended(RegistrationKey{holders_.begin()->first});
}

auto RetroMode::evaluate(const RegistrationKey& key, const FennelPeer& peer, Patience patience) -> Decision {
  const auto network = link_.components->infraInterface->homeNetwork();
  const auto own = ownSide(infraChannelOf(network));
  const auto other = sideOf(peer);
  const auto peerHash = peer.dataPathStateParameter ? peer.dataPathStateParameter->infraAddress : std::nullopt;
  std::optional<WiFiAddress> ownHash;
  if (network) ownHash = ssidHash(network->ssid, key.peer, link_.macAddress.get());
  const bool sameSSID = peerHash == ownHash;

  interfaceLogger.log("Evaluating retro mode for {} with my infra: {}, peer {} infra: {}", key.service,
                      own.infra.number(), key.peer, other.infra.number());
  if (!wouldRunRetro(own, other)) {
    const bool isSettled = network && other.infra != ChannelInformation::none;
    if (patience == Patience::network && !isSettled) reevaluateLater(key, other, Patience::steering);
    return {.sameSSID = sameSSID, .infraDisconnected = false};
  }
  interfaceLogger.log("Comparing peer SSID hash {} with my SSID hash {} [ssid: {}]",
                      peerHash.value_or(WiFiAddress::zero), ownHash.value_or(WiFiAddress::zero),
                      network ? network->ssid : "");

  const bool hasJustEnded = lastEndedAt_ && now() - *lastEndedAt_ < shortestTimeOnNetwork;
  if (patience != Patience::none && (sameSSID || hasJustEnded)) {
    interfaceLogger.log("Not entering retro mode on responder for {} from {} because {}", key.service, key.peer,
                        sameSSID ? "expecting to steer infra" : "it has only just ended");
    reevaluateLater(key, other, Patience::none);
    return {.sameSSID = sameSSID, .infraDisconnected = false};
  }
  disconnectInfra(key);
  return {.sameSSID = sameSSID, .infraDisconnected = true};
}

/// Analytics hear of the session again once there was time for steering, or if this machine leaves its network.
void RetroMode::reevaluateLater(const RegistrationKey& key, const RetroModeSide& peer, Patience patience) {
  nextSteps_[key] = {reevaluationDelay, fennelMain(), [this, key, peer, patience] {
                       const auto timer = nextSteps_.extract(key);
                       // The peer of an active registration is in the table.
                       const auto decision = evaluate(key, *link_.peers().find(key.peer), patience);
                       if (patience == Patience::none || decision.infraDisconnected == true) {
                         reportStart(key, peer, decision);
                       }
                     }};
}

void RetroMode::disconnectInfra(const RegistrationKey& key) {
  interfaceLogger.log("Entering retro mode on responder for {} from {}, disabling infrastructure Wi-Fi", key.service,
                      key.peer);
  if (holders_.empty()) {
    ++session_.infraDisconnectedByPolicyCount;
    link_.components->infraInterface->stopInfrastructureConnectivity(retroModeReason);
  }
  watchPeer(key);
  tellPeer(key);
}

/// The peer tells its user why this machine has left its network.
void RetroMode::tellPeer(const RegistrationKey& key) {
  try {
    link_.driver().setUMITransmitPeer(
        FennelActionFrame::UnicastMasterIndicationOptions::disconnectedInfrastructureForRetroMode, key.peer);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to disable infrastructure Wi-Fi on entering retro mode for {} from {}: {}",
                             key.service, key.peer, error);
    if (isTransient(error)) nextSteps_[key] = {busyDriverRetryDelay, fennelMain(), [this, key] { tellPeer(key); }};
  }
}

/// A flood of frames can make the driver's report of a lost peer be dropped, so the network does not depend on it.
void RetroMode::watchPeer(const RegistrationKey& key) {
  const auto deadline = link_.peers().find(key.peer)->lastUpdated + longestWaitForPeer;
  if (now() >= deadline) return giveUp_(key);
  holders_[key] = {deadline - now(), fennelMain(), [this, key] { watchPeer(key); }};
}

RetroModeSide RetroMode::ownSide(const ChannelInformation& infra) const {
  const auto capabilities = link_.driver().capabilities();
  return {infra, capabilities.supportsSimultaneousDualBand(), capabilities.supportsDFSProxy()};
}

void RetroMode::reportStart(const RegistrationKey& key, const RetroModeSide& peer, const Decision& decision) const {
  const auto own = ownSide(infraChannelOf(link_.components->infraInterface->homeNetwork()));
  EventMetricsCommunicator::sendTrafficRegistrationStart({.service = key.service,
                                                          .myInfra = own.infra,
                                                          .peerInfra = peer.infra,
                                                          .mySDB = own.dualBand,
                                                          .peerSDB = peer.dualBand,
                                                          .infraDisconnected = decision.infraDisconnected,
                                                          .sameSSID = decision.sameSSID});
}

}  // namespace peerlink
