#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// How a datapath is secured: with a shared key (sk) or with public keys (pk). The numbers are identifiers and say
/// nothing about strength.
enum class NANCipherSuite : std::uint8_t { skCCM128 = 1, skGCM256 = 2, pk2WDHCCM128 = 3, pk2WDHGCM256 = 4 };

inline constexpr Case<NANCipherSuite> nanCipherSuiteCases[] = {
    {NANCipherSuite::skCCM128, "SK-CCM-128"},
    {NANCipherSuite::skGCM256, "SK-GCM-256"},
    {NANCipherSuite::pk2WDHCCM128, "PK-2WDH-CCM-128"},
    {NANCipherSuite::pk2WDHGCM256, "PK-2WDH-GCM-256"},
};
constexpr auto& cases(NANCipherSuite) { return nanCipherSuiteCases; }

/// Suites are only partly ordered by strength: `skCCM128` is weaker than `skGCM256`, and no other pair is comparable.
/// They are therefore no keys for an ordered map.
constexpr bool operator<(NANCipherSuite a, NANCipherSuite b) {
  return a == NANCipherSuite::skCCM128 && b == NANCipherSuite::skGCM256;
}
constexpr bool operator>(NANCipherSuite a, NANCipherSuite b) { return b < a; }
constexpr bool operator<=(NANCipherSuite a, NANCipherSuite b) { return !(b < a); }
constexpr bool operator>=(NANCipherSuite a, NANCipherSuite b) { return !(a < b); }

inline constexpr auto defaultCipherSuite = NANCipherSuite::skCCM128;

/// The strongest shared-key suite among `suites`.
std::optional<NANCipherSuite> preferredSharedKeySuite(std::span<const NANCipherSuite> suites);

/// The first public-key suite among `suites`: neither of the two ranks above the other.
std::optional<NANCipherSuite> preferredPublicKeySuite(std::span<const NANCipherSuite> suites);

}  // namespace peerlink
