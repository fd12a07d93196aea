#include "PeerFabric/Channels/ChannelInformation.h"

namespace peerlink {
namespace {

constexpr std::uint32_t recordVersion = 0;

hopkit::WiFiChannel::Bandwidth widestBandwidth(ChannelInformation::Flags flags) {
  using enum hopkit::WiFiChannel::Bandwidth;
  if (flags.contains(ChannelFlag::width160MHz)) return width160MHz;
  if (flags.contains(ChannelFlag::width80MHz)) return width80MHz;
  if (flags.contains(ChannelFlag::width40MHz)) return width40MHz;
  if (flags.contains(ChannelFlag::width20MHz)) return width20MHz;
  return other;
}

}  // namespace

bool ChannelInformation::isDFS() const {
  const Channel lowerMember{number() - platform::drvbus::centreOffset40MHz};
  return flags_.contains(ChannelFlag::dfs) ||
         (is5GHz() && flags_.contains(ChannelFlag::width40MHz) && lowerMember.isDFS());
}

hopkit::WiFiChannel ChannelInformation::platformChannel() const {
  return {.channelNumber = number(),
          .bandwidth = widestBandwidth(flags_),
          .is2_4GHz = is2_4GHz(),
          .is5GHz = is5GHz(),
          .isDFS = isDFS(),
          .extensionChannelAbove = flags_.contains(ChannelFlag::extensionChannelAbove)};
}

ChannelInformation ChannelInformation::read(BinaryDecoder& in) {
  in.readData(sizeof recordVersion);
  ChannelInformation value;
  value.channel_ = in.read<Channel>();
  value.flags_ = in.read<Flags>();
  return value;
}

void ChannelInformation::write(BinaryEncoder& out) const { out.write(recordVersion, channel_, flags_); }

std::string ChannelInformation::description() const { return fmt::format("{}[{}]", channel_, flags_); }

}  // namespace peerlink
