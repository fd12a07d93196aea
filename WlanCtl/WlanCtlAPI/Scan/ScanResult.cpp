#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field recordFields[] = {
    {offsetof(ScanRecord, channel.channel), i32, "CHANNEL"},
    {offsetof(ScanRecord, channel.flags), i32, "CHANNEL_FLAGS"},
    {offsetof(ScanRecord, noise), i16, "NOISE"},
    {offsetof(ScanRecord, rssi), i16, "RSSI"},
    {offsetof(ScanRecord, beacon_interval), i16, "BEACON_INT"},
    {offsetof(ScanRecord, capabilities), i16, "CAPABILITIES"},
    {offsetof(ScanRecord, bssid), mac, "BSSID"},
    {offsetof(ScanRecord, rates), i32.times(15).countedAt(offsetof(ScanRecord, num_rates), 1), "RATES"},
    {offsetof(ScanRecord, age), i32, "AGE"},
    {offsetof(ScanRecord, flags), bit(0), "SCAN_RESULT_FROM_PROBE_RSP"},
    {offsetof(ScanRecord, flags), bit(4), "SCAN_RESULT_OWE_MULTI_SSID"},
};
constexpr Field recordFields6GHz[] = {
    {offsetof(ScanRecord, flags), bit(2), "SCAN_RESULT_FROM_FILS_DISC_FRAME", unlessZero},
    {offsetof(ScanRecord, flags), bit(3), "SCAN_RESULT_INCL_SHORT_SSID", unlessZero},
};

Array positionsOfFlags(std::uint8_t flags) {
  constexpr std::int32_t knownFlags = 5;
  Array positions;
  for (std::int32_t position = 0; position < knownFlags; ++position) {
    if ((flags >> position & 1) != 0) positions.emplace_back(position);
  }
  return positions;
}

/// A private network with no element that this radio can use counts as WEP.
void describeSecurity(ByteView elements, const ScanFeatures& features, Dictionary& into) {
  constexpr std::int32_t wep104 = 5;
  const auto isUsable = [&](Parser* parse, const char* key, const char* groupCipherKey) {
    if (parse(elements, into) != 0) return false;
    if (features.supportsWEP104GroupCipher || into[key][groupCipherKey] != wep104) return true;
    into.remove(key);
    return false;
  };
  const bool hasWPA = isUsable(parseWPA, "WPA_IE", "IE_KEY_WPA_MCIPHER");
  const bool hasRSN = isUsable(parseRSN, "RSN_IE", "IE_KEY_RSN_MCIPHER");
  if (!hasWPA && !hasRSN) into.set("WEP", true);
}

/// In MHz.
std::int16_t channelWidthOf(const Dictionary& network) {
  const auto& heOperation = network["HE_OP_IE"];
  if (const auto code = heOperation["6GHZ_OP_INFO_CHANNEL_WIDTH"].integer<int>()) return 20 << *code;

  for (const auto* code : {&heOperation["VHT_OP_INFO_CHANNEL_WIDTH"], &network["VHT_OP"]["CHANNEL_WIDTH"]}) {
    if (*code == 1) return 80;
    if (*code == 2 || *code == 3) return 160;
  }

  constexpr int supports40MHz = 0x2;
  const auto htCapabilities = network["HT_CAPS_IE"]["CAPS"].integer<int>().value_or(0);
  return network["HT_IE"]["HT_STA_CHAN_WIDTH"] == true && (htCapabilities & supports40MHz) != 0 ? 40 : 20;
}

}  // namespace

ScanFeatures ScanFeatures::fromCapabilities(ByteView capabilities) {
  return {hasCapability(capabilities, drvbus::Capability::band6GHz), is6GHzEnabled(capabilities),
          hasCapability(capabilities, drvbus::Capability::wep104GroupCipher)};
}

std::optional<NetworkIdentity> NetworkIdentity::fromRecord(const ScanRecord& record, const ScanFeatures& features) {
  const auto has = [&](ScanRecord::Flag flag) { return features.has6GHz && (record.flags & flag) != 0; };
  NetworkIdentity identity{.bssid = record.bssid, .isFromFILSDiscovery = has(ScanRecord::fromFILSDiscoveryFrame)};
  const auto ssid = RecordReader{ByteView{record.ssid}}.bytes(0, record.ssid_len);
  if (has(ScanRecord::hasShortSSID) && ssid.size() == sizeof(std::int32_t)) {
    identity.shortSSID = platform::loadPrefix<std::int32_t>(ssid);
  } else if (!ssid.empty() && ssid[0] != 0) {
    if (has(ScanRecord::hasShortSSID)) return std::nullopt;
    identity.ssid = platform::copyOf(ssid);
  }
  return identity;
}

APMode apModeOf(const ScanRecord& record) {
  if ((record.capabilities & ScanRecord::ess) != 0) return APMode::infrastructure;
  return (record.capabilities & ScanRecord::ibss) != 0 ? APMode::ibss : APMode::unknown;
}

void describeNetwork(const ScanRecord& record, const NetworkIdentity& identity, const ScanFeatures& features,
                     Dictionary& into) {
  readFields(platform::bytesOf(record), recordFields, into);
  if (features.has6GHz) readFields(platform::bytesOf(record), recordFields6GHz, into);
  into.set("AP_MODE", rawValue(apModeOf(record)));
  into.set("SCAN_RESULT_NET_FLAGS", positionsOfFlags(record.flags));
  if (identity.shortSSID) into.set("SHORT_SSID", *identity.shortSSID);
  if (!identity.ssid.empty()) {
    into.set("SSID", identity.ssid);
    into.set("SSID_STR", ssidText(identity.ssid));
  }

  const auto elements = RecordReader{ByteView{record.elements}}.bytes(0, record.ie_len);
  if ((record.capabilities & ScanRecord::privacy) != 0) describeSecurity(elements, features, into);
  if (identity.isFromFILSDiscovery) {
    parseFILSDiscoveryFrame(elements, into);
    return;
  }
  parseIEs(elements, into, features.reads6GHzElements);
  into.set("CHANNEL_WIDTH", channelWidthOf(into));
  if (into["MORVANE_GABLE_IE"]["GABLE_IE_FEATURE_INTERNET_CONNECTION_SHARING_ENABLED"] == true)
    into.set("MORVANE_GABLE", true);
}

std::int32_t readSingleScanResult(const ScanRecord& record, ByteView capabilities, Dictionary& into) {
  const auto features = ScanFeatures::fromCapabilities(capabilities);
  const auto identity = NetworkIdentity::fromRecord(record, features);
  if (!identity) return kM11FormatErr;
  if (!identity->isFromFILSDiscovery) describeNetwork(record, *identity, features, into);
  return 0;
}

}  // namespace wlanctl
