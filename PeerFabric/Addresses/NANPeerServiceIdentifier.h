#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"

namespace peerlink {

/// The key of all that is kept for one service or datapath of a NAN peer. A service goes by the peer's management
/// address; a datapath, on both of its sides, by the data address of its initiator.
struct NANPeerServiceIdentifier {
  std::uint8_t instanceID = 0;
  WiFiAddress peerAddress;

  ByteString data() const { return encode(instanceID, peerAddress); }

  auto operator<=>(const NANPeerServiceIdentifier&) const = default;
  std::string description() const { return fmt::format("{}[{}]", peerAddress, instanceID); }
};
BOOST_DESCRIBE_STRUCT(NANPeerServiceIdentifier, (), (instanceID, peerAddress))

}  // namespace peerlink
