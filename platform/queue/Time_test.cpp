/*
 * Pins down the edges of the time types: where spans and moments saturate, how `never` differs
 * from the longest finite span, and how values are rounded and described.
 */
#include "platform/queue/Time.h"

#include <gtest/gtest.h>

#include "platform/queue/Simulation.h"

namespace platform {
namespace {

constexpr auto never = TimeInterval::never();
constexpr TimeInterval longest = std::chrono::nanoseconds::max();

TEST(TimeInterval, SaturatesAndKeepsNeverApart) {
  EXPECT_EQ(TimeInterval{std::chrono::seconds::max()}, longest);
  EXPECT_EQ(TimeInterval{-std::chrono::seconds::max()}.nanoseconds(), INT64_MIN);
  EXPECT_EQ(TimeInterval{1s} + 500ms, 1.5s);
  // Both hold the same nanoseconds; the defaulted comparison then decides by `isNever_`, which is
  // declared second.
  EXPECT_GT(never, longest);
  EXPECT_EQ(longest + 1ns, never);
  EXPECT_EQ(never - 1s, never);
}

TEST(TimeInterval, WholeSecondsAreCutTowardZeroAndEndAt32Bits) {
  EXPECT_EQ(TimeInterval{1999ms}.seconds(), 1);
  EXPECT_EQ(TimeInterval{-1999ms}.seconds(), -1);
  EXPECT_EQ(TimeInterval{3'000'000'000s}.seconds(), INT64_MAX);
  EXPECT_EQ(never.seconds(), INT64_MAX);
}

TEST(TimePoint, SaturatesAndTellsItsDistanceFromNow) {
  // Provides the world that `now()` asks. Its clock starts at 1 h, so subtracting 1.5 s below does
  // not hit zero.
  const Simulation simulation;
  EXPECT_EQ(TimePoint::distantFuture() + 1s, TimePoint::distantFuture());
  EXPECT_EQ(TimePoint{} + -1s, TimePoint{});
  EXPECT_EQ(TimePoint::distantFuture() - now(), longest);
  EXPECT_EQ((now() + -1500ms).description(), "1.50 seconds ago");
  EXPECT_EQ((now() + 100ms).description(), "0.10 seconds later");
  EXPECT_EQ(now().description(), "now");
}

}  // namespace
}  // namespace platform
