#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Bytes/Bits.h"

namespace peerlink::FennelActionFrame {

/// A version of the protocol: 0x34 is 3.4.
struct FennelVersion {
  std::uint8_t rawValue = 0;

  auto operator<=>(const FennelVersion&) const = default;
  std::string description() const { return fmt::format("{}.{}", bits<4, 4>(rawValue), bits<0, 4>(rawValue)); }
};
BOOST_DESCRIBE_STRUCT(FennelVersion, (), (rawValue))

/// The attribute that tells the sender's protocol version and platform.
struct Version {
  FennelVersion version;
  std::uint8_t platformType = 0;

  bool operator==(const Version&) const = default;
};
BOOST_DESCRIBE_STRUCT(Version, (), (version, platformType))

}  // namespace peerlink::FennelActionFrame
