#pragma once

#include "standins/radio/Base/Writer.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

// The Fennel action frames that the host reads, laid out as they would be on a real air.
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
};
}

inline constexpr std::uint8_t fennelVersion = 0xA0;

/// One channel for each slot; 0 where the link rests.
using ChannelSequence = std::array<std::uint8_t, 16>;

/// What a node says about itself in each frame.
struct FennelNode {
  MACAddress address{};
  MACAddress master{};
  std::uint64_t time = 0;  ///< Microseconds.
  ChannelSequence channels{};
  ByteView countryCode;
  std::optional<Network> network;
  MACAddress infrastructureAddress{};  ///< Or the hash of the SSID that stands in for it.
  bool isSimultaneousDualBand = false;
  std::uint32_t unicastOption = 0;  ///< 0 in a frame to all.
};

/// A master indication with all but its service attributes.
Writer masterIndication(const FennelNode& node);

}  // namespace standins::radio
