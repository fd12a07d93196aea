/*
 * Checks one filter through a series of edits: what is kept, in which order, and how it describes
 * itself.
 */
#include "PeerFabric/NANService/NANMatchingFilter.h"

#include <gmock/gmock.h>

#include "testing/Hex.h"

namespace peerlink {
namespace {

TEST(NANMatchingFilter, KeepsElementsThatFitAndRemovesTheFirstMatch) {
  NANMatchingFilter filter{NANMatchingFilter::FilterType::publishTransmit};
  // One byte over the limit, exactly at the limit, empty and repeated.
  filter.appendContentsOf(std::vector{"aa"_hex, ByteString(33), ByteString(32), ByteString{}, "aa"_hex});
  filter.remove("aa"_hex);
  // Removing an absent element changes nothing.
  filter.remove("bb"_hex);
  EXPECT_THAT(filter.matchingFilterList(), ::testing::ElementsAre(ByteString(32), ByteString{}, "aa"_hex));
  EXPECT_EQ(textOf(filter), "<Matching Publish TX>");
}

}  // namespace
}  // namespace peerlink
