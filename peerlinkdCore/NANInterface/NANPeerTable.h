#pragma once

#include <unordered_map>

#include <boost/container_hash/hash.hpp>

#include "peerlinkdCore/NANInterface/NANPeer.h"

namespace peerlink {

/// The NAN devices that the radio has heard in the last 30 seconds. Anybody in range can make up addresses, so it has
/// limits; at those it keeps the peers and services that it knows and takes no new ones.
class NANPeerTable {
 public:
  static constexpr std::size_t mostPeers = 2048;
  static constexpr std::size_t mostServices = 16384;  ///< Of all peers together.

  NANPeerTable() = default;
  NANPeerTable(const NANPeerTable&) = delete;

  /// Valid until the table next changes.
  const NANPeer* find(const WiFiAddress& address) const;

  /// Passes `frame` on to `NANPeer::update` of its sender. Gives the record, or null when there was no room for it.
  const NANPeer* update(const WiFiAddress& sender, const auto&... frame) {
    auto* peer = admit(sender);
    if (peer == nullptr) return nullptr;
    const auto before = peer->services.size();
    peer->update(frame..., mostServices - serviceCount_);
    serviceCount_ += peer->services.size() - before;
    return peer;
  }

  /// `change` must leave the services alone.
  void updateAll(std::invocable<NANPeer&> auto change) {
    for (auto& [address, peer] : peers_) change(peer);
  }

  void clear();
  std::size_t size() const { return peers_.size(); }
  bool hasTimer() const { return static_cast<bool>(inactivityTimer_); }

 private:
  NANPeer* admit(const WiFiAddress& address);
  void sweepInactivePeers();

  std::unordered_map<WiFiAddress, NANPeer, boost::hash<WiFiAddress>> peers_;
  std::size_t serviceCount_ = 0;
  P2PTimer inactivityTimer_;  // runs while there are peers
};

}  // namespace peerlink
