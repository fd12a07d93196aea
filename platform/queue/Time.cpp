/*
 * Does the arithmetic and printing of time spans and moments, and reads both clocks from the
 * current world. The operators detect overflow with compiler builtins, so a result that does not
 * fit becomes an extreme value or `never` instead of wrapping round.
 */
#include "platform/queue/Time.h"

#include <algorithm>
#include <utility>

#include <fmt/core.h>

#include "platform/queue/World.h"

namespace platform {

std::int64_t TimeInterval::seconds() const {
  const auto whole = nanoseconds_ / 1'000'000'000;
  // `never` holds the largest count of nanoseconds, some 9.2 billion seconds, so it also ends as
  // `largest`.
  if (std::in_range<std::int32_t>(whole)) return whole;
  return whole > 0 ? largest : smallest;
}

std::string TimeInterval::description() const { return fmt::format("{:.2f} seconds", fractionalSeconds()); }

TimeInterval operator+(TimeInterval a, TimeInterval b) {
  const bool isEndless =
      a.isNever_ || b.isNever_ || __builtin_add_overflow(a.nanoseconds_, b.nanoseconds_, &a.nanoseconds_);
  return isEndless ? TimeInterval::never() : a;
}

TimeInterval operator-(TimeInterval a, TimeInterval b) {
  // `never` wins on either side, so `never - never` is `never`, not zero.
  const bool isEndless =
      a.isNever_ || b.isNever_ || __builtin_sub_overflow(a.nanoseconds_, b.nanoseconds_, &a.nanoseconds_);
  return isEndless ? TimeInterval::never() : a;
}

std::string TimePoint::description() const {
  const auto present = now();
  if (*this == present) return "now";
  return *this < present ? (present - *this).description() + " ago" : (*this - present).description() + " later";
}

TimePoint operator+(TimePoint point, TimeInterval interval) {
  if (interval.isNever()) return TimePoint::distantFuture();
  // The builtin takes mixed signs: 5 ns and -3 ns give 2 ns. On overflow it leaves a wrapped value
  // in `point`, which must not be returned.
  if (!__builtin_add_overflow(point.nanoseconds, interval.nanoseconds(), &point.nanoseconds)) return point;
  return interval.nanoseconds() > 0 ? TimePoint::distantFuture() : TimePoint{};
}

TimeInterval operator-(TimePoint later, TimePoint earlier) {
  using std::chrono::nanoseconds;
  std::int64_t distance = 0;
  // Moments are unsigned and can lie further apart than a signed span can express.
  if (!__builtin_sub_overflow(later.nanoseconds, earlier.nanoseconds, &distance)) return nanoseconds{distance};
  return later > earlier ? nanoseconds::max() : nanoseconds::min();
}

TimePoint now() { return World::current().now(); }

std::chrono::system_clock::time_point wallClock() { return World::current().wallClock(); }

double referenceTime() {
  constexpr std::chrono::sys_days reference{std::chrono::year{2001} / 1 / 1};
  return std::chrono::duration<double>{wallClock() - reference}.count();
}

}  // namespace platform
