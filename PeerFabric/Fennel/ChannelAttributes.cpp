#include "PeerFabric/Fennel/ChannelAttributes.h"

#include "PeerFabric/NANAvailability/OperatingClass.h"

namespace peerlink::FennelActionFrame {
namespace {

using Flags = ChannelInformation::Flags;
using platform::drvbus::centreOffset40MHz;

/// How the slots of a channel sequence are written.
enum class Encoding : std::uint8_t { channel = 0, nChannel = 1, acChannel = 2, operatingClassChannel = 3 };
BOOST_DESCRIBE_ENUM(Encoding, channel, nChannel, acChannel, operatingClassChannel)

constexpr std::size_t unusedSequenceBytes = 4;
constexpr std::size_t unusedPreferredChannelsBytes = 4;

/// Reads a byte with the position of the secondary channel and the width, and then the primary channel. The result is
/// the centre of the two channels. The byte also names a band, which is ignored because the band follows from the
/// number.
ChannelInformation readNChannelEntry(BinaryDecoder& in) {
  enum class Secondary { below = 1, above = 2 };
  constexpr Flags widths[] = {{}, ChannelFlag::width10MHz, ChannelFlag::width20MHz, ChannelFlag::width40MHz};
  constexpr std::uint32_t lastWithSecondaryAbove = 221;

  const auto classByte = in.u8();
  std::uint32_t number = in.u8();
  if (number == 0) return ChannelInformation::none;

  const Secondary secondary{bits<0, 2>(classByte)};
  if (secondary == Secondary::above && number <= lastWithSecondaryAbove) number += centreOffset40MHz;
  if (secondary == Secondary::below && number > centreOffset40MHz) number -= centreOffset40MHz;

  auto flags = widths[bits<2, 2>(classByte)];
  flags.set(ChannelFlag::extensionChannelAbove, secondary == Secondary::above && flags == ChannelFlag::width40MHz);
  return ChannelInformation{number, flags};
}

ChannelInformation readSlot(BinaryDecoder& in, Encoding encoding) {
  switch (encoding) {
    case Encoding::channel:
      return ChannelInformation{in.u8()};
    case Encoding::nChannel:
      return readNChannelEntry(in);
    case Encoding::acChannel:
      return ChannelInformation{in.readData(2).back()};
    case Encoding::operatingClassChannel: {
      const auto [operatingClass, number] = in.read<std::array<std::uint8_t, 2>>();
      return resolveChannel(operatingClass, number).value_or(ChannelInformation::none);
    }
  }
  throwIncorrectType();
}

/// Preferred channels have the number before the operating class, unlike the slots of a channel sequence.
std::optional<ChannelInformation> readNumberAndClass(BinaryDecoder& in) {
  const auto [number, operatingClass] = in.read<std::array<std::uint8_t, 2>>();
  return resolveChannel(operatingClass, number);
}

}  // namespace

FennelChannelSequenceParameter FennelChannelSequenceParameter::read(BinaryDecoder& in) {
  const std::size_t slots = in.u8() + 1;
  const auto encoding = in.read<Encoding>();
  in.readData(unusedSequenceBytes);
  ChannelSequence sequence;
  sequence.reserve(std::min(slots, in.remaining()));
  while (sequence.size() < slots) sequence.push_back(readSlot(in, encoding));
  return {std::move(sequence)};
}

RealtimeGroup RealtimeGroup::read(BinaryDecoder& in) {
  RealtimeGroup group{in.u8(), in.read<WiFiAddress>(), Channel{in.u8()}, RSSI{in.read<std::int8_t>()}};
  for (auto& channel : group.additionalPreferredChannels) channel = ChannelInformation{in.readData(2).front()};
  return group;
}

PreferredChannels::PreferredChannel PreferredChannels::PreferredChannel::read(BinaryDecoder& in) {
  const auto channel = readNumberAndClass(in);
  const auto txPower = in.read<std::int8_t>();
  if (!channel || !channel->is6GHz()) throwIncorrectType();
  return {*channel, txPower};
}

PreferredChannels PreferredChannels::read(BinaryDecoder& in) {
  in.readData(unusedPreferredChannelsBytes);
  const auto infrastructureChannel = readNumberAndClass(in);
  if (!infrastructureChannel) throwIncorrectType();
  return {*infrastructureChannel, in.readCounted<PreferredChannel>(in.u8())};
}

}  // namespace peerlink::FennelActionFrame
