#include "peerlinkdCore/NANInterface/NANPeerTable.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr auto logger = loggerFor(LogCategory::peer);
constexpr TimeInterval sweepInterval = 5s;
constexpr TimeInterval inactivityTimeout = 30s;

}  // namespace

const NANPeer* NANPeerTable::find(const WiFiAddress& address) const {
  const auto found = peers_.find(address);
  return found == peers_.end() ? nullptr : &found->second;
}

NANPeer* NANPeerTable::admit(const WiFiAddress& address) {
  if (peers_.size() >= mostPeers && !peers_.contains(address)) return nullptr;
  if (!inactivityTimer_) inactivityTimer_ = {sweepInterval, nanMain(), sweepInterval, [this] { sweepInactivePeers(); }};
  return &peers_.try_emplace(address, address).first->second;
}

void NANPeerTable::sweepInactivePeers() {
  if (peers_.size() >= mostPeers || serviceCount_ >= mostServices) {
    logger.logError("The peer table is full with {} peers and {} services", peers_.size(), serviceCount_);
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
