/*
 * Converts the length of an availability bit into time units and into the number of such bits per
 * discovery window interval.
 */
#pragma once

#include "PeerFabric/NAN/NANTimeUnit.h"

namespace peerlink {

/// The time that one bit of an availability bitmap stands for, in time units.
enum class NANIntervalDuration : std::uint8_t { sixteen, thirtyTwo, sixtyFour, oneTwentyEight };

// The seconds are rounded: 64 TUs of 1024 microseconds are 0.0655 seconds, shown as 0.07.
inline constexpr Case<NANIntervalDuration> nanIntervalDurationCases[] = {
    {NANIntervalDuration::sixteen, "16 TUs (0.02 seconds)"},
    {NANIntervalDuration::thirtyTwo, "32 TUs (0.03 seconds)"},
    {NANIntervalDuration::sixtyFour, "64 TUs (0.07 seconds)"},
    {NANIntervalDuration::oneTwentyEight, "128 TUs (0.13 seconds)"},
};
constexpr auto& cases(NANIntervalDuration) { return nanIntervalDurationCases; }

// Depends on the order of the enumerators: sixtyFour has the raw value 2, and 16 << 2 is 64.
constexpr NANTimeUnit timeUnits(NANIntervalDuration duration) { return 16U << rawValue(duration); }

// For sixtyFour, 512 / 64 gives 8 intervals.
constexpr std::size_t intervalsPer512TU(NANIntervalDuration duration) {
  return (NANTimeUnit::discoveryWindowInterval / timeUnits(duration)).rawValue;
}

}  // namespace peerlink
