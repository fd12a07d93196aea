#pragma once

#include <span>

#include "frameworks/wavekit/RdNetworkProfile.h"

namespace wavekit {

/// Returns the networks that the joined access point runs on other bands under other names, and that are not known yet:
/// the highest band first, and within a band the strongest. Only the joined access point's own announcement counts,
/// because any stranger could claim to belong to it. The candidates of a secured network offer at least WPA2, because
/// they are tried with its password.
std::vector<RdNetwork> SgbColocatedNetworksMatchingScanResult(const RdNetwork& joined,
                                                              std::span<const RdNetwork> scanResults,
                                                              std::span<const RdNetworkProfile> profiles);

}  // namespace wavekit
