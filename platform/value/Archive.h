#pragma once

#include <limits>

#include "platform/value/Value.h"

namespace platform {

/// The kinds that a reader accepts, at any depth: `KindSet{Kind::array, Kind::text} | KindSet::numbers()`.
class KindSet {
 public:
  using Kind = Value::Kind;

  constexpr KindSet(std::initializer_list<Kind> kinds) {
    for (const auto kind : kinds) bits_ |= bit(kind);
  }

  static constexpr KindSet all() { return range(Kind::null, Kind::error); }
  static constexpr KindSet numbers() { return range(Kind::int8, Kind::float64); }

  constexpr bool contains(Kind kind) const { return kind <= Kind::error && (bits_ & bit(kind)) != 0; }

  constexpr KindSet operator|(KindSet other) const {
    other.bits_ |= bits_;
    return other;
  }

 private:
  static constexpr std::uint32_t bit(Kind kind) { return 1U << static_cast<unsigned>(kind); }

  static constexpr KindSet range(Kind first, Kind last) {
    KindSet set{last};
    set.bits_ |= bit(last) - bit(first);
    return set;
  }

  std::uint32_t bits_ = 0;
};

/// The binary form of a value, which loses nothing: a version byte, then the value as its kind byte and its payload.
/// Numbers are little endian; texts, data and containers begin with a 32-bit count; a key is an `int64` or a text.
ByteString archive(const Value& value);

/// Returns none unless `bytes` are exactly one archive that holds only allowed kinds and is not nested too deeply. A
/// null takes one byte in an archive and a hundred times that in memory, so a stranger's archive needs a limit on its
/// values.
std::optional<Value> unarchive(ByteView bytes, KindSet allowed,
                               std::size_t mostValues = std::numeric_limits<std::size_t>::max());

}  // namespace platform
