#pragma once

#include "PeerFabric/NANAvailability/NANBitmap.h"

namespace peerlink {

/// The form in which the daemon plans radio time: 1024 time units as a set of 64 slots. Positions are time units from
/// the start, below `length`.
class TimeBitmap {
 public:
  /// A group of eight slots (128 time units), with bit 0 the earliest. Any byte is valid, such as `Slot{0x3F}`.
  enum class Slot : std::uint8_t { none = 0x00, firstHalf = 0x0F, secondHalf = 0xF0, all = 0xFF };

  static constexpr auto bitDuration = NANIntervalDuration::sixteen;
  static constexpr NANTimeUnit length{1024};

  static const TimeBitmap empty;
  static const TimeBitmap full;
  static const TimeBitmap defaultAvailability;

  constexpr TimeBitmap() = default;
  /// Sets the same slots in every group, so that `remove(Slot::firstHalf)` acts on all eight groups.
  constexpr TimeBitmap(Slot s) : TimeBitmap{s, s, s, s} {}
  /// Takes the first four groups and repeats them.
  constexpr TimeBitmap(Slot a, Slot b, Slot c, Slot d) : TimeBitmap{std::array{a, b, c, d, a, b, c, d}} {}
  constexpr explicit TimeBitmap(std::array<Slot, 8> groups) : slots_{std::bit_cast<std::uint64_t>(groups)} {}

  /// Throws `incorrectType` for an unknown bit duration, and `lengthOutOfBounds` unless the bitmap, behind its start
  /// offset, fills exactly 1024 time units or exactly one period of 128, 256 or 512.
  static TimeBitmap fromNANBitmap(const NANBitmap::Time& time);
  /// Repeats the groups of one period. Throws as `fromNANBitmap` does.
  static TimeBitmap periodic(NANTimeUnit::SchedulePeriod period, std::span<const Slot> groups);

  NANBitmap::Time nanBitmap() const;
  /// Encodes as many groups as fit between the two positions, starting with the group that holds `from`.
  ByteString encoded(NANTimeUnit from = {}, NANTimeUnit to = length) const;

  constexpr bool isEmpty() const { return slots_ == 0; }
  bool isSet(NANTimeUnit position) const;
  void set(NANTimeUnit position, bool isOn);
  Slot group(NANTimeUnit position) const;
  void setGroup(NANTimeUnit position, Slot slots);

  constexpr TimeBitmap inserting(TimeBitmap other) const { return TimeBitmap{slots_ | other.slots_}; }
  constexpr TimeBitmap removing(TimeBitmap other) const { return TimeBitmap{slots_ & ~other.slots_}; }
  constexpr TimeBitmap intersection(TimeBitmap other) const { return TimeBitmap{slots_ & other.slots_}; }
  constexpr TimeBitmap symmetricDifference(TimeBitmap other) const { return TimeBitmap{slots_ ^ other.slots_}; }
  constexpr void insert(TimeBitmap other) { *this = inserting(other); }
  constexpr void remove(TimeBitmap other) { *this = removing(other); }

  std::string description() const;
  bool operator==(const TimeBitmap&) const = default;

 private:
  constexpr explicit TimeBitmap(std::uint64_t slots) : slots_{slots} {}

  std::uint64_t slots_ = 0;  // Bit n is slot n.
};

inline constexpr TimeBitmap TimeBitmap::empty{};
inline constexpr TimeBitmap TimeBitmap::full{Slot::all};
inline constexpr TimeBitmap TimeBitmap::defaultAvailability = full;

}  // namespace peerlink
