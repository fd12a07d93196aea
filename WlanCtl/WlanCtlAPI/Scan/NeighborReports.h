#pragma once

#include <map>

#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

namespace wlanctl {

/// Which access points of a scan announce which others as standing in the same device. A client that wants a 6 GHz
/// network again scans the announcers' channels instead of the whole band.
class NeighborReports {
 public:
  /// Takes note of the reduced neighbour report of a result, if it has one.
  void add(const NetworkIdentity& identity, const Dictionary& network);

  /// Brings "ORIG_RNR_CHANNEL_LIST" of a result up to date. Closed announcers count only while there is no other;
  /// true when there is.
  bool addOriginatingChannels(const NetworkIdentity& identity, Dictionary& network) const;

 private:
  using Neighbor = std::pair<std::string, std::int32_t>;  ///< BSSID and short SSID.

  std::map<Neighbor, Array> announcers_;  ///< As entries of that list.
};

/// Whether `target` names the network, by itself or in a list.
bool isAskedFor(const NetworkIdentity& identity, const ScanTarget& target);

}  // namespace wlanctl
