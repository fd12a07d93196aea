#pragma once

#include <map>

#include "PeerFabric/Addresses/WiFiAddress.h"

namespace peerlink {

/// What depends on the record of a peer, from the least to the most important.
enum class NANPeerNeed {
  none,
  client,    ///< A client has been told of the peer, or has a message waiting for it.
  datapath,  ///< A datapath with the peer exists.
};

using NANPeerNeeds = std::map<WiFiAddress, NANPeerNeed>;

}  // namespace peerlink
