#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The share of the radio's time that the infrastructure connection needs. A greater tier needs more.
enum class InfraQoSType { tier1 = 1, tier2 = 2, tier3 = 3, tier4 = 4 };

inline constexpr Case<InfraQoSType> infraQoSTypeCases[] = {
    {InfraQoSType::tier1, "Tier 1 (25.0%)"},
    {InfraQoSType::tier2, "Tier 2 (50.0%)"},
    {InfraQoSType::tier3, "Tier 3 (75.0%)"},
    {InfraQoSType::tier4, "Tier 4 (87.5%)"},
};
constexpr auto& cases(InfraQoSType) { return infraQoSTypeCases; }

/// The share of the radio's time that the NAN link needs. The raw values are the driver's, and the tiers differ from
/// those of `InfraQoSType`.
enum class NANQoSType { adaptive = 0, tier1 = 1, tier2 = 2, tier3 = 3, tier4 = 4, realtime = 5 };

inline constexpr Case<NANQoSType> nanQoSTypeCases[] = {
    {NANQoSType::adaptive, "Adaptive"},    {NANQoSType::tier1, "Tier 1 (12.5%)"},
    {NANQoSType::tier2, "Tier 2 (25.0%)"}, {NANQoSType::tier3, "Tier 3 (50.0%)"},
    {NANQoSType::tier4, "Tier 4 (75.0%)"}, {NANQoSType::realtime, "Real time (100.0%)"},
};
constexpr auto& cases(NANQoSType) { return nanQoSTypeCases; }

}  // namespace peerlink
