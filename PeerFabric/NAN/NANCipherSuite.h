#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// How a datapath is secured: with a shared key (sk) or with public keys (pk). The numbers are identifiers and say
/// nothing about strength; choose with the functions below.
enum class NANCipherSuite : std::uint8_t { skCCM128 = 1, skGCM256 = 2, pk2WDHCCM128 = 3, pk2WDHGCM256 = 4 };

inline constexpr Case<NANCipherSuite> nanCipherSuiteCases[] = {
    {NANCipherSuite::skCCM128, "SK-CCM-128"},
    {NANCipherSuite::skGCM256, "SK-GCM-256"},
    {NANCipherSuite::pk2WDHCCM128, "PK-2WDH-CCM-128"},
    {NANCipherSuite::pk2WDHGCM256, "PK-2WDH-GCM-256"},
};
constexpr auto& cases(NANCipherSuite) { return nanCipherSuiteCases; }

inline constexpr auto defaultCipherSuite = NANCipherSuite::skCCM128;

/// The strongest shared-key suite among `suites`.
std::optional<NANCipherSuite> preferredSharedKeySuite(std::span<const NANCipherSuite> suites);

/// The first public-key suite among `suites`: neither of the two ranks above the other.
std::optional<NANCipherSuite> preferredPublicKeySuite(std::span<const NANCipherSuite> suites);

}  // namespace peerlink
