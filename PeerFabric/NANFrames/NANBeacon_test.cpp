#include "PeerFabric/NANFrames/NANBeacon.h"

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

NANBeacon beaconWith(const ByteString& elements) {
  const auto head = "8000 0000 ffffffffffff 021122334455 506f9a01abcd 1000  0102030405060708 6400 2004"_hex;
  return decodeValue<NANBeacon>(encode(head, elements));
}

TEST(NANBeacon, ReadsItsElementAndNothingBehindIt) {
  const auto beacon = beaconWith("dd 0d 506f9a 13  80 0100 ee  00 0200 8012    00 04 686f6d65"_hex);
  EXPECT_EQ(textOf(beacon.frameHeader.transmitterAddress), "02:11:22:33:44:55");
  EXPECT_EQ(beacon.beaconHeader, (NANBeacon::Header{0x0807060504030201, 100, 0x0420}));
  EXPECT_THAT(beacon.informationElement.attributes, testing::ElementsAre(NANAttribute::MasterIndication{128, 18}));

  EXPECT_THAT(beaconWith("dd 04 506f9a 13  00 0200 8012"_hex).informationElement.attributes, testing::IsEmpty());
}

TEST(NANBeacon, RefusesOtherElementsAndUntrueLengths) {
  using enum ParsingError;
  const std::pair<ByteString, ParsingError> examples[] = {
      {"00 00  dd 04 506f9a 13"_hex, incorrectType}, {"dd 04 506f9a 12"_hex, incorrectType},
      {"dd 04 123456 13"_hex, incorrectType},        {"dd 03 123456 13"_hex, lengthOutOfBounds},
      {"dd 05 506f9a 13"_hex, lengthOutOfBounds},    {"dd 08 506f9a 13  00 0200 8012"_hex, lengthOutOfBounds},
  };
  for (const auto& example : examples) {
    EXPECT_THAT([&] { beaconWith(example.first); }, failsWith(example.second)) << hexString(example.first);
  }
}

}  // namespace
}  // namespace peerlink
