#include "peerlinkdCore/NANLink/NANPeerTable.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr auto peerLogger = loggerFor(LogCategory::peer);
constexpr TimeInterval sweepInterval = 5s;
constexpr TimeInterval inactivityTimeout = 30s;
constexpr std::size_t mostServicesOfPeer = 256;  // An instance ID has eight bits.
// A full table frees a sixteenth of itself at once, so that a flood does not make it sort its peers for every frame.
constexpr std::size_t peersAfterMakingRoom = NANPeerTable::mostPeers / 16 * 15;
constexpr std::size_t servicesAfterMakingRoom = NANPeerTable::mostServices / 16 * 15;

}  // namespace

const NANPeer* NANPeerTable::find(const WiFiAddress& address) const {
  const auto found = peers_.find(address);
  return found == peers_.end() ? nullptr : &found->second;
}

NANPeer& NANPeerTable::admit(const WiFiAddress& address) {
  if ((peers_.size() >= mostPeers && !peers_.contains(address)) || serviceCount_ > mostServices - mostServicesOfPeer) {
    makeRoom(address);
  }
  if (!inactivityTimer_) inactivityTimer_ = {sweepInterval, nanMain(), sweepInterval, [this] { sweepInactivePeers(); }};
  return peers_.try_emplace(address, address).first->second;
}

void NANPeerTable::makeRoom(const WiFiAddress& sender) {
  auto needs = neededPeers ? neededPeers() : NANPeerNeeds{};
  std::vector<std::tuple<NANPeerNeed, TimePoint, WiFiAddress>> candidates;
  for (const auto& [address, peer] : peers_) {
    const auto need = needs[address];
    if (need != NANPeerNeed::datapath && address != sender) candidates.emplace_back(need, peer.lastUpdated, address);
  }
  std::ranges::sort(candidates);
  for (const auto& [need, lastUpdated, address] : candidates) {
    if (peers_.size() <= peersAfterMakingRoom && serviceCount_ <= servicesAfterMakingRoom) return;
    serviceCount_ -= peers_.extract(address).mapped().services.size();
    ++droppedSinceSweep_;
  }
}

void NANPeerTable::sweepInactivePeers() {
  if (const auto dropped = std::exchange(droppedSinceSweep_, 0)) {
    peerLogger.logError("The peer table was full; dropped {} peers to make room", dropped);
  }
  std::erase_if(peers_,
                [time = now()](const auto& entry) { return time - entry.second.lastUpdated >= inactivityTimeout; });
  serviceCount_ = 0;
  for (const auto& [address, peer] : peers_) serviceCount_ += peer.services.size();
  if (peers_.empty()) clear();
}

void NANPeerTable::clear() {
  peers_.clear();
  serviceCount_ = 0;
  inactivityTimer_ = {};
}

}  // namespace peerlink
