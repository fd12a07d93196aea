#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"

namespace peerlink {

/// The channel of each slot of a Fennel link, as the driver reports it or a peer announces it.
using ChannelSequence = std::vector<ChannelInformation>;

/// Builds a sequence from bare numbers. Each channel gets only the band and DFS flags that follow from its number.
inline ChannelSequence channelSequenceOf(std::span<const Channel> channels) {
  return ChannelSequence(channels.begin(), channels.end());
}

/// Ready-made slots for `channelSequenceOf`.
namespace channelSlots {
using Slots = std::array<Channel, 16>;

inline constexpr Slots idle{};  ///< The slots of a disabled link.
inline constexpr Slots preset1{{{149}, {149}, {149}, {149}, {}, {}, {}, {}, {6}, {149}, {149}, {149}}};
inline constexpr Slots preset2{{{149}, {149}, {149}, {}, {}, {}, {}, {}, {6}, {149}, {149}}};
inline constexpr Slots preset3{{{149}, {}, {}, {}, {}, {}, {}, {}, {6}, {149}, {149}}};
}  // namespace channelSlots

}  // namespace peerlink
