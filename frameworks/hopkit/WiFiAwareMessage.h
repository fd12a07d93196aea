#pragma once

#include "frameworks/hopkit/WiFiAwareDiscoveryResult.h"

namespace hopkit {

/// A publish or subscribe of another machine.
struct WiFiAwarePeer {
  WiFiMACAddress address;
  std::uint8_t instanceID = 0;

  static WiFiAwarePeer of(const WiFiAwareDiscoveryResult& result) {
    return {result.publisherAddress, result.publishID};
  }

  auto operator<=>(const WiFiAwarePeer&) const = default;
  std::string description() const { return address.description() + '[' + std::to_string(instanceID) + ']'; }
};

/// A follow-up message of 1 to 2041 bytes from a peer, which needs no datapath. It is not encrypted, and any stranger
/// can send one, whatever secures the service's datapaths. With pairing, that takes a forged address of a paired peer.
/// A message can arrive several times, up to 36 times if only its acknowledgements are lost. If that matters, number
/// yours.
struct WiFiAwareMessage {
  WiFiAwarePeer sender;
  platform::ByteString data;

  bool operator==(const WiFiAwareMessage&) const = default;
};

}  // namespace hopkit
