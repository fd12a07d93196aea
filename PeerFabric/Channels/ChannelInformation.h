#pragma once

#include "PeerFabric/Channels/Channel.h"
#include "frameworks/hopkit/WiFiChannel.h"

namespace peerlink {

using platform::drvbus::ChannelBand, platform::drvbus::ChannelFlag;

/// A channel with the driver's flags for its band, width and state. The constructors and setters derive the band and
/// DFS flags from the number; only `read` keeps the flags as they came.
class ChannelInformation {
 public:
  using Flags = BitSet<ChannelFlag>;

  /// The value that is used when the driver or a peer names no channel.
  static const ChannelInformation none;

  constexpr ChannelInformation() = default;
  constexpr explicit ChannelInformation(Channel channel, Flags flags = {}) : channel_{channel}, flags_{flags} {
    flags_.set(ChannelFlag::dfs, channel.isDFS());
    flags_.set(ChannelFlag::band2_4GHz, channel.is2_4GHz());
    if (!flags.contains(ChannelFlag::band6GHz)) flags_.set(ChannelFlag::band5GHz, channel.is5GHz());
  }
  constexpr explicit ChannelInformation(std::uint32_t number, Flags flags = {})
      : ChannelInformation{Channel{number}, flags} {}

  constexpr Channel channel() const { return channel_; }
  constexpr std::uint32_t number() const { return channel_.number; }
  constexpr Flags flags() const { return flags_; }
  constexpr void setChannel(Channel channel) { *this = ChannelInformation{channel, flags_}; }
  constexpr void setFlags(Flags flags) { *this = ChannelInformation{channel_, flags}; }

  /// Use these functions rather than the flags: 6 GHz channel 1 also has the 2.4 GHz flag, and the 40 MHz centre
  /// channel 54 has no band flag.
  constexpr ChannelBand band() const { return platform::drvbus::channelBand(number(), flags_.rawValue); }
  constexpr bool is2_4GHz() const { return band() == ChannelBand::band2_4GHz; }
  constexpr bool is5GHz() const { return band() == ChannelBand::band5GHz; }
  constexpr bool is6GHz() const { return band() == ChannelBand::band6GHz; }
  bool isDFS() const;
  /// Compares band and number, and ignores the width and the other flags.
  constexpr bool isSameChannel(const ChannelInformation& other) const {
    return band() == other.band() && channel_ == other.channel_;
  }

  hopkit::WiFiChannel platformChannel() const;

  /// Reads the driver's channel record, which has a version, a number and flags of 32 bits each.
  static ChannelInformation read(BinaryDecoder& in);
  void write(BinaryEncoder& out) const;

  constexpr bool operator==(const ChannelInformation&) const = default;
  friend std::size_t hash_value(ChannelInformation value) {
    return std::uint64_t{value.flags_.rawValue} << 32 | value.number();
  }
  std::string description() const;  ///< "52[5 GHz, DFS]"

 private:
  Channel channel_;
  Flags flags_;
};

inline constexpr ChannelInformation ChannelInformation::none{};

}  // namespace peerlink
