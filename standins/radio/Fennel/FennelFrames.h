#pragma once

#include "standins/radio/Base/Writer.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

// These functions write the Fennel action frames that the host reads, laid out as a real radio would receive them.
namespace standins::radio {

namespace fennelAttributes {
enum : std::uint8_t {
  serviceRequest = 1,
  serviceResponse = 2,
  synchronizationParameter = 4,
  serviceParameter = 6,
  dataPathState = 12,
  arpa = 16,
  version = 21,
  electionParameter = 24,
  preferredChannels = 33,
};
}

inline constexpr std::uint8_t fennelVersion = 0xA0;

/// The channel of each slot, or 0 for a slot in which the link is not on the air.
using ChannelSequence = std::array<std::uint8_t, 16>;

/// What a node says about itself in each frame.
struct FennelNode {
  MACAddress address{};
  MACAddress master{};
  std::uint64_t time = 0;  ///< Microseconds.
  ChannelSequence channels{};
  ByteView countryCode;
  std::optional<Network> network;
  MACAddress infrastructureAddress{};  ///< The hash of an SSID may stand in for it.
  bool isSimultaneousDualBand = false;
  bool isDFSProxy =
      false;  ///< A peer may use this node's radar-protected channel, because this node watches for radar.
  std::uint32_t unicastOption = 0;  ///< It is 0 in a broadcast frame.
};

/// Writes a master indication frame without its service attributes.
Writer masterIndication(const FennelNode& node);

}  // namespace standins::radio
