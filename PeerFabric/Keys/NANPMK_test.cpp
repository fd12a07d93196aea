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

TEST(NANPassphrase, KeepsItsBytesAndComparesAsText) {
  EXPECT_FALSE(NANPassphrase::make(""));
  const auto decomposed = NANPassphrase::make("cafe\u0301").value();
  EXPECT_EQ(asText(decomposed.bytes()), "cafe\u0301");
  EXPECT_EQ(decomposed, NANPassphrase::make("caf\u00E9"));
  EXPECT_NE(decomposed, NANPassphrase::make("Caf\u00E9"));
}

}  // namespace
}  // namespace peerlink
