#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANBitmap.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink::NANAttribute {

/// Unaligned windows (ULW): periods outside the grid of slots that override the sender's availability maps.
struct UnalignedSchedule {
  static constexpr auto attributeType = AttributeType::unalignedSchedule;

  enum class ControlFlag : std::uint8_t { channelAvailable = 0x04 };

  struct UnalignedWindowControl : BitSet<ControlFlag> {
    using enum ControlFlag;
    enum class EntryType : std::uint8_t { band, channel, channelWithAuxillary, reserved };

    EntryType entryType() const { return EntryType(bits<0, 2>(rawValue)); }
    std::uint8_t receiveSpatialStreams() const { return bits<3, 4>(rawValue); }
  };

  enum class OverwriteFlag : std::uint8_t { overwriteAll = 0x01 };

  struct UnalignedWindowOverwrite : BitSet<OverwriteFlag> {
    using enum OverwriteFlag;

    std::optional<NANMapID> mapID() const { return NANMapIDs::fromRaw(rawValue).mapID; }
  };

  using Entry = std::variant<NANBitmap::Band, NANBitmap::Channel, NANBitmap::ChannelWithAuxillary>;

  std::uint8_t scheduleID{};
  std::uint8_t sequenceID{};
  std::uint32_t unalignedWindowStartTime{};
  std::uint32_t unalignedWindowDuration{};
  std::uint32_t unalignedWindowPeriod{};
  std::uint8_t countDown{};
  UnalignedWindowOverwrite unalignedWindowOverwrite;
  /// No control bit announces this field. It is absent when the body ends before it.
  std::optional<UnalignedWindowControl> unalignedWindowControl;
  std::optional<Entry> entry;

  static UnalignedSchedule read(BinaryDecoder& in);
  bool operator==(const UnalignedSchedule&) const = default;
};
BOOST_DESCRIBE_STRUCT(UnalignedSchedule, (),
                      (scheduleID, sequenceID, unalignedWindowStartTime, unalignedWindowDuration, unalignedWindowPeriod,
                       countDown, unalignedWindowOverwrite, unalignedWindowControl, entry))

}  // namespace peerlink::NANAttribute
