#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/ScanRecords.h"
#include "platform/value/Value.h"

namespace wlanctl {

using ScanRecord = drvbus::morvane80211_scan_result;

/// What the radio and the machine add to the meaning of scan records.
struct ScanFeatures {
  bool has6GHz = false;
  bool reads6GHzElements = false;
  bool supportsWEP104GroupCipher = false;

  /// Reads a file, so ask once for a whole scan.
  static ScanFeatures fromCapabilities(ByteView capabilities);
};

/// What tells the results of a scan apart. A closed network has neither kind of SSID.
struct NetworkIdentity {
  drvbus::ether_addr bssid{};
  ByteString ssid;
  std::optional<std::int32_t> shortSSID;
  bool isFromFILSDiscovery = false;

  /// None when the record claims a short SSID of a wrong length.
  static std::optional<NetworkIdentity> fromRecord(const ScanRecord& record, const ScanFeatures& features);

  bool isClosed() const { return ssid.empty() && !shortSSID; }
  auto operator<=>(const NetworkIdentity&) const = default;
};

enum class APMode : std::int16_t { unknown, ibss, infrastructure };
APMode apModeOf(const ScanRecord& record);

/// Sets the keys that clients know a network by. A malformed element costs only its own.
void describeNetwork(const ScanRecord& record, const NetworkIdentity& identity, const ScanFeatures& features,
                     platform::Dictionary& into);

/// The same for a record that stands alone, such as that of the current network. It gives a status.
std::int32_t readSingleScanResult(const ScanRecord& record, ByteView capabilities, platform::Dictionary& into);

}  // namespace wlanctl
