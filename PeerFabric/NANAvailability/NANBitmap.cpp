#include "PeerFabric/NANAvailability/NANBitmap.h"

#include "PeerFabric/NANAvailability/OperatingClass.h"

namespace peerlink::NANBitmap {
namespace {

using enum ChannelFlag;

constexpr std::size_t channelBitmapWidth = 16;

/// An 80 MHz channel is looked up as the primary channel of a block, which only the 5 GHz classes support.
std::optional<Channel> findOperatingClassEntry(const OperatingClass& row, peerlink::Channel channel, bool is80MHz) {
  if (is80MHz) {
    const auto place = row.flags.contains(band5GHz) ? row.placeOf(channel) : std::nullopt;
    if (!place) return std::nullopt;
    return Channel{row.number, std::uint16_t(1U << place->block), std::uint8_t(1U << place->position)};
  }
  const auto index = row.indexOf(channel);
  if (!index || *index >= channelBitmapWidth) return std::nullopt;
  return Channel{row.number, std::uint16_t(1U << *index), 0};
}

/// Searches the classes whose flags the channel all has, and that match the channel in the flags of `agreeOn`.
std::optional<Channel> firstEntry(const ChannelInformation& channel, ChannelInformation::Flags agreeOn) {
  const auto flags = channel.flags();
  for (const auto& row : operatingClassTable()) {
    if (!flags.contains(row.flags) || (flags ^ row.flags).intersects(agreeOn)) continue;
    if (auto entry = findOperatingClassEntry(row, channel.channel(), flags.contains(width80MHz))) return entry;
  }
  return std::nullopt;
}

}  // namespace

// The band must match because the low 6 GHz channels also carry the 2.4 GHz flag. The side of the extension channel is
// tried first because classes 83 and 84 share the channels 5 to 9.
std::optional<Channel> Channel::operatingClassForChannel(const ChannelInformation& channel) {
  const auto entry = firstEntry(channel, {band6GHz, extensionChannelAbove});
  return entry ? entry : firstEntry(channel, band6GHz);
}

std::optional<Channel> Channel::forOperatingClass(peerlink::Channel channel, std::uint8_t operatingClass) {
  const auto* row = OperatingClass::find(operatingClass);
  if (row == nullptr) return std::nullopt;
  return findOperatingClassEntry(*row, channel, row->flags.contains(width80MHz));
}

std::optional<ChannelInformation> Channel::channelInformation() const {
  const auto* row = OperatingClass::find(operatingClass);
  const unsigned index = std::countr_zero(channelBitmap);
  if (row == nullptr || channelBitmap == 0 || index >= row->channels.size()) return std::nullopt;

  const auto listed = row->channels[index];
  const unsigned primary = std::countr_zero(primaryChannelBitmap);
  return ChannelInformation{primary < row->blockSize() ? row->blockMember(listed, primary) : peerlink::Channel{listed},
                            row->flags};
}

}  // namespace peerlink::NANBitmap
