#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/ScanRecords.h"

namespace wlanctl {

/// Says which networks a scan asks for: one (the first three members), those in the lists, or all.
struct ScanTarget {
  std::optional<std::string> ssid;
  std::optional<std::int32_t> shortSSID;
  std::optional<MACAddress> bssid;
  std::optional<std::vector<std::string>> ssids;
  std::optional<std::vector<MACAddress>> bssids;

  bool isOneNetwork() const { return ssid || shortSSID || bssid; }
  bool hasList() const { return ssids || bssids; }
};

/// A client's scan parameters, checked and cut down to what the radio and the machine allow. They fill either of the
/// driver's two scan records and say how its results are to be read.
struct ScanParameters {
  enum Flag : std::uint32_t {
    includesFILSDiscovery = 0x200,
    includesOriginatingChannels = 0x800,
  };
  static constexpr std::uint32_t anyBSSType = 3;
  static constexpr std::uint32_t automaticPHYMode = 1;

  ScanTarget target;
  std::uint32_t bssType = anyBSSType;
  drvbus::morvane80211_scan_plan plan{.scan_type = drvbus::ScanType::active, .phy_mode = automaticPHYMode};
  std::uint32_t flags = 0;
  std::uint32_t passes = 1;
  bool merges = true;
  bool includesClosed = false;

  /// Returns none for a value of the wrong kind or size, and for keys that exclude each other.
  static std::optional<ScanParameters> fromDictionary(const Dictionary& parameters, ByteView capabilities);

  /// Returns none if there is a list of BSSIDs, which this record cannot hold.
  std::optional<drvbus::morvane80211_scan_data> singleRecord() const;
  drvbus::morvane80211_scan_multiple_data multipleRecord() const;
};

}  // namespace wlanctl
