#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The channel of another network that a NAN device also takes part in.
struct NonNANOperatingChannelInformation {
  std::uint8_t globalOperatingClass{};
  std::uint8_t channelNumber{};
  std::uint8_t channelCenterFrequency{};  ///< As a channel number.

  bool operator==(const NonNANOperatingChannelInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(NonNANOperatingChannelInformation, (),
                      (globalOperatingClass, channelNumber, channelCenterFrequency))

/// When the beacons of such a network are due.
struct NonNANBeaconInformation {
  std::uint16_t targetBeaconTransmissionTimeOffset{};
  std::uint16_t beaconIntervalRaw{};

  bool operator==(const NonNANBeaconInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(NonNANBeaconInformation, (), (targetBeaconTransmissionTimeOffset, beaconIntervalRaw))

}  // namespace peerlink
