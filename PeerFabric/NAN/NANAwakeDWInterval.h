#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// A device wakes for every n-th discovery window (DW), or with `zero` for none. The raw value is that n, which is also
/// what the driver takes.
enum class NANAwakeDWInterval : std::uint8_t { zero = 0, one = 1, four = 4, eight = 8, sixteen = 16 };
BOOST_DESCRIBE_ENUM(NANAwakeDWInterval, zero, one, four, eight, sixteen)

inline constexpr auto defaultAwakeDWInterval = NANAwakeDWInterval::one;

/// Accepts only an interval's exact decimal number: "16", but not "016" or "sixteen".
inline std::optional<NANAwakeDWInterval> awakeDWIntervalFromNumberString(std::string_view text) {
  for (const auto& interval : allCases<NANAwakeDWInterval>()) {
    if (std::to_string(rawValue(interval.value)) == text) return interval.value;
  }
  return std::nullopt;
}

struct NANAwakeDWPeriods {
  NANAwakeDWInterval on2_4GHz = defaultAwakeDWInterval;
  NANAwakeDWInterval on5GHz = defaultAwakeDWInterval;

  bool operator==(const NANAwakeDWPeriods&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANAwakeDWPeriods, (), (on2_4GHz, on5GHz))

}  // namespace peerlink
