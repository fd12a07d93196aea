#pragma once

#include <initializer_list>

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Bytes/Bits.h"

namespace peerlink {

/// A word of flags. `Flag` is an enumeration whose cases are masks and whose underlying type is the word; bits without
/// a name are kept as they were read.
///
///     enum class Control : std::uint8_t { hasInfo = 0x01, hasFilter = 0x04 };
///     BitSet control{Control::hasInfo, Control::hasFilter};
template <class Flag>
struct BitSet {
  using Raw = std::underlying_type_t<Flag>;

  Raw rawValue = 0;

  constexpr BitSet() = default;
  constexpr explicit BitSet(Raw raw) : rawValue{raw} {}
  constexpr BitSet(Flag flag) : rawValue{static_cast<Raw>(flag)} {}
  constexpr BitSet(std::initializer_list<Flag> flags) {
    for (const auto flag : flags) insert(flag);
  }

  constexpr bool isEmpty() const { return rawValue == 0; }
  constexpr bool contains(BitSet other) const { return (*this & other) == other; }
  constexpr bool intersects(BitSet other) const { return !(*this & other).isEmpty(); }

  constexpr void insert(BitSet other) { *this = *this | other; }
  constexpr void remove(BitSet other) { *this = *this - other; }
  constexpr void set(BitSet other, bool isOn) { isOn ? insert(other) : remove(other); }

  friend constexpr BitSet operator|(BitSet a, BitSet b) { return BitSet{Raw(a.rawValue | b.rawValue)}; }
  friend constexpr BitSet operator&(BitSet a, BitSet b) { return BitSet{Raw(a.rawValue & b.rawValue)}; }
  friend constexpr BitSet operator^(BitSet a, BitSet b) { return BitSet{Raw(a.rawValue ^ b.rawValue)}; }
  friend constexpr BitSet operator-(BitSet a, BitSet b) { return BitSet{Raw(a.rawValue & ~b.rawValue)}; }
  constexpr bool operator==(const BitSet&) const = default;
  friend std::size_t hash_value(BitSet set) { return set.rawValue; }

  static BitSet read(BinaryDecoder& in) { return BitSet{in.read<Raw>()}; }
  void write(BinaryEncoder& out) const { out.write(rawValue); }

  /// The texts of the flags that are set, in the order of their cases; the number when `Flag` lists none.
  std::string description() const {
    if constexpr (platform::Enumeration<Flag>) {
      std::vector<std::string_view> texts;
      for (const auto& flag : allCases<Flag>()) {
        if (contains(flag.value)) texts.push_back(flag.text);
      }
      return texts.empty() ? "None" : fmt::to_string(fmt::join(texts, ", "));
    } else {
      return fmt::format("{:#x}", rawValue);
    }
  }
};

/// A byte with one code in its low half and another in its high half. It keeps codes that have no case.
template <platform::Enumeration Type, platform::Enumeration Status>
struct SplitBitEnum {
  std::uint8_t rawValue = 0;

  static constexpr SplitBitEnum of(Type type, Status status) {
    return {static_cast<std::uint8_t>(setBits<0, 4, std::uint8_t>(type) | setBits<4, 4, std::uint8_t>(status))};
  }

  constexpr std::optional<Type> type() const { return fromRaw<Type>(bits<0, 4>(rawValue)); }
  constexpr std::optional<Status> status() const { return fromRaw<Status>(bits<4, 4>(rawValue)); }

  bool operator==(const SplitBitEnum&) const = default;
  BOOST_DESCRIBE_CLASS(SplitBitEnum, (), (rawValue), (), ())
};

}  // namespace peerlink
