#pragma once

#include "PeerFabric/Channels/Band.h"
#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/NAN/NANIntervalDuration.h"
#include "PeerFabric/NAN/NANTimeUnit.h"

/// The bitmaps by which NAN frames say on which channels and at which times a device listens.
namespace peerlink::NANBitmap {

/// Channels of one operating class. The bitmap reaches only the first 16 of the class's list.
struct Channel {
  std::uint8_t operatingClass{};
  std::uint16_t channelBitmap{};
  /// For 80 and 160 MHz classes: which 20 MHz channels of the block, lowest first, may be the primary.
  std::uint8_t primaryChannelBitmap{};

  /// The entry of the first class that fits the channel's flags. There is none for 160 MHz in 5 GHz, nor for the
  /// primary of any 6 GHz channel wider than 20 MHz.
  static std::optional<Channel> operatingClassForChannel(const ChannelInformation& channel);
  static std::optional<Channel> forOperatingClass(peerlink::Channel channel, std::uint8_t operatingClass);

  /// Gives the lowest channel that the entry selects. A wide channel is named by its primary channel, or by its centre
  /// when the entry selects no primary.
  std::optional<ChannelInformation> channelInformation() const;

  bool operator==(const Channel&) const = default;
};
BOOST_DESCRIBE_STRUCT(Channel, (), (operatingClass, channelBitmap, primaryChannelBitmap))

/// A channel of two segments that are not adjacent.
struct ChannelWithAuxillary : Channel {
  std::uint16_t auxiliaryChannelBitmap{};

  bool operator==(const ChannelWithAuxillary&) const = default;
};
BOOST_DESCRIBE_STRUCT(ChannelWithAuxillary, (Channel), (auxiliaryChannelBitmap))

/// Slots of time, one bit each; bit 0 of the first byte is the earliest. The daemon plans with `TimeBitmap` instead.
struct Time {
  struct Control {
    static constexpr unsigned startOffsetUnit = 16;  ///< In time units.

    std::uint16_t rawValue{};

    /// The start offset is rounded down to its unit and wraps at 8192 time units.
    static constexpr Control of(NANIntervalDuration bitDuration, NANTimeUnit::SchedulePeriod period,
                                NANTimeUnit startOffset = {}) {
      return {static_cast<std::uint16_t>(setBits<0, 3, std::uint16_t>(bitDuration) |
                                         setBits<3, 3, std::uint16_t>(period) |
                                         setBits<6, 9, std::uint16_t>(startOffset.rawValue / startOffsetUnit))};
    }

    std::optional<NANIntervalDuration> bitDuration() const {
      return fromRaw<NANIntervalDuration>(bits<0, 3>(rawValue));
    }
    NANTimeUnit::SchedulePeriod period() const { return NANTimeUnit::SchedulePeriod(bits<3, 3>(rawValue)); }
    NANTimeUnit startOffset() const { return NANTimeUnit{bits<6, 9>(rawValue) * startOffsetUnit}; }

    bool operator==(const Control&) const = default;
  };

  Control control;
  ByteString bitmapData;

  static Time read(BinaryDecoder& in) { return {{in.u16()}, copyOf(in.readData(in.u8()))}; }
  std::string description() const { return hexString(bitmapData); }
  bool operator==(const Time&) const = default;
};

}  // namespace peerlink::NANBitmap
