#pragma once

#include <map>
#include <unordered_map>

#include <boost/container_hash/hash.hpp>

#include "peerlinkdCore/NANLink/NANPeer.h"

namespace peerlink {

/// What depends on the record of a peer, from the least to the most important.
enum class NANPeerNeed {
  none,
  client,    ///< A client has been told of the peer, or has a message waiting for it.
  datapath,  ///< A datapath with the peer exists.
};

using NANPeerNeeds = std::map<WiFiAddress, NANPeerNeed>;

/// The NAN devices that the radio has heard in the last 30 seconds. Anybody in range can make up addresses, so the
/// table has limits. At a limit it drops the longest-silent peers that nothing depends on; only when there are too few
/// of those does it drop peers that a client knows. It never drops the peer of a datapath to make room.
class NANPeerTable {
 public:
  static constexpr std::size_t mostPeers = 8192;
  static constexpr std::size_t mostServices = 16384;  ///< This limit counts the services of all peers together.

  NANPeerTable() = default;
  NANPeerTable(const NANPeerTable&) = delete;

  /// The record stays valid until the table next changes.
  const NANPeer* find(const WiFiAddress& address) const;

  /// Passes `frame` on to `NANPeer::update` of its sender, which is always admitted.
  const NANPeer& update(const WiFiAddress& sender, const auto&... frame) {
    auto& peer = admit(sender);
    const auto before = peer.services.size();
    peer.update(frame...);
    serviceCount_ += peer.services.size() - before;
    return peer;
  }

  /// In both calls `change` must leave the services alone. The first does nothing for a peer without a record.
  void modify(const WiFiAddress& address, std::invocable<NANPeer&> auto change) {
    if (const auto found = peers_.find(address); found != peers_.end()) change(found->second);
  }
  void modifyAll(std::invocable<NANPeer&> auto change) {
    for (auto& [address, peer] : peers_) change(peer);
  }

  void clear();
  std::size_t size() const { return peers_.size(); }
  std::size_t serviceCount() const { return serviceCount_; }
  bool hasTimer() const { return static_cast<bool>(inactivityTimer_); }

  /// The table asks this, if it is set, before it makes room.
  std::function<NANPeerNeeds()> neededPeers;

 private:
  NANPeer& admit(const WiFiAddress& address);
  void makeRoom(const WiFiAddress& sender);
  void sweepInactivePeers();

  std::unordered_map<WiFiAddress, NANPeer, boost::hash<WiFiAddress>> peers_;
  std::size_t serviceCount_ = 0;
  std::size_t droppedSinceSweep_ = 0;
  P2PTimer inactivityTimer_;  // It runs while there are peers.
};

}  // namespace peerlink
