#pragma once

#include "PeerFabric/Channels/ChannelSequence.h"
#include "platform/drvbus/FennelRecords.h"

namespace peerlink {

// These convert fields that occur in several driver records to the daemon's values.

/// The elements of an array that a count from the driver says are in use; all of them when the count is too large.
template <class T, std::size_t capacity>
std::span<const T> usedPart(const std::array<T, capacity>& elements, std::size_t count) {
  return {elements.data(), std::min(count, capacity)};
}

inline ChannelInformation channelOf(const platform::drvbus::morvane80211_channel& record) {
  return ChannelInformation{record.channel, ChannelInformation::Flags{record.flags}};
}

inline ChannelSequence channelSequenceOf(const platform::drvbus::morvane80211_fennel_sync_channel_sequence& record) {
  ChannelSequence sequence;
  for (const auto& channel : usedPart(record.channel, record.length)) sequence.push_back(channelOf(channel));
  return sequence;
}

}  // namespace peerlink
