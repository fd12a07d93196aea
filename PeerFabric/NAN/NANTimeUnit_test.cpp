#include "PeerFabric/NAN/NANTimeUnit.h"

#include <gtest/gtest.h>

#include "PeerFabric/NAN/NANAwakeDWInterval.h"
#include "PeerFabric/NAN/NANIntervalDuration.h"
#include "PeerFabric/NAN/NANTimeSynchronizationFunction.h"

namespace peerlink {
namespace {

using Period = NANTimeUnit::SchedulePeriod;
using TSF = NANTimeSynchronizationFunction;

TEST(NANTimeUnit, Is1024Microseconds) {
  EXPECT_EQ(NANTimeUnit{60}.timeInterval(), 61'440us);
  EXPECT_EQ(textOf(NANTimeUnit::discoveryWindowInterval), "512 TUs (0.52 seconds)");
  EXPECT_EQ((NANTimeUnit{1000} + 100) % 512, 76);
}

TEST(NANTimeUnitDeathTest, NeverWrapsAround) {
  EXPECT_DEATH(NANTimeUnit{1} - 2, "out of range");
  EXPECT_DEATH(NANTimeUnit{1ULL << 54}.microseconds(), "out of range");
}

TEST(NANTimeUnit, OnlyAnExactLengthIsASchedulePeriod) {
  EXPECT_EQ(schedulePeriodOf(128), Period::period128);
  EXPECT_EQ(schedulePeriodOf(8192), Period::period8192);
  for (const NANTimeUnit length : {0, 64, 500, 16384}) EXPECT_EQ(schedulePeriodOf(length), Period::none);
  EXPECT_EQ(timeUnits(Period::none), NANTimeUnit::zero);
}

TEST(NANIntervalDuration, DividesADiscoveryWindowInterval) {
  EXPECT_EQ(intervalsPer512TU(NANIntervalDuration::sixteen), 32U);
  EXPECT_EQ(intervalsPer512TU(NANIntervalDuration::oneTwentyEight), 4U);
  for (const auto& [duration, text] : allCases<NANIntervalDuration>()) EXPECT_EQ(text, textOf(timeUnits(duration)));
}

TEST(NANAwakeDWInterval, IsKnownByItsNumber) {
  EXPECT_EQ(awakeDWIntervalFromNumberString("16"), NANAwakeDWInterval::sixteen);
  for (const auto* text : {"2", "016", "one", ""}) EXPECT_FALSE(awakeDWIntervalFromNumberString(text)) << text;
}

TEST(NANTimeSynchronizationFunction, FindsItsWindowAndPeriod) {
  const struct {
    std::uint64_t value, windowStart, periodStart, windowIndex;
  } rows[] = {
      {0x7FFFF, 0, 0, 0},
      {0x80000, 0x80000, 0, 1},
      {0x7FFFFF, 0x780000, 0, 15},
      {0x1'0098'0011, 0x1'0098'0000, 0x1'0080'0000, 3},
  };
  for (const auto& row : rows) {
    const TSF time{row.value};
    EXPECT_EQ(time.truncatedToDiscoveryWindow().value, row.windowStart);
    EXPECT_EQ(time.schedulePeriodStart().value, row.periodStart);
    EXPECT_EQ(time.discoveryWindowIndex(), row.windowIndex);
  }
  EXPECT_EQ(textOf(TSF{0x1'0000'000A}), "0a");
}

}  // namespace
}  // namespace peerlink
