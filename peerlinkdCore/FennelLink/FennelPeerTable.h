#pragma once

#include <functional>
#include <map>
#include <unordered_map>

#include <boost/container_hash/hash.hpp>

#include "PeerFabric/Fennel/FennelPeer.h"

namespace peerlink {

class NeighborDiscoveryTable;

/// The Fennel devices that the radio hears, each with its IPv6 neighbour entry (its presence). The driver says when a
/// peer is lost, so the table has no timer. Anybody in range can make up addresses: a full table treats the
/// longest-silent peers as lost, and those with a traffic registration last.
class FennelPeerTable {
 public:
  static constexpr std::size_t mostPeers = 4096;

  using Peers = std::unordered_map<WiFiAddress, FennelPeer, boost::hash<WiFiAddress>>;
  using LossHandler = std::function<void(const FennelPeer&)>;
  using LossHandlerToken = std::uint64_t;

  class Owner {
   public:
    virtual bool hasTrafficWith(const WiFiAddress& peer) const = 0;
    /// The peer has left the table, but its presence is still posted and the loss handlers have not run.
    virtual void agedOut(const FennelPeer& peer) = 0;

   protected:
    ~Owner() = default;
  };

  /// What a frame did to the record of its sender.
  struct Update {
    FennelPeer& peer;
    bool isNew = false;
    /// The services that the peer had before, if the frame brought a new list.
    std::optional<FennelPeer::Services> formerServices;
  };

  FennelPeerTable(Owner& owner, NeighborDiscoveryTable& neighbors) : owner_{owner}, neighbors_{neighbors} {}
  FennelPeerTable(const FennelPeerTable&) = delete;

  /// Gives null for a peer that is not heard. A record stays valid until its peer is lost.
  const FennelPeer* find(const WiFiAddress& address) const;
  const Peers& all() const { return peers_; }

  /// Folds a frame into the record of its sender, which is always admitted.
  Update update(const FennelActionFrame::Frame& frame, const FennelActionFrame::Header& header);
  /// Does nothing for an unknown address.
  void ageOut(const WiFiAddress& address);
  void ageOutAllPeers();
  /// Notes that the neighbour entries are gone, so that the next frame of each peer posts its presence again.
  void resetPeerPresencePosted();

  /// A handler runs for each lost peer, after its services have been reported lost. No token is given out twice.
  LossHandlerToken addPeerLossHandler(LossHandler handler);
  void removePeerLossHandler(LossHandlerToken token) { lossHandlers_.erase(token); }

 private:
  void makeRoom();
  void postPresence(FennelPeer& peer);
  void postAbsence(const FennelPeer& peer);

  Owner& owner_;
  NeighborDiscoveryTable& neighbors_;
  Peers peers_;
  std::map<LossHandlerToken, LossHandler> lossHandlers_;
  LossHandlerToken nextToken_ = 0;
};

}  // namespace peerlink
