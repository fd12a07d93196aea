#include "PeerFabric/Keys/NANPMK.h"

#include <gtest/gtest.h>

#include "PeerFabric/Keys/NANPassphrase.h"
#include "PeerFabric/Keys/OWEKeys.h"

namespace peerlink {
namespace {

static_assert(!platform::HasTextForm<NANPMK> && !platform::HasTextForm<NANPassphrase> &&
              !platform::HasTextForm<OWEKeys>);

TEST(NANPMK, TakesOnlyItsOwnLength) {
  for (const std::size_t length : {0, 15, 16, 17, 31, 32, 33}) {
    EXPECT_EQ(NANPMK::fromData(ByteString(length)).has_value(), length == 32) << length;
    EXPECT_EQ(NANPMK::ID::fromData(ByteString(length)).has_value(), length == 16) << length;
  }
  EXPECT_EQ(NANPMK::fromData(ByteString(32, 0)), NANPMK::zero());
  EXPECT_NE(NANPMK::fromData(ByteString(32, 1)), NANPMK::zero());
}

TEST(NANPMK, HasThePMKIDThatPeersDerive) {
  const auto idFor = [](NANCipherSuite suite) {
    return hexString(NANPMK::ID::derive(suite, {{2, 0, 0, 0, 0, 1}}, {{2, 0, 0, 0, 0, 2}},
                                        *NANServiceName::validate("Chat"), *NANPMK::fromData(ByteString(32, 7)))
                         .data);
  };
  EXPECT_EQ(idFor(NANCipherSuite::pk2WDHCCM128), "7DE37881FBCB18975E52964A79F90C78");
  EXPECT_EQ(idFor(NANCipherSuite::pk2WDHGCM256), "C216E09056D1423620CBB365B0751E00");
}

TEST(NANPassphrase, KeepsItsBytesAndComparesAsText) {
  EXPECT_FALSE(NANPassphrase::make(""));
  const auto decomposed = NANPassphrase::make("cafe\u0301").value();
  EXPECT_EQ(asText(decomposed.bytes()), "cafe\u0301");
  EXPECT_EQ(decomposed, NANPassphrase::make("caf\u00E9"));
  EXPECT_NE(decomposed, NANPassphrase::make("Caf\u00E9"));
}

TEST(NANPassphrase, GivesTheKeysThatPeersDerive) {
  const auto keyFor = [](NANCipherSuite suite) {
    const auto key = NANPassphrase::make("sesame")->pmk(suite, *NANServiceName::validate("Chat"), {{2, 0, 0, 0, 0, 1}});
    return hexString(key.data.bytes());
  };
  EXPECT_EQ(keyFor(NANCipherSuite::skCCM128), "7FC413DD4CAA655BE3BA3F5706193EA78B3BE2B3D6B9DCE89923F3DDA90B29D6");
  EXPECT_EQ(keyFor(NANCipherSuite::skGCM256), "39D7E051D9A39A3948339494BCB03E0C8231F95A205E705D463EB3B4D5FECF30");
}

}  // namespace
}  // namespace peerlink
