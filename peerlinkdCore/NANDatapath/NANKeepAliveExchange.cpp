/*
 * Builds the keep-alive and SOS frames that go out and applies the ones that come in. A round
 * walks a snapshot of the datapaths, gathers the established ones by the management address of
 * their peer, and transmits one frame for each address. The entry in the peer table links the two
 * kinds of frames: `assignedKeepAliveUUID` is what this side hands out and later repeats in its
 * SOS, and `providedKeepAliveUUID` is what the peer handed out and what its SOS is checked
 * against. A round and a completed reset both restart the interval for the next periodic round.
 */
#include "peerlinkdCore/NANDatapath/NANKeepAliveExchange.h"

#include <set>

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANOutOfBoundActionFrameTransmitter.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {
namespace {

// Bounds the periodic rounds only: four seconds after the last round nothing is sent, after five a
// new one may go. `sendFirstKeepAlives` does not wait for it.
constexpr TimeInterval leastKeepAliveInterval = 5s;
constexpr auto sosFlag = NANCustomAttributes::Flag::watchdogResetTriggered;

/// The keep-alive for one peer. It is protected if any datapath that it lists is secure.
struct KeepAlive {
  void add(NANDatapathInstance& datapath) {
    identifiers.push_back(datapath.identifier());
    isSecure = isSecure || datapath.isSecure();
    datapath.takeInternetSharingStatistics(payload);
  }

  std::vector<NANPeerServiceIdentifier> identifiers;
  bool isSecure = false;
  NANGenericServiceProtocol payload;
};

void sendKeepAlive(NANLink& link, const WiFiAddress& address, KeepAlive& keepAlive) {
  keepAlive.payload.setKeepAliveDatapathIdentifiers(keepAlive.identifiers);
  // A peer that has only open datapaths gets an unprotected frame, and a UUID in that would be
  // readable by anybody.
  if (keepAlive.isSecure) {
    link.peers().modify(address, [&](NANPeer& peer) {
      // The UUID stays the same from round to round until a reset clears it, so a peer that misses
      // a frame still holds the one that an SOS would repeat.
      if (!peer.assignedKeepAliveUUID) peer.assignedKeepAliveUUID = platform::UUID::random();
      keepAlive.payload.modifyCustomAttributes().keepAliveUUID = peer.assignedKeepAliveUUID;
    });
  }
  // Catching the error for each frame lets the round go on to the remaining peers.
  try {
    link.outOfBoundActionFrameTransmitter().transmit(
        NANActionFrame::vendorSpecific(/*isProtected=*/keepAlive.isSecure, keepAlive.payload), address);
  } catch (const WiFiError& error) {
    engineLogger.logError("Failed to send the keep alive frame to {} because {}", address, error);
  }
}

void sendSOS(NANLink& link, const WiFiAddress& address) {
  NANGenericServiceProtocol payload;
  payload.setCustomFlag(sosFlag, true);
  // Without an entry for the peer the SOS goes out with no UUID, and `receiveSOS` at the other end
  // then passes it to open datapaths only.
  if (const auto* peer = link.peers().find(address)) {
    payload.modifyCustomAttributes().keepAliveUUID = peer->assignedKeepAliveUUID;
  }
  try {
    link.outOfBoundActionFrameTransmitter().transmit(NANActionFrame::vendorSpecific(/*isProtected=*/false, payload),
                                                     address);
  } catch (const WiFiError& error) {
    engineLogger.logError("Failed to transmit SOS watchdog recovery to {} because {}", address, error);
  }
}

}  // namespace

/// Of the frames that wait the newest goes first, so a new round would hold up what is left of the last one for good.
void NANKeepAliveExchange::sendKeepAlivesIfDue() {
  if (datapaths_.discoveryInterface().outOfBoundActionFrameTransmitter().hasWaitingFrames()) return;
  if (now() - lastSentKeepAlivesAt_ >= leastKeepAliveInterval) sendKeepAlives();
}

void NANKeepAliveExchange::sendFirstKeepAlives() {
  // A single match sets off a full round to all peers of established datapaths. The round assigns
  // the missing UUID, so the next call finds nothing untold.
  const auto isUntold = [&peers = datapaths_.discoveryInterface().peers()](const NANDatapathInstance& datapath) {
    if (!datapath.isEstablished() || !datapath.isSecure()) return false;
    const auto* peer = peers.find(datapath.peerManagementAddress());
    return peer != nullptr && !peer->assignedKeepAliveUUID;
  };
  if (datapaths_.count(isUntold) > 0) sendKeepAlives();
}

void NANKeepAliveExchange::sendKeepAlives() {
  // The time is taken before anything is sent, so a round that is empty or fails also counts as
  // the last one.
  lastSentKeepAlivesAt_ = now();
  std::map<WiFiAddress, KeepAlive> keepAlives;
  for (const auto& datapath : datapaths_.snapshot()) {
    if (datapath->isEstablished()) keepAlives[datapath->peerManagementAddress()].add(*datapath);
  }
  for (auto& [address, keepAlive] : keepAlives) sendKeepAlive(datapaths_.discoveryInterface(), address, keepAlive);
}

void NANKeepAliveExchange::watchdogResetCompleted() {
  auto& link = datapaths_.discoveryInterface();
  std::set<WiFiAddress> notifiedPeers;
  // `isSecure` must be tested first. Otherwise an open datapath would enter its peer in the set,
  // and a secure one with the same peer that follows would send no SOS. The UUIDs may be cleared
  // only after this loop, because `sendSOS` reads them.
  for (const auto& datapath : datapaths_.snapshot()) {
    const auto address = datapath->peerManagementAddress();
    if (datapath->isSecure() && notifiedPeers.insert(address).second) sendSOS(link, address);
  }
  // The UUIDs have now been on the air in the clear.
  link.peers().modifyAll([](NANPeer& peer) { peer.assignedKeepAliveUUID.reset(); });
  // This holds back the next periodic round as if one had just been sent.
  lastSentKeepAlivesAt_ = now();
}

void NANKeepAliveExchange::handle(const NANOOBActionFrameReceivedEvent& received) {
  received.actionFrame.serviceSpecificInfo.hasCustomFlag(sosFlag) ? receiveSOS(received) : receiveKeepAlive(received);
}

void NANKeepAliveExchange::receiveKeepAlive(const NANOOBActionFrameReceivedEvent& received) {
  auto& link = datapaths_.discoveryInterface();
  const auto& payload = received.actionFrame.serviceSpecificInfo;
  auto identifiers = payload.keepAliveDatapathIdentifiers();
  // A frame without a list changes nothing, not even the stored UUID.
  if (identifiers.empty()) {
    return engineLogger.logError("No keep alive datapath identifiers provided skipping update from {}",
                                 received.peerAddress);
  }
  const auto& uuid = payload.customAttributes().keepAliveUUID;
  // Only a protected frame may set the UUID. If a frame in the clear could do so, anybody could
  // plant one and then send an SOS that matches it.
  if (uuid && received.actionFrame.category == NANActionFrame::Category::pdpaActionCategory) {
    link.peers().modify(received.peerAddress, [&](NANPeer& peer) { peer.providedKeepAliveUUID = uuid; });
  }

  // A peer cannot keep the datapaths of another peer alive, neither here nor in the driver.
  std::erase_if(identifiers, [&](const NANPeerServiceIdentifier& identifier) {
    // An identifier that is not in the table stays in the list and reaches the driver. From a list
    // with one datapath of the sender, one of another peer and an unknown one, the first and the
    // last remain.
    const auto datapath = datapaths_.find(identifier);
    return datapath && datapath->peerManagementAddress() != received.peerAddress;
  });
  // The set drops duplicates, so a datapath that is listed twice handles the frame once.
  for (const auto& identifier : std::set(identifiers.begin(), identifiers.end())) {
    if (const auto datapath = datapaths_.find(identifier)) datapath->handleOutOfBandFrame(payload);
  }
  try {
    if (!identifiers.empty()) link.driver().setKeepAliveDatapath(identifiers);
  } catch (const WiFiError&) {
    engineLogger.logError("Failed to notify driver of datapath identifiers received in keep alive: {}",
                          textOf(identifiers));
  }
}

/// Every SOS uses the stored UUID up, so a forger has one guess for each keep-alive.
void NANKeepAliveExchange::receiveSOS(const NANOOBActionFrameReceivedEvent& received) {
  const auto& payload = received.actionFrame.serviceSpecificInfo;
  const auto& uuid = payload.customAttributes().keepAliveUUID;
  bool isMatching = false;
  datapaths_.discoveryInterface().peers().modify(received.peerAddress, [&](NANPeer& peer) {
    // Two empty optionals compare equal. Without the test of `uuid`, an SOS that carries none
    // would match a peer that has not provided one.
    isMatching = uuid && peer.providedKeepAliveUUID == uuid;
    peer.providedKeepAliveUUID.reset();
  });
  const std::string_view failure = uuid ? "mismatching" : "missing";
  engineLogger.log("Received SOS watchdog recovery from {} with {} UUID", received.peerAddress,
                   isMatching ? "matching" : failure);
  for (const auto& datapath : datapaths_.snapshot()) {
    if (datapath->peerManagementAddress() != received.peerAddress) continue;
    // Open datapaths have no UUID to rely on, so they take each SOS from their peer, even one that
    // does not match.
    if (isMatching || !datapath->isSecure()) datapath->handleOutOfBandFrame(payload);
  }
}

}  // namespace peerlink
