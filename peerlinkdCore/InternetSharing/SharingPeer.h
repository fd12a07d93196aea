#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Keys/NANPMK.h"

namespace peerlink {

class NANDiscoveryEngine;
class NANLink;

/// The provider publishes this service, and the requester opens its internet datapath to it.
inline constexpr auto internetServiceName = "internet";

/// A peer that a sharing policy knows through one or more low-latency datapaths, the parents.
class SharingPeer {
 public:
  static constexpr bool isSecret = true;

  void addParent(const NANPeerServiceIdentifier& parent, const std::optional<NANPMK>& pmk);
  /// Tells whether that was the last parent.
  bool removeParent(const NANPeerServiceIdentifier& parent);
  /// The key of a parent also secures the internet datapath. Number 0 is the newest parent, and larger numbers lead to
  /// the others in turn.
  std::optional<NANPMK> pmk(std::size_t number = 0) const;
  /// Ends the parents, because the internet sharing on which they depend cannot be had. The policy may forget this peer
  /// during the call, so call it on a copy.
  void reportUnsatisfiable(NANDiscoveryEngine& engine, std::string_view reason) const;

 private:
  std::vector<std::pair<NANPeerServiceIdentifier, std::optional<NANPMK>>> parents_;  // The newest comes first.
};

/// Gives the channel of the access point that the peer has announced, or channel 0.
ChannelInformation infraChannelOfPeer(const NANLink& link, const WiFiAddress& managementAddress);

}  // namespace peerlink
