#include <gtest/gtest.h>

#include "PeerFabric/IEEE80211/IEEE80211FrameHeader.h"
#include "PeerFabric/IEEE80211/IEEE80211InformationElement.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using Element = IEEE80211InformationElement;

TEST(IEEE80211FrameHeader, Takes24Bytes) {
  const auto frame = "8000 3C00 FFFFFFFFFFFF 021122334455 506F9A010000 102A EE"_hex;
  BinaryDecoder in{frame};
  const WiFiAddress sender{{0x02, 0x11, 0x22, 0x33, 0x44, 0x55}};
  EXPECT_EQ(in.read<IEEE80211FrameHeader>(),
            (IEEE80211FrameHeader{0x0080, 60, WiFiAddress::broadcast, sender, WiFiAddress::nanClusterIDBase, 0x2A10}));
  EXPECT_EQ(in.remaining(), 1);
}

TEST(IEEE80211InformationElement, ReadsFourKindsAndLetsAListSkipTheOthers) {
  const auto elements =
      "2D 06 0102 0304 05 06"
      "DD 03 024D56"
      "3D 17 24 0102030405 FF000000000000000000000000000000 EE"
      "BF 0C 01020304 0506 0708 090A 0B0C"
      "C0 05 0102030405"_hex;
  EXPECT_THAT(
      BinaryDecoder{elements}.readKnown<Element>(),
      testing::ElementsAre(Element{Element::HighThroughputCapability{0x0201, 0x0403, 5, {6}}},
                           Element{Element::HighThroughputOperation{36, {1, 2, 3, 4, 5}, {0xFF}}},
                           Element{Element::VeryHighThroughputCapability{0x04030201, 0x0605, 0x0807, 0x0A09, 0x0C0B}},
                           Element{Element::VeryHighThroughputOperation{}}));
}

TEST(IEEE80211InformationElement, RefusesABodyThatIsCutShort) {
  for (const auto& element : {"2D 05 0102030405"_hex, "3D 06 24 0102030405"_hex, "BF 04 01020304"_hex, "C0 01"_hex}) {
    EXPECT_THAT([&] { decodeValue<Element>(element); }, failsWith(ParsingError::lengthOutOfBounds))
        << hexString(element);
  }
}

}  // namespace
}  // namespace peerlink
