#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// A duration or an offset in time units (TU) of 1024 microseconds, the measure of all NAN timing. It is never
/// negative: arithmetic whose result does not fit is the caller's error and ends the process.
struct NANTimeUnit {
  /// The time after which a schedule repeats.
  enum class SchedulePeriod : std::uint8_t {
    none,
    period128,
    period256,
    period512,
    period1024,
    period2048,
    period4096,
    period8192,
  };
  BOOST_DESCRIBE_NESTED_ENUM(SchedulePeriod, none, period128, period256, period512, period1024, period2048, period4096,
                             period8192)

  static const NANTimeUnit zero;
  static const NANTimeUnit discoveryWindowInterval;
  static const NANTimeUnit discoveryBeaconInterval;
  static const NANTimeUnit shortDiscoveryBeaconInterval;
  static constexpr auto defaultSchedulePeriod = SchedulePeriod::period8192;

  std::uint64_t rawValue = 0;

  constexpr NANTimeUnit() = default;
  constexpr NANTimeUnit(std::uint64_t count) : rawValue{count} {}

  constexpr std::uint64_t microseconds() const { return (*this * 1024).rawValue; }
  constexpr TimeInterval timeInterval() const {
    return std::chrono::duration<std::uint64_t, std::micro>{microseconds()};
  }

  std::string description() const {
    return fmt::format("{} TUs ({:.2f} seconds)", rawValue, timeInterval().fractionalSeconds());
  }

  friend constexpr NANTimeUnit operator+(NANTimeUnit a, NANTimeUnit b) {
    requireInRange(!__builtin_add_overflow(a.rawValue, b.rawValue, &a.rawValue));
    return a;
  }
  friend constexpr NANTimeUnit operator-(NANTimeUnit a, NANTimeUnit b) {
    requireInRange(a.rawValue >= b.rawValue);
    return a.rawValue - b.rawValue;
  }
  friend constexpr NANTimeUnit operator*(NANTimeUnit a, NANTimeUnit b) {
    requireInRange(!__builtin_mul_overflow(a.rawValue, b.rawValue, &a.rawValue));
    return a;
  }
  friend constexpr NANTimeUnit operator/(NANTimeUnit a, NANTimeUnit b) {
    requireInRange(b.rawValue != 0);
    return a.rawValue / b.rawValue;
  }
  friend constexpr NANTimeUnit operator%(NANTimeUnit a, NANTimeUnit b) { return a - a / b * b; }

  constexpr auto operator<=>(const NANTimeUnit&) const = default;
  friend std::size_t hash_value(NANTimeUnit time) { return time.rawValue; }

 private:
  static constexpr void requireInRange(bool isInRange) {
    if (!isInRange) fatal("NAN time unit out of range");
  }
};

inline constexpr NANTimeUnit NANTimeUnit::zero{0};
inline constexpr NANTimeUnit NANTimeUnit::discoveryWindowInterval{512};
inline constexpr NANTimeUnit NANTimeUnit::discoveryBeaconInterval{100};
inline constexpr NANTimeUnit NANTimeUnit::shortDiscoveryBeaconInterval{60};

constexpr NANTimeUnit timeUnits(NANTimeUnit::SchedulePeriod period) {
  return period == NANTimeUnit::SchedulePeriod::none ? 0U : 64U << rawValue(period);
}

/// Gives the period that has exactly this length, or `none`.
constexpr NANTimeUnit::SchedulePeriod schedulePeriodOf(NANTimeUnit length) {
  for (const auto& period : allCases<NANTimeUnit::SchedulePeriod>()) {
    if (timeUnits(period.value) == length) return period.value;
  }
  return NANTimeUnit::SchedulePeriod::none;
}

}  // namespace peerlink
