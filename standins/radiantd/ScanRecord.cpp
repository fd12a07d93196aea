/*
 * Translates between the radio library's dictionaries and the daemon's own types, and keeps no
 * state. One direction turns a scan result into an RdNetwork, with helpers that work out its
 * securities, its channel and its colocated BSSIDs. The other describes a channel for a scan
 * request. A missing SSID or number becomes an empty SSID or 0 rather than an error, so the caller
 * must check the SSID before it uses the network.
 */
#include "standins/radiantd/ScanRecord.h"

#include "WlanCtl/Morvane80211Elements.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/value/ValueRef.h"

namespace standins::radiantd {
namespace {

using drvbus::ChannelBand, drvbus::ChannelFlag;

constexpr int ibssMode = 1;
constexpr int pushButtonPasswordID = 4;
constexpr std::size_t mostColocatedBSSIDs = 8;

/// The key-management suites (AKM) of IEEE 802.11, and the security that each stands for in its element.
constexpr struct {
  const char* element;
  const char* list;
  int suite;
  Security security;
} keyManagements[] = {
    {"WPA_IE", "IE_KEY_WPA_AUTHSELS", 1, Security::wpaEnterprise},
    {"WPA_IE", "IE_KEY_WPA_AUTHSELS", 2, Security::wpaPersonal},
    {"RSN_IE", "IE_KEY_RSN_AUTHSELS", 1, Security::wpa2Enterprise},
    {"RSN_IE", "IE_KEY_RSN_AUTHSELS", 2, Security::wpa2Personal},
    {"RSN_IE", "IE_KEY_RSN_AUTHSELS", 5, Security::wpa3Enterprise},
    {"RSN_IE", "IE_KEY_RSN_AUTHSELS", 8, Security::wpa3Personal},
    {"RSN_IE", "IE_KEY_RSN_AUTHSELS", 18, Security::owe},
};

// The WEP key counts only if the record has neither element. Otherwise each row of the table whose
// suite is in its element's list adds one security, so an element with none of these suites gives
// an empty vector and not Security::none.
std::vector<Security> securitiesOf(const Value& record) {
  if (record["WPA_IE"].isNull() && record["RSN_IE"].isNull()) {
    return {record["WEP"] == true ? Security::wep : Security::none};
  }
  std::vector<Security> securities;
  for (const auto& [element, list, suite, security] : keyManagements) {
    if (std::ranges::count(entriesOf(record[element][list]), Value{suite}) > 0) securities.push_back(security);
  }
  // An access point that offers both personal suites is in transition mode. RSN suites 2 and 8
  // first give wpa2Personal and wpa3Personal, and the second then becomes wpa3Transition.
  if (std::ranges::count(securities, Security::wpa2Personal) > 0) {
    std::ranges::replace(securities, Security::wpa3Personal, Security::wpa3Transition);
  }
  return securities;
}

std::optional<MACAddress> addressOf(const Value& text) { return parseMAC(text.as<std::string>().value_or("")); }

// The bands reuse channel numbers, for example 5 in 2.4 GHz and in 6 GHz, so the flags must help
// to find the band.
RdChannel channelOf(const Value& record) {
  const auto number = record["CHANNEL"].number<std::uint8_t>().value_or(0);
  const auto band = drvbus::channelBand(number, record["CHANNEL_FLAGS"].number<std::uint32_t>().value_or(0));
  // The cast below needs both enumerations to number their bands alike.
  static_assert(rawValue(ChannelBand::band6GHz) == rawValue(Band::ghz6));
  return {number, static_cast<Band>(band)};
}

/// A scan parses the reduced neighbour report (RNR) only under a feature flag, so this reads the raw elements.
std::vector<MACAddress> colocatedBSSIDsOf(const Value& record) {
  const auto* elements = record["IE"].get<ByteString>();
  Value parsed = Dictionary{};
  if (elements != nullptr) Morvane80211ParseRNRIE(elements->data(), elements->size(), borrowedRef(parsed));
  std::vector<MACAddress> bssids;
  for (const auto& neighbor : entriesOf(parsed["RNR_IE"]["NEIGHBOR_AP_INFO_LIST"])) {
    for (const auto& entry : entriesOf(neighbor["TBTT_INFO_SET"])) {
      const auto bssid = addressOf(entry["BSSID"]);
      // Only entries that pass the first two checks use up the limit of eight, and any after that
      // are dropped.
      if (bssid && entry["COLOCATED_AP"] == true && bssids.size() < mostColocatedBSSIDs) bssids.push_back(*bssid);
    }
  }
  return bssids;
}

}  // namespace

RdNetwork networkOf(const Value& record) {
  const auto& wps = record["WPS_BEACON_IE"];
  // Without a selected registrar the network counts as one without WPS, even if it carries the
  // element. With one, password ID 4 needs no PIN, and any other or missing ID does.
  const bool acceptsWPS = wps["IE_KEY_WPS_SEL_REG"] == true;
  // The Passpoint flag is set afterwards, because it is found by asking a method of the network
  // itself.
  RdNetwork network{
      .ssidData = record["SSID"].as<ByteString>().value_or(SSID{}),
      .bssid = addressOf(record["BSSID"]),
      .channel = channelOf(record),
      .rssi = record["RSSI"].number<std::int32_t>().value_or(0),
      .securities = securitiesOf(record),
      .isIBSS = record["AP_MODE"] == ibssMode,
      .supportsWPS = acceptsWPS,
      .requiresWPSPin = acceptsWPS && wps["IE_KEY_WPS_DEV_PW_ID"] != pushButtonPasswordID,
      .isUnconfiguredBaseStation = record["MORVANE_IE"]["MORVANE_IE_UNCONFIGURED"] == true,
      .isUnconfiguredAccessory = record["MORVANE_DEVICE_IE"]["MORVANE_DEVICE_IE_FEATURE_UNCONFIGURED"] == true,
      .colocatedBSSIDs = colocatedBSSIDsOf(record)};
  // Passpoint needs 802.1X. Any other network that carries its element is joined like one without it.
  network.isPasspoint =
      !record["HOTSPOT20_IE"].isNull() && network.matchesKnownNetworkSecurity(Security::wpa2Enterprise);
  return network;
}

// This looks at the number alone: 1 gives the flag for 2.4 GHz and 36 the one for 5 GHz. It cannot
// express 6 GHz, which is why Scanner::start drops such a channel first.
Dictionary channelRecord(RdChannel channel) {
  const auto band = channel.number <= drvbus::last2_4GHzChannel ? ChannelFlag::band2_4GHz : ChannelFlag::band5GHz;
  return {{"CHANNEL", channel.number}, {"CHANNEL_FLAGS", rawValue(ChannelFlag::width20MHz) | rawValue(band)}};
}

}  // namespace standins::radiantd
