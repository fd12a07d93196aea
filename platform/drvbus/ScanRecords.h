#pragma once

#include "platform/drvbus/InterfaceRecords.h"

namespace platform::drvbus {

enum class ScanType : std::uint32_t {
  active = 1,
  passive = 2,
  cached = 3,  ///< The radio does not scan, and its earlier results can be read at once.
};

inline constexpr std::size_t mostScanChannels = 400;

/// The scan parameters that both scan records share.
struct morvane80211_scan_plan {
  ScanType scan_type;
  std::uint32_t phy_mode;
  std::uint16_t dwell_time;
  std::uint16_t pad;
  std::uint32_t rest_time;
  std::uint32_t num_channels;  ///< 0 for all.
  std::array<morvane80211_channel, mostScanChannels> channels;
};

struct morvane80211_scan_ssid {
  std::uint32_t present;
  std::uint32_t length;
  std::array<std::uint8_t, 32> ssid;
};

/// The record of `Request::scanRequest`. In both scan records, a list's count includes the empty entry that ends it.
struct morvane80211_scan_data {
  struct ListedSSID {
    std::uint32_t present;
    std::uint32_t length;
    std::array<std::uint8_t, 32> ssid;
    std::array<std::uint8_t, 16> pad;
  };

  std::uint32_t version;
  std::uint32_t bss_type;
  ether_addr bssid;
  std::uint16_t pad1;
  std::uint32_t ssid_len;  ///< 4 with a short SSID.
  std::array<std::uint8_t, 32> ssid;
  morvane80211_scan_plan plan;
  std::uint64_t scan_flags;
  std::uint32_t pad2;
  std::uint32_t ssid_count;
  std::array<ListedSSID, 10> ssids;
  std::int32_t short_ssid;
  std::uint32_t pad3;
};
static_assert(sizeof(morvane80211_scan_data) == 5456);

/// The record of `Request::scanRequestMultiple`.
struct morvane80211_scan_multiple_data {
  std::uint32_t version;
  std::uint32_t bss_type;
  std::uint32_t ssid_count;
  std::array<morvane80211_scan_ssid, 10> ssids;
  std::uint32_t bssid_count;
  std::array<ether_addr, 16> bssids;
  morvane80211_scan_plan plan;
  std::uint32_t pad;
  std::uint64_t scan_flags;
};
static_assert(sizeof(morvane80211_scan_multiple_data) == 5344);

/// Each `Request::scanResult` returns the next result, and fails with `errors::inputOutput` after the last.
struct morvane80211_scan_result {
  enum CapabilityInformation : std::uint16_t { ess = 0x1, ibss = 0x2, privacy = 0x10 };
  enum Flag : std::uint8_t {
    fromProbeResponse = 0x1,
    fromFILSDiscoveryFrame = 0x4,  ///< `elements` holds that frame.
    hasShortSSID = 0x8,            ///< `ssid` holds a short SSID.
    oweMultipleSSID = 0x10,
  };
  static constexpr std::size_t elementRoom = 1024;

  std::uint32_t version;
  morvane80211_channel channel;
  std::uint16_t pad1;
  std::int16_t noise;
  std::uint16_t pad2;
  std::int16_t rssi;
  std::int16_t beacon_interval;
  std::uint16_t capabilities;
  ether_addr bssid;
  std::uint8_t num_rates;
  std::uint8_t pad3;
  std::array<std::uint32_t, 15> rates;
  std::uint8_t ssid_len;
  std::array<std::uint8_t, 32> ssid;
  std::array<std::uint8_t, 3> pad4;
  std::uint32_t age;
  std::uint8_t flags;
  std::uint8_t pad5;
  std::uint16_t ie_len;  ///< The caller sets it to the capacity of `elements`.
  std::array<std::uint8_t, elementRoom> elements;
};
static_assert(sizeof(morvane80211_scan_result) == 1164 && offsetof(morvane80211_scan_result, ie_len) == 138);

}  // namespace platform::drvbus
