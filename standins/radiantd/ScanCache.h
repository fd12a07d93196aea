#pragma once

#include <map>

#include "frameworks/wavekit/DaemonMsgport.h"
#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// The access points that recent scans have heard.
class ScanCache {
 public:
  struct Entry : CachedNetwork {
    Dictionary record;      ///< The radio library's scan result, which a join needs.
    bool isHidden = false;  ///< It answers only a scan that asks for its name.
  };

  /// An access point that `request` should have found, but that is not among `heard`, counts as missed.
  void merge(const ScanRequest& request, std::vector<Entry> heard);
  void markWake();
  void clear() { entries_.clear(); }

  std::vector<CachedNetwork> networks() const;
  /// Returns the access point that `wanted` names or, if that has not been heard of late, the strongest one of the same
  /// network. It has no weaker security. Returns null if there is none.
  const Entry* find(const RdNetwork& wanted) const;
  /// Tells whether another access point of the same network hides its name.
  bool hasOtherHiddenAccessPoint(const RdNetwork& accessPoint) const;
  bool isOnlyOn6GHz(const SSID& ssid) const;
  /// Tells whether the access point also runs the network on a band that takes WPA2.
  bool hasBandWithWPA2(const RdNetwork& accessPoint) const;

 private:
  std::map<MACAddress, Entry> entries_;
};

}  // namespace standins::radiantd
