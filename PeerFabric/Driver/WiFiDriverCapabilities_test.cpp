#include "PeerFabric/Driver/WiFiDriverCapabilities.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

using Set = WiFiDriverCapabilities;
using enum WiFiDriverCapability;

TEST(WiFiDriverCapabilities, ContainsWhatWasInserted) {
  Set set{flag01, flag08};
  set.insert(Set::ofBit(10));
  EXPECT_EQ(set.rawValue, "09 04"_hex);
  EXPECT_TRUE(set.contains(flag08));
  EXPECT_FALSE(set.contains({flag01, flag02}));
  EXPECT_TRUE(set.intersects({flag01, flag02}));
  EXPECT_FALSE(set.intersects(flag02));
  EXPECT_FALSE(Set{}.contains(flag01));
  EXPECT_FALSE(Set{flag01}.contains(Set{"01 00"_hex}));
}

TEST(WiFiDriverCapabilities, CombinesSetsOfDifferentLength) {
  Set shorter{"05"_hex};
  Set longer{"0E 01"_hex};
  EXPECT_EQ((shorter | longer).rawValue, "0F 01"_hex);
  EXPECT_EQ((longer & shorter).rawValue, "04"_hex);
  EXPECT_EQ((longer ^ shorter).rawValue, "0B 01"_hex);
  longer.remove(shorter);
  EXPECT_EQ(longer.rawValue, "0A 01"_hex);
  shorter.remove(Set{"0F 01"_hex});
  EXPECT_EQ(shorter.rawValue, "00"_hex);
}

}  // namespace
}  // namespace peerlink
