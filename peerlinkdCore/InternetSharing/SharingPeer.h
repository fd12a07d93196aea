#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Keys/NANPMK.h"

namespace peerlink {

class NANDiscoveryEngine;
class NANLink;

/// The provider publishes this service, and the requester opens its internet datapath to it.
inline constexpr auto internetServiceName = "internet";

/// A peer that a sharing policy knows through a low-latency datapath, the parent.
struct SharingPeer {
  static constexpr bool isSecret = true;

  /// Ends the parent, because the internet sharing on which it depends cannot be had. The policy may forget this peer
  /// during the call, so call it on a copy.
  void reportUnsatisfiable(NANDiscoveryEngine& engine, std::string_view reason) const;

  WiFiAddress managementAddress;
  NANPeerServiceIdentifier parentDatapathIdentifier;
  std::optional<NANPMK> pmk;  ///< The key of the parent also secures the internet datapath.
};

/// Gives the channel of the access point that the peer has announced, or channel 0.
ChannelInformation infraChannelOfPeer(const NANLink& link, const WiFiAddress& managementAddress);

}  // namespace peerlink
