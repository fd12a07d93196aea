/*
 * Picks from a scan the networks that the joined one announces as colocated and that are worth
 * offering beside it, best first. Scan results are filtered by address, band, name, profile and
 * security, and the remaining copies are then sorted.
 */
#include "frameworks/wavekit/ColocatedNetworks.h"

#include <algorithm>

namespace wavekit {

std::vector<RdNetwork> SgbColocatedNetworksMatchingScanResult(const RdNetwork& joined,
                                                              std::span<const RdNetwork> scanResults,
                                                              std::span<const RdNetworkProfile> profiles) {
  std::vector<RdNetwork> candidates;
  std::ranges::copy_if(scanResults, std::back_inserter(candidates), [&](const RdNetwork& network) {
    const bool isAnnounced = network.bssid && std::ranges::count(joined.colocatedBSSIDs, *network.bssid) != 0;
    // A candidate must be on another band, have a different and readable name, and not be known
    // from a profile already. Unless the joined network is open, its security must also reach at
    // least mixed personal WPA.
    return isAnnounced && network.channel.band != joined.channel.band && network.ssid() &&
           network.ssidData != joined.ssidData && !RdFindNetworkProfile(profiles, network.ssidData) &&
           (joined.isOpen() || std::is_gteq(compareSecurity(network.securityType(), Security::wpaPersonalMixed)));
  });
  // Higher bands come first, and within a band the stronger signal, so -50 precedes -70. Equal
  // pairs keep their order from the scan.
  std::ranges::stable_sort(candidates, std::greater{},
                           [](const RdNetwork& network) { return std::pair{network.channel.band, network.rssi}; });
  return candidates;
}

}  // namespace wavekit
