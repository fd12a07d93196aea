/*
 * Picks one suite from an offered list. For shared keys the order of preference decides, so
 * {skCCM128, skGCM256} gives skGCM256; for public keys the order of the offer decides.
 */
#include "PeerFabric/NAN/NANCipherSuite.h"

namespace peerlink {

std::optional<NANCipherSuite> preferredSharedKeySuite(std::span<const NANCipherSuite> suites) {
  for (const auto wanted : {NANCipherSuite::skGCM256, NANCipherSuite::skCCM128}) {
    if (std::ranges::find(suites, wanted) != suites.end()) return wanted;
  }
  return std::nullopt;
}

std::optional<NANCipherSuite> preferredPublicKeySuite(std::span<const NANCipherSuite> suites) {
  for (const auto suite : suites) {
    if (suite == NANCipherSuite::pk2WDHCCM128 || suite == NANCipherSuite::pk2WDHGCM256) return suite;
  }
  return std::nullopt;
}

}  // namespace peerlink
