#include "WlanCtl/WlanCtlAPI/Scan/ScanResult.h"

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field recordFields[] = {
    {MEMBER(ScanRecord, channel.channel), "CHANNEL"},
    {MEMBER(ScanRecord, channel.flags), "CHANNEL_FLAGS"},
    {MEMBER(ScanRecord, noise), "NOISE"},
    {MEMBER(ScanRecord, rssi), "RSSI"},
    {MEMBER(ScanRecord, beacon_interval), "BEACON_INT"},
    {MEMBER(ScanRecord, capabilities), "CAPABILITIES"},
    {MEMBER(ScanRecord, bssid).as(mac), "BSSID"},
    {MEMBER(ScanRecord, rates).countedBy(MEMBER(ScanRecord, num_rates)), "RATES"},
    {MEMBER(ScanRecord, age), "AGE"},
    {MEMBER(ScanRecord, flags).as(bitNumbers(5)), "SCAN_RESULT_NET_FLAGS"},
    {MEMBER(ScanRecord, flags).as(bit(0)), "SCAN_RESULT_FROM_PROBE_RSP"},
    {MEMBER(ScanRecord, flags).as(bit(4)), "SCAN_RESULT_OWE_MULTI_SSID"},
};
constexpr Field recordFields6GHz[] = {
    {MEMBER(ScanRecord, flags).as(bit(2)), "SCAN_RESULT_FROM_FILS_DISC_FRAME", unlessZero},
    {MEMBER(ScanRecord, flags).as(bit(3)), "SCAN_RESULT_INCL_SHORT_SSID", unlessZero},
};

/// A network with the privacy bit uses WEP only if it sends neither a WPA nor an RSN element. An element that is
/// malformed, or whose group cipher this radio lacks, is left out, but the network is still no WEP network.
void describeSecurity(ByteView elements, const ScanFeatures& features, Dictionary& into) {
  constexpr std::int32_t wep104 = 5;
  const auto readIfSent = [&](Parser* parse, const char* key, const char* groupCipherKey) {
    const auto status = parse(elements, into);
    if (status == 0 && !features.supportsWEP104GroupCipher && into[key][groupCipherKey] == wep104) into.remove(key);
    return status != kM11NotSupportedErr;
  };
  const bool sendsWPA = readIfSent(parseWPA, "WPA_IE", "IE_KEY_WPA_MCIPHER");
  const bool sendsRSN = readIfSent(parseRSN, "RSN_IE", "IE_KEY_RSN_MCIPHER");
  if (!sendsWPA && !sendsRSN) into.set("WEP", true);
}

/// The width in MHz that VHT operation information gives, or none if it leaves the width to the HT elements.
std::optional<std::int16_t> vhtWidthOf(const Value& code, const Value& firstSegment, const Value& secondSegment) {
  constexpr int code80MHzOrWider = 1, code160MHz = 2, code80Plus80MHz = 3;
  if (code == code160MHz || code == code80Plus80MHz) return 160;
  if (code != code80MHzOrWider) return std::nullopt;

  // The second centre frequency segment lies 8 channels from the first for 160 MHz, and more than 16 for 80+80 MHz.
  constexpr int distance160MHz = 8, adjacent80MHzDistance = 16;
  const int first = fieldNumber<std::uint8_t>(firstSegment).value_or(0);
  const int second = fieldNumber<std::uint8_t>(secondSegment).value_or(0);
  const int distance = second != 0 ? std::abs(second - first) : 0;
  return distance == distance160MHz || distance > adjacent80MHzDistance ? 160 : 80;
}

/// The width of the network's channel in MHz, from the newest element that gives one.
std::int16_t channelWidthOf(const Dictionary& network) {
  const auto& he = network["HE_OP_IE"];
  if (const auto code = he["6GHZ_OP_INFO_CHANNEL_WIDTH"].integer<int>()) return 20 << *code;
  if (const auto width = vhtWidthOf(he["VHT_OP_INFO_CHANNEL_WIDTH"], he["VHT_OP_INFO_CENTER_CHANNEL_FREQ_SEG0"],
                                    he["VHT_OP_INFO_CENTER_CHANNEL_FREQ_SEG1"])) {
    return *width;
  }
  const auto& vht = network["VHT_OP"];
  if (const auto width = vhtWidthOf(vht["CHANNEL_WIDTH"], vht["CHANNEL_CENTER_FREQUENCY_SEG0"],
                                    vht["CHANNEL_CENTER_FREQUENCY_SEG1"])) {
    return *width;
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
  if (identity.shortSSID) into.set("SHORT_SSID", *identity.shortSSID);
  if (!identity.ssid.empty()) {
    into.set("SSID", identity.ssid);
    into.set("SSID_STR", ssidText(identity.ssid));
  }

  const auto elements = RecordReader{ByteView{record.elements}}.bytes(0, record.ie_len);
  if (identity.isFromFILSDiscovery) {
    parseFILSDiscoveryFrame(elements, into);
    return;
  }
  if ((record.capabilities & ScanRecord::privacy) != 0) describeSecurity(elements, features, into);
  parseIEs(elements, into, features.reads6GHzElements);
  into.set("CHANNEL_WIDTH", channelWidthOf(into));
  if (into["MORVANE_GABLE_IE"]["GABLE_IE_FEATURE_INTERNET_CONNECTION_SHARING_ENABLED"] == true)
    into.set("MORVANE_GABLE", true);
}

}  // namespace wlanctl
