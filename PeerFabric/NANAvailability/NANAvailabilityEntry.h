#pragma once

#include "PeerFabric/NANAvailability/NANBitmap.h"

namespace peerlink {

/// Where and when a device is available, and whether that is committed, conditional or potential. Peers send such
/// entries, and the radio resource manager builds them for the driver. Code that builds one must set the control bits
/// to match its contents.
struct NANAvailabilityEntry {
  enum class UsagePreference : std::uint8_t { none, low, medium, high };
  BOOST_DESCRIBE_NESTED_ENUM(UsagePreference, none, low, medium, high)

  enum class ControlFlag : std::uint16_t {
    committed = 0x0001,
    potential = 0x0002,
    conditional = 0x0004,
    timeBitmapPresent = 0x1000,
  };

  struct Control : BitSet<ControlFlag> {
    using enum ControlFlag;

    static constexpr Control withUsagePreference(BitSet flags, UsagePreference preference) {
      return {flags | BitSet{setBits<3, 2, Raw>(preference)}};
    }

    UsagePreference usagePreference() const { return UsagePreference(bits<3, 2>(rawValue)); }
    /// The share of the time that is in use already, in fifths up to 0.6.
    double utilization() const { return bits<5, 2>(rawValue) / 5.0; }
    std::uint8_t receiveSpatialStreams() const { return bits<8, 4>(rawValue); }
  };

  struct BandChannelEntries {
    using Bands = std::vector<NANBitmap::Band>;
    using Channels = std::vector<NANBitmap::Channel>;
    using ChannelsWithAuxillary = std::vector<NANBitmap::ChannelWithAuxillary>;

    enum class ControlFlag : std::uint8_t { nonContiguousBandwidth = 0x02 };

    struct Control : BitSet<ControlFlag> {
      using enum ControlFlag;
      enum class EntriesType : std::uint8_t { bands, channels };

      /// None for more than 15 entries.
      static std::optional<Control> make(EntriesType type, bool isNonContiguous, std::size_t numberOfEntries);

      EntriesType entriesType() const { return EntriesType(bits<0, 1>(rawValue)); }
      std::size_t numberOfEntries() const { return bits<4, 4>(rawValue); }
    };

    Control control;
    std::variant<Bands, Channels, ChannelsWithAuxillary> entries;

    /// Each gives none for more than 15 entries.
    static std::optional<BandChannelEntries> withBands(Bands bands);
    static std::optional<BandChannelEntries> withChannels(Channels channels);
    static std::optional<BandChannelEntries> withChannelsWithAuxillary(ChannelsWithAuxillary channels);

    static BandChannelEntries read(BinaryDecoder& in);
    bool operator==(const BandChannelEntries&) const = default;
  };

  Control control;
  std::optional<NANBitmap::Time> timeBitmap;
  BandChannelEntries bandChannelEntries;

  /// Throws `incorrectType` for an entry of no availability type, or one both committed and conditional.
  static NANAvailabilityEntry read(BinaryDecoder& in);
  bool operator==(const NANAvailabilityEntry&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANAvailabilityEntry::BandChannelEntries, (), (control, entries))
BOOST_DESCRIBE_STRUCT(NANAvailabilityEntry, (), (control, timeBitmap, bandChannelEntries))

}  // namespace peerlink
