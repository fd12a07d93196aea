/*
 * Folds each received frame into its sender's record and keeps a neighbour entry posted for that
 * sender. A new sender that meets a full table first makes `makeRoom` push out a batch of other
 * peers. A record leaves through `ageOut`, which takes it out of the table before it tells the
 * owner, the neighbour table and the loss handlers, in that order.
 */
#include "peerlinkdCore/FennelLink/FennelPeerTable.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/WiFiInterface/NeighborDiscoveryTable.h"

namespace peerlink {
namespace {

// A full table frees a sixteenth of itself at once, so that a flood does not make it sort its peers for every frame.
constexpr std::size_t peersDroppedAtOnce = FennelPeerTable::mostPeers / 16;

}  // namespace

const FennelPeer* FennelPeerTable::find(const WiFiAddress& address) const {
  const auto found = peers_.find(address);
  return found == peers_.end() ? nullptr : &found->second;
}

auto FennelPeerTable::update(const FennelActionFrame::Frame& frame, const FennelActionFrame::Header& header) -> Update {
  if (peers_.size() >= mostPeers && !peers_.contains(header.macAddress)) makeRoom();
  const auto [entry, isNew] = peers_.try_emplace(header.macAddress, header.macAddress);
  auto& peer = entry->second;
  Update update{.peer = peer, .isNew = isNew, .formerServices = peer.update(frame, header)};
  // A post that fails leaves the flag false, so the peer's next frame tries again.
  if (!peer.peerPresencePosted) postPresence(peer);
  return update;
}

void FennelPeerTable::makeRoom() {
  std::vector<std::tuple<bool, TimePoint, WiFiAddress>> candidates;
  for (const auto& [address, peer] : peers_) {
    candidates.emplace_back(owner_.hasTrafficWith(address), peer.lastUpdated, address);
  }
  // Tuples compare from the left, so peers without traffic come first and, among those, the ones
  // silent for longest. Of 4096 peers the first 256 go, and one with traffic is among them only if
  // fewer than 256 have none.
  std::ranges::sort(candidates);
  candidates.resize(peersDroppedAtOnce);
  interfaceLogger.logError("The Fennel peer table is full; dropping {} peers to make room", candidates.size());
  for (const auto& [hasTraffic, lastUpdated, address] : candidates) ageOut(address);
}

void FennelPeerTable::ageOut(const WiFiAddress& address) {
  // The extracted node keeps the record alive for the calls below, although `find` no longer gives
  // it.
  const auto entry = peers_.extract(address);
  if (!entry) return;
  const auto& peer = entry.mapped();
  owner_.agedOut(peer);
  if (peer.peerPresencePosted) postAbsence(peer);
  // The loop runs over a copy because a handler may add or remove handlers. The check skips one
  // that an earlier handler has just removed.
  for (const auto& [token, handler] : std::map{lossHandlers_}) {
    if (lossHandlers_.contains(token)) handler(peer);
  }
}

void FennelPeerTable::ageOutAllPeers() {
  while (!peers_.empty()) ageOut(WiFiAddress{peers_.begin()->first});
}

void FennelPeerTable::resetPeerPresencePosted() {
  for (auto& [address, peer] : peers_) peer.peerPresencePosted = false;
}

auto FennelPeerTable::addPeerLossHandler(LossHandler handler) -> LossHandlerToken {
  lossHandlers_.emplace(nextToken_, std::move(handler));
  return nextToken_++;
}

void FennelPeerTable::postPresence(FennelPeer& peer) {
  try {
    neighbors_.add(peer.macAddress, peer.macAddress.ipv6LinkLocalAddress());
    peer.peerPresencePosted = true;
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to set the peer presence for {}: {}", peer.macAddress, error);
  }
}

void FennelPeerTable::postAbsence(const FennelPeer& peer) {
  try {
    neighbors_.remove(peer.macAddress, peer.macAddress.ipv6LinkLocalAddress());
  } catch (const WiFiError& error) {
    interfaceLogger.logError("Failed to post peer absence for {}: {}", peer.macAddress, error);
  }
}

}  // namespace peerlink
