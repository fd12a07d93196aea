#pragma once

#include <map>

#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

namespace wlanctl {

/// Records which access points of a scan announce others as co-located, that is, in the same device. A client that
/// wants to find a 6 GHz network again scans the announcers' channels instead of the whole band.
class NeighborReports {
 public:
  /// Records the Reduced Neighbor Report (RNR) of a result, if it has one.
  void add(const NetworkIdentity& identity, const Dictionary& network);

  /// Updates "ORIG_RNR_CHANNEL_LIST" of a result. Hidden announcers are listed only if no other announces the network.
  /// Returns true if an announcer is not hidden.
  bool addOriginatingChannels(const NetworkIdentity& identity, Dictionary& network) const;

 private:
  using Neighbor = std::pair<std::string, std::int32_t>;  ///< A neighbour is its BSSID and short SSID.

  std::map<Neighbor, Array> announcers_;  ///< The arrays hold entries for "ORIG_RNR_CHANNEL_LIST".
};

/// Tells whether `target` names the network, alone or in a list.
bool isAskedFor(const NetworkIdentity& identity, const ScanTarget& target);

}  // namespace wlanctl
