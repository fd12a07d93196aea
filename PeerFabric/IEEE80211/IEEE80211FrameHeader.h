#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"

namespace peerlink {

/// The 24-byte MAC header of a received management frame. No value of any field is refused.
struct IEEE80211FrameHeader {
  std::uint16_t frameControl = 0;
  std::uint16_t duration = 0;
  WiFiAddress receiverAddress;
  WiFiAddress transmitterAddress;
  WiFiAddress destinationAddress;
  std::uint16_t sequenceControl = 0;

  bool operator==(const IEEE80211FrameHeader&) const = default;
};
BOOST_DESCRIBE_STRUCT(IEEE80211FrameHeader, (),
                      (frameControl, duration, receiverAddress, transmitterAddress, destinationAddress,
                       sequenceControl))

}  // namespace peerlink
