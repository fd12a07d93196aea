#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/ScanRecords.h"
#include "platform/value/Value.h"

namespace wlanctl {

using ScanRecord = drvbus::morvane80211_scan_result;

/// The capabilities and feature flags that decide how scan records are read.
struct ScanFeatures {
  bool has6GHz = false;
  bool reads6GHzElements = false;
  bool supportsWEP104GroupCipher = false;

  /// This reads a file, so call it once for a whole scan.
  static ScanFeatures fromCapabilities(ByteView capabilities);
};

/// Tells the results of a scan apart. A closed (hidden) network has neither an SSID nor a short SSID.
struct NetworkIdentity {
  drvbus::ether_addr bssid{};
  ByteString ssid;
  std::optional<std::int32_t> shortSSID;
  bool isFromFILSDiscovery = false;

  /// Returns none if the record claims a short SSID of the wrong length.
  static std::optional<NetworkIdentity> fromRecord(const ScanRecord& record, const ScanFeatures& features);

  bool isClosed() const { return ssid.empty() && !shortSSID; }
  bool operator==(const NetworkIdentity&) const = default;
};

enum class APMode : std::int16_t { unknown, ibss, infrastructure };
APMode apModeOf(const ScanRecord& record);

/// Sets the keys that describe a network to clients. A malformed element loses only its own keys.
void describeNetwork(const ScanRecord& record, const NetworkIdentity& identity, const ScanFeatures& features,
                     platform::Dictionary& into);

}  // namespace wlanctl
