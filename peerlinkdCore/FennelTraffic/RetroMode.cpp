#include "peerlinkdCore/FennelTraffic/RetroMode.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {
namespace {

/// Two devices on the same network get this long to be steered to channels that go together.
constexpr TimeInterval steeringTime = 5s;
constexpr TimeInterval longestWaitForPeer = 180s;
/// Leaving and joining are work for other queues, which a peer must not be able to order with every frame.
constexpr TimeInterval shortestTimeOnNetwork = 1s;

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
    decision = evaluate(key, peer, /*isFinal=*/false);
    session_.sameSSID = decision.sameSSID;
  }
  reportStart(key, sideOf(peer), decision);
}

void RetroMode::parked(const RegistrationKey& key) {
  reevaluations_.erase(key);
  if (isFor(key)) enter(State::peerLost);
}

void RetroMode::recovered(const RegistrationKey& key) {
  if (isFor(key)) enter(State::peerPresent);
}

void RetroMode::ended(const RegistrationKey& key) {
  reevaluations_.erase(key);
  if (!isFor(key)) return;
  interfaceLogger.log("Exiting retro mode on responder for {} from {}, enabling infrastructure Wi-Fi", key.service,
                      key.peer);
  lastEndedAt_ = now();
  enter(State::off);
}

void RetroMode::linkDisabled() {
  if (state_ != State::off) giveUp_(registration_);
}

auto RetroMode::evaluate(const RegistrationKey& key, const FennelPeer& peer, bool isFinal) -> Decision {
  const auto network = link_.currentNetwork();
  const auto own = ownSide(infraChannelOf(network));
  const auto other = sideOf(peer);
  const auto peerHash = peer.dataPathStateParameter ? peer.dataPathStateParameter->infraAddress : std::nullopt;
  std::optional<WiFiAddress> ownHash;
  if (network) ownHash = ssidHash(network->ssid, key.peer, link_.macAddress.get());
  const bool sameSSID = peerHash == ownHash;

  interfaceLogger.log("Evaluating retro mode for {} with my infra: {}, peer {} infra: {}", key.service,
                      own.infra.number(), key.peer, other.infra.number());
  if (!wouldRunRetro(own, other)) return {.sameSSID = sameSSID, .infraDisconnected = false};
  interfaceLogger.log("Comparing peer SSID hash {} with my SSID hash {} [ssid: {}]",
                      peerHash.value_or(WiFiAddress::zero), ownHash.value_or(WiFiAddress::zero),
                      network ? network->ssid : "");

  const bool hasJustEnded = lastEndedAt_ && now() - *lastEndedAt_ < shortestTimeOnNetwork;
  if (!isFinal && (sameSSID || hasJustEnded)) {
    interfaceLogger.log("Not entering retro mode on responder for {} from {} because {}", key.service, key.peer,
                        sameSSID ? "expecting to steer infra" : "it has only just ended");
    reevaluateLater(key, other);
    return {.sameSSID = sameSSID, .infraDisconnected = false};
  }
  disconnectInfra(key);
  return {.sameSSID = sameSSID, .infraDisconnected = true};
}

void RetroMode::reevaluateLater(const RegistrationKey& key, const RetroModeSide& peer) {
  reevaluations_[key] = {steeringTime, fennelMain(), [this, key, peer] {
                           const auto timer = reevaluations_.extract(key);
                           // The peer of an active registration is in the table.
                           reportStart(key, peer, evaluate(key, *link_.peers().find(key.peer), /*isFinal=*/true));
                         }};
}

void RetroMode::disconnectInfra(const RegistrationKey& key) {
  interfaceLogger.log("Entering retro mode on responder for {} from {}, disabling infrastructure Wi-Fi", key.service,
                      key.peer);
  registration_ = key;
  enter(State::peerPresent);
  ++session_.infraDisconnectedByPolicyCount;
  try {
    link_.driver().setUMITransmitPeer(
        FennelActionFrame::UnicastMasterIndicationOptions::disconnectedInfrastructureForRetroMode, key.peer);
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to disable infrastructure Wi-Fi on entering retro mode for {} from {}: {}",
                             key.service, key.peer, error);
  }
}

void RetroMode::enter(State next) {
  const auto former = std::exchange(state_, next);
  timeLimit_ = {};
  if (next == State::peerPresent) watchPeer();
  if (next == State::peerLost) timeLimit_ = {longestWaitForPeer, fennelMain(), [this] { giveUp_(registration_); }};

  const auto infra = link_.components->infraInterface.lock();
  if (!infra) return;
  constexpr auto reason = InfrastructureDisableReason::lowLatencyRequired;
  if (former == State::off) infra->stopInfrastructureConnectivity(reason);
  if (next == State::off) infra->restartInfrastructureConnectivity(reason);
}

/// A flood of frames can make the driver's report of a lost peer be dropped, so the network does not depend on it.
void RetroMode::watchPeer() {
  const auto deadline = link_.peers().find(registration_.peer)->lastUpdated + longestWaitForPeer;
  if (now() >= deadline) return giveUp_(registration_);
  timeLimit_ = {deadline - now(), fennelMain(), [this] { watchPeer(); }};
}

RetroModeSide RetroMode::ownSide(const ChannelInformation& infra) const {
  const auto capabilities = link_.driver().capabilities();
  return {infra, capabilities.supportsSimultaneousDualBand(), capabilities.supportsDFSProxy()};
}

void RetroMode::reportStart(const RegistrationKey& key, const RetroModeSide& peer, const Decision& decision) const {
  const auto own = ownSide(infraChannelOf(link_.currentNetwork()));
  EventMetricsCommunicator::sendTrafficRegistrationStart({.service = key.service,
                                                          .myInfra = own.infra,
                                                          .peerInfra = peer.infra,
                                                          .mySDB = own.dualBand,
                                                          .peerSDB = peer.dualBand,
                                                          .infraDisconnected = decision.infraDisconnected,
                                                          .sameSSID = decision.sameSSID});
}

}  // namespace peerlink
