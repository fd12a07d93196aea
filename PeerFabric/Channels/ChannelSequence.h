#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"

namespace peerlink {

/// The channel of each slot of a Fennel link, as the driver reports it or a peer announces it.
using ChannelSequence = std::vector<ChannelInformation>;

/// The sequence of a source that gives bare numbers: each has just the band and DFS flags that follow from it.
inline ChannelSequence channelSequenceOf(std::span<const Channel> channels) {
  return ChannelSequence(channels.begin(), channels.end());
}

/// The sequence of a link that is disabled.
inline ChannelSequence idleChannelSequence() {
  constexpr std::size_t slots = 16;
  return ChannelSequence(slots, ChannelInformation::none);
}

}  // namespace peerlink
