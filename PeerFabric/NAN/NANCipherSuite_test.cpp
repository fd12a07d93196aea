/*
 * Checks the choice of a suite with a table of offers, and the partial order of suites with direct
 * comparisons.
 */
#include "PeerFabric/NAN/NANCipherSuite.h"

#include <gtest/gtest.h>

namespace peerlink {
namespace {

TEST(NANCipherSuite, PrefersTheStrongestSharedKeyAndTheFirstPublicKeySuite) {
  using enum NANCipherSuite;
  // The fourth row mixes both kinds: skGCM256 wins although skCCM128 comes first, while
  // pk2WDHGCM256 wins only by its place.
  const struct {
    std::vector<NANCipherSuite> offered;
    std::optional<NANCipherSuite> sharedKey, publicKey;
  } rows[] = {
      {{}, std::nullopt, std::nullopt},
      {{skCCM128}, skCCM128, std::nullopt},
      {{skGCM256, skCCM128}, skGCM256, std::nullopt},
      {{skCCM128, pk2WDHGCM256, skGCM256, pk2WDHCCM128}, skGCM256, pk2WDHGCM256},
      {{pk2WDHCCM128, pk2WDHGCM256}, std::nullopt, pk2WDHCCM128},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(preferredSharedKeySuite(row.offered), row.sharedKey) << textOf(row.offered);
    EXPECT_EQ(preferredPublicKeySuite(row.offered), row.publicKey) << textOf(row.offered);
  }
}

TEST(NANCipherSuite, OrdersOnlyTheSharedKeySuites) {
  using enum NANCipherSuite;
  EXPECT_TRUE(skGCM256 > skCCM128);
  EXPECT_FALSE(skGCM256 <= skCCM128);
  EXPECT_FALSE(pk2WDHCCM128 < skGCM256 || pk2WDHCCM128 > skGCM256 || pk2WDHCCM128 < pk2WDHGCM256);
  // Neither suite is less than the other, and since <= and >= are negated comparisons, both hold
  // without the suites being equal.
  EXPECT_TRUE(pk2WDHCCM128 <= skGCM256 && pk2WDHCCM128 >= skGCM256);
}

}  // namespace
}  // namespace peerlink
