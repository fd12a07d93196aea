#include "PeerFabric/Traffic/TrafficClass.h"

#include <gtest/gtest.h>

namespace peerlink {
namespace {

TEST(TrafficClass, IsKnownByItsCode) {
  EXPECT_EQ(parseTrafficClass("VI"), TrafficClass::video);
  EXPECT_EQ(textOf(TrafficClass::video), "Video");
  for (const auto& [category, name] : trafficClassCases) EXPECT_EQ(parseTrafficClass(rawText(category)), category);
  for (const auto* unknown : {"vi", "Video", ""}) EXPECT_EQ(parseTrafficClass(unknown), std::nullopt);
}

}  // namespace
}  // namespace peerlink
