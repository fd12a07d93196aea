#pragma once

#include "PeerFabric/NANAvailability/OperatingClass.h"

namespace peerlink {

/// The channel of another network that a NAN device also takes part in.
struct NonNANOperatingChannelInformation {
  std::uint8_t globalOperatingClass{};
  std::uint8_t channelNumber{};
  std::uint8_t channelCenterFrequency{};  ///< As a channel number.

  /// Gives the channel with its band. If the class does not know the channel, the number alone tells the band.
  ChannelInformation channelInformation() const {
    return resolveChannel(globalOperatingClass, channelNumber).value_or(ChannelInformation{channelNumber});
  }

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
