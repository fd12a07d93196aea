#pragma once

#include "PeerFabric/Fennel/ChannelAttributes.h"

/// The attributes that tell when the sender is awake.
namespace peerlink::FennelActionFrame {

struct SynchronizationParameter {
  std::uint8_t transmitChannel = 0;
  std::uint16_t downCounter = 0;
  std::uint8_t masterHomeChannel = 0;
  std::uint8_t guardTime = 0;
  std::uint16_t availabilityWindowPeriod = 0;
  std::uint16_t actionFramePeriod = 0;
  std::uint16_t flags = 0;
  std::uint16_t availabilityWindowExtensionLength = 0;
  std::uint16_t availabilityWindowLength = 0;
  std::uint16_t availabilityWindowRemain = 0;
  std::uint8_t minimumExtensions = 0;
  std::uint8_t maximumMulticastExtensions = 0;
  std::uint8_t maximumUnicastExtensions = 0;
  std::uint8_t maximumActionFrameExtensions = 0;
  WiFiAddress master;
  std::uint8_t presenceMode = 0;
  std::uint8_t reserved = 0;
  std::uint16_t sequence = 0;
  std::int16_t accessPointBeaconDeltaAlignment = 0;
  FennelChannelSequenceParameter channelSequenceParameter;

  bool operator==(const SynchronizationParameter&) const = default;
};
BOOST_DESCRIBE_STRUCT(SynchronizationParameter, (),
                      (transmitChannel, downCounter, masterHomeChannel, guardTime, availabilityWindowPeriod,
                       actionFramePeriod, flags, availabilityWindowExtensionLength, availabilityWindowLength,
                       availabilityWindowRemain, minimumExtensions, maximumMulticastExtensions,
                       maximumUnicastExtensions, maximumActionFrameExtensions, master, presenceMode, reserved, sequence,
                       accessPointBeaconDeltaAlignment, channelSequenceParameter))

struct NANSynchronization {
  std::uint16_t hopCount = 0;

  bool operator==(const NANSynchronization&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANSynchronization, (), (hopCount))

}  // namespace peerlink::FennelActionFrame
