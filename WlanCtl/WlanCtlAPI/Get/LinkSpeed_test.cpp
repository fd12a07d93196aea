#include <gtest/gtest.h>

#include "testing/BoundLibrary.h"

namespace wlanctl {
namespace {

using namespace platform;

TEST(MaxLinkSpeed, IsTheHighestRateOfTheStandard) {
  constexpr std::uint16_t mhz20 = 0x2, mhz40 = 0x4, mhz80 = 0x400, mhz160 = 0x800, noVHT = 0xFFFF;
  const struct {
    std::uint16_t width, vhtMap;
    std::vector<std::size_t> htSet;
    std::uint32_t longGuard, shortGuard;
  } cases[] = {
      {mhz80, 0xFFFA, {7}, 780, 867},    {mhz80, 0xFFFE, {7}, 390, 433},    {mhz40, 0xFFCA, {7}, 405, 450},
      {mhz20, 0xFFFE, {7}, 78, 87},      {mhz20, 0xFFFA, {7}, 156, 173},    {mhz20, 0xFFEA, {7}, 260, 289},
      {mhz160, 0xFFFA, {7}, 1560, 1733}, {mhz160, 0xFFFE, {7}, 780, 867},   {mhz160, 0xFFEA, {7}, 2106, 2340},
      {mhz20, noVHT, {0}, 7, 7},         {mhz40, noVHT, {7, 15}, 270, 300}, {mhz40, noVHT, {32}, 6, 7},
      {mhz20, noVHT, {33}, 39, 43},      {mhz20, noVHT, {52}, 156, 173},    {mhz40, noVHT, {76}, 446, 495},
      {mhz20, noVHT, {7, 8}, 65, 72},    {mhz20, noVHT, {32}, 54, 54},
  };
  for (const auto& [width, vhtMap, htSet, longGuard, shortGuard] : cases) {
    BoundLibrary library;
    ByteString bitmap(12);
    for (const auto mcs : htSet) setBitInBytes(bitmap, mcs);
    library.answer(MORVANE80211_IOC_CHANNEL, {{12, copyOf(bytesOf(width))}});
    library.answer(MORVANE80211_IOC_VHT_MCS_INDEX_SET, {{4, copyOf(bytesOf(vhtMap))}});
    library.answer(MORVANE80211_IOC_MCS_INDEX_SET, {{4, bitmap}});
    library.answer(MORVANE80211_IOC_RATE_SET, {{4, {3}}, {12, {6}}, {24, {54}}, {36, {24}}});
    std::uint32_t speed = 0;
    EXPECT_EQ(Morvane80211MaxLinkSpeed(library.handle, &speed), 0);
    EXPECT_EQ(speed, longGuard);

    const BoundLibrary::Patch capability = width >= mhz80   ? BoundLibrary::Patch{5, {0x8}}
                                           : width == mhz40 ? BoundLibrary::Patch{2, {0x4}}
                                                            : BoundLibrary::Patch{2, {0x8}};
    library.answer(MORVANE80211_IOC_CARD_CAPABILITIES, {capability});
    Morvane80211BindToInterface(library.handle, "en0");
    EXPECT_EQ(Morvane80211MaxLinkSpeed(library.handle, &speed), 0);
    EXPECT_EQ(speed, shortGuard);
  }
}

TEST(MaxLinkSpeed, IsZeroWithoutALinkAndRefusesAnAbsurdRate) {
  BoundLibrary library;
  std::uint32_t speed = 1;
  EXPECT_EQ(Morvane80211MaxLinkSpeed(library.handle, &speed), 0);
  EXPECT_EQ(speed, 0U);

  library.answer(MORVANE80211_IOC_CHANNEL, {});
  library.answer(MORVANE80211_IOC_RATE_SET, {{4, {1}}, {12, {0, 0x80}}});
  EXPECT_EQ(Morvane80211MaxLinkSpeed(library.handle, &speed), kM11UnknownErr);
  EXPECT_EQ(speed, 0U);
}

TEST(LeakyAPStatus, NeedsAWholeRecord) {
  for (const std::size_t length : {71, 72}) {
    Value record = ByteString(length, 3);
    MorvaneValueRef status = nullptr;
    EXPECT_EQ(Morvane80211CopyLeakyAPStatus(borrowedRef(record), &status), length == 72 ? 0 : kM11ParamErr);
    EXPECT_EQ(adoptRef(status), length == 72 ? 3 : 0);
  }
}

}  // namespace
}  // namespace wlanctl
