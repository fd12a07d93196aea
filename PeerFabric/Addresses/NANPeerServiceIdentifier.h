#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"

namespace peerlink {

/// Identifies one service or datapath of a NAN peer. For a service the address is that of the peer's NAN management
/// interface (NMI). For a datapath it is, on both sides, that of the initiator's NAN data interface (NDI).
struct NANPeerServiceIdentifier {
  std::uint8_t instanceID = 0;
  WiFiAddress peerAddress;

  ByteString data() const { return encode(instanceID, peerAddress); }

  auto operator<=>(const NANPeerServiceIdentifier&) const = default;
  std::string description() const { return fmt::format("{}[{}]", peerAddress, instanceID); }
};
BOOST_DESCRIBE_STRUCT(NANPeerServiceIdentifier, (), (instanceID, peerAddress))

}  // namespace peerlink
