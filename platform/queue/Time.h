#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <limits>
#include <string>

namespace platform {

using namespace std::chrono_literals;

/// A span of time in nanoseconds, or `never`, which is longer than all others. Any `std::chrono` duration converts to
/// it; what does not fit saturates, and a sum that does not fit is `never`.
class TimeInterval {
 public:
  constexpr TimeInterval() = default;

  template <class Count, class Period>
  constexpr TimeInterval(std::chrono::duration<Count, Period> duration) {
    const auto exact = std::chrono::duration<long double, std::nano>{duration}.count();
    nanoseconds_ = exact >= largest ? largest : exact > smallest ? static_cast<std::int64_t>(exact) : smallest;
  }

  static constexpr TimeInterval never() {
    TimeInterval interval{std::chrono::nanoseconds::max()};
    interval.isNever_ = true;
    return interval;
  }

  constexpr bool isNever() const { return isNever_; }
  constexpr std::int64_t nanoseconds() const { return nanoseconds_; }
  constexpr std::int64_t microseconds() const { return nanoseconds_ / 1'000; }
  constexpr std::int64_t milliseconds() const { return nanoseconds_ / 1'000'000; }
  constexpr double fractionalSeconds() const { return static_cast<double>(nanoseconds_) / 1e9; }

  /// Returns whole seconds, rounded toward zero. A number beyond 32 bits becomes the extreme 64-bit value, which is how
  /// analytics report it.
  std::int64_t seconds() const;

  std::string description() const;  ///< "5.00 seconds"

  constexpr auto operator<=>(const TimeInterval&) const = default;
  friend TimeInterval operator+(TimeInterval, TimeInterval);
  friend TimeInterval operator-(TimeInterval, TimeInterval);
  TimeInterval& operator+=(TimeInterval other) { return *this = *this + other; }
  TimeInterval& operator-=(TimeInterval other) { return *this = *this - other; }
  friend std::size_t hash_value(TimeInterval interval) { return interval.nanoseconds_; }

 private:
  static constexpr auto largest = std::numeric_limits<std::int64_t>::max();
  static constexpr auto smallest = std::numeric_limits<std::int64_t>::min();

  std::int64_t nanoseconds_ = 0;
  bool isNever_ = false;
};

/// A moment on the monotonic clock, which all processes of a world share. Its arithmetic saturates.
struct TimePoint {
  std::uint64_t nanoseconds = 0;  ///< The count begins at boot.

  static constexpr TimePoint distantFuture() { return {std::numeric_limits<std::uint64_t>::max()}; }

  std::string description() const;  ///< "1.50 seconds ago", "now", "2.00 seconds later"

  constexpr auto operator<=>(const TimePoint&) const = default;
  friend TimePoint operator+(TimePoint, TimeInterval);
  friend TimeInterval operator-(TimePoint later, TimePoint earlier);
  TimePoint& operator+=(TimeInterval interval) { return *this = *this + interval; }
  friend std::size_t hash_value(TimePoint point) { return point.nanoseconds; }
};

TimePoint now();

/// Returns the calendar time. It may jump, so measure intervals with `now()`.
std::chrono::system_clock::time_point wallClock();

/// Returns the calendar time in seconds since 2001-01-01 UTC.
double referenceTime();

}  // namespace platform
