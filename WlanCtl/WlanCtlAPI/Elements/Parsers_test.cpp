#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211Elements.h"
#include "platform/value/ValueRef.h"
#include "testing/ElementBytes.h"

namespace wlanctl {
namespace {

using platform::Array, platform::Dictionary, platform::Value;
using ExportedParser = decltype(Morvane80211ParseRSNIE);

ByteString vendor(const ByteString& body) { return element(221, body); }

/// What `parse` stores under `key`, or its status if it fails, in which case it must have stored nothing.
Value outcome(ExportedParser* parse, const char* key, const ByteString& blob) {
  Value result = Dictionary{};
  const auto status = parse(blob.data(), blob.size(), borrowedRef(result));
  if (status == 0) return key != nullptr ? result[key] : result;
  EXPECT_EQ(result, Value{Dictionary{}});
  return status;
}

struct Case {
  ByteString blob;
  Value expected;
};

void check(ExportedParser* parse, const char* key, std::initializer_list<Case> cases) {
  for (const auto& [blob, expected] : cases)
    EXPECT_EQ(outcome(parse, key, blob), expected) << platform::hexString(blob);
}

/// Looks only at the keys of `expected`, where null stands for an absent one.
void expectEntries(const Value& actual, const Dictionary& expected) {
  for (const auto& [key, value] : expected) EXPECT_EQ(actual[key], value) << key.description();
}

Value entry(const Value& array, std::size_t index) { return array.as<Array>().value().at(index); }

const Value absent;
const int paramErr = kM11ParamErr, formatErr = kM11FormatErr, unknownErr = kM11UnknownErr, badText = kM11NoMemoryErr;

TEST(ElementWalk, SkipsShortElementsTakesTheFirstMatchAndStopsAtACutOne) {
  check(Morvane80211ParseDSIE, "CHANNEL",
        {{"03 00  03 02 0102  03 01 95  03 01 06"_hex, 149}, {"00 09 aa  03 01 06"_hex, absent}});
  check(Morvane80211ParseSSIDIE, nullptr,
        {{element(0, ByteString(33, 'x')) + "00 02 41e9"_hex, Dictionary{{"SSID", "41e9"_hex}, {"SSID_STR", "Aé"}}},
         {"00 00"_hex, Dictionary{}}});
}

TEST(ElementWalk, StrictParsersRefuseCutAndOverlongBlobs) {
  const auto load = "0b 05 0301 c8 1027"_hex;
  const Dictionary parsed{{"QBSS_STA_COUNT", 259}, {"QBSS_CHAN_UTIL", -56}, {"QBSS_AAC", 10000}};
  check(Morvane80211ParseQBSSLoadIE, "QBSS_LOAD_IE",
        {{load + "dd 09 00"_hex, parsed},
         {"dd 09 00"_hex, paramErr},
         {"dd 09"_hex, absent},
         {load + ByteString(1017), parsed},
         {load + ByteString(1018), paramErr}});
  check(Morvane80211ParseMobilityDomainIE, "MOBILITY_DOMAIN_IE",
        {{"dd 09 00"_hex, absent},
         {ByteString(1025), paramErr},
         {"36 03 3412 01"_hex, Dictionary{{"MOBILITY_DOMAIN_IDENTIFIER", 0x1234},
                                          {"MOBILITY_DOMAIN_FT_OVER_DS", true},
                                          {"MOBILITY_DOMAIN_RESOURCE_REQ_PROTO", false}}}});
}

TEST(ElementWalk, RefusesMissingArguments) {
  Value result = Dictionary{}, text = "no dictionary";
  EXPECT_EQ(Morvane80211ParseHT_IE(nullptr, 3, borrowedRef(result)), kM11ParamErr);
  EXPECT_EQ(Morvane80211ParseHT_IE("abc", 3, borrowedRef(text)), kM11ParamErr);
  EXPECT_EQ(Morvane80211ParseRSNIE(nullptr, 3, borrowedRef(result)), kM11NotSupportedErr);
  EXPECT_EQ(Morvane80211ParseMorvaneIE("", 0, borrowedRef(result)), kM11ParamErr);
}

Dictionary suites(const std::string& kind, int group, Array pairwise, Array keyManagement) {
  const auto prefix = "IE_KEY_" + kind;
  return {{prefix + "_VERSION", 1},
          {prefix + "_MCIPHER", group},
          {prefix + "_UCIPHERS", pairwise},
          {prefix + "_AUTHSELS", keyManagement}};
}

TEST(SecurityElements, RSNMayEndAfterAnyFieldButNotInsideOne) {
  check(Morvane80211ParseRSNIE, "RSN_IE",
        {{"03 01 06"_hex, int{kM11NotSupportedErr}},
         {element(48, "01"_hex), paramErr},
         {element(48, "0200 ff"_hex), Dictionary{{"IE_KEY_RSN_VERSION", 2}}},
         {element(48, "0100"_hex), suites("RSN", 4, {4}, {1})},
         {element(48, "0100 000fac"_hex), paramErr},
         {element(48, "0100 000fac02"_hex), suites("RSN", 2, {4}, {1})},
         {element(48, "0100 000fac02 01"_hex), formatErr},
         {element(48, "0100 000fac02 0900"_hex), paramErr},
         {element(48, "0100 000fac02 0200 000fac04 000fac09"_hex), suites("RSN", 2, {4, 9}, {1})},
         {element(48, "0100 000fac02 0000 01"_hex), formatErr},
         {element(48, "0100 000fac02 0000 0200 000fac02 000f"_hex), formatErr},
         {element(48, "0100 000fac02 0000 0100 000fac08 8c"_hex), suites("RSN", 2, {}, {8})},
         {element(48, "0100 000fac02 0000 0000 0000 ffff 000fac06"_hex), suites("RSN", 2, {}, {})}});

  const auto whole =
      outcome(Morvane80211ParseRSNIE, "RSN_IE",
              element(48, "0100 000fac04 0100 000fac04 0100 000fac08 9c00 0100"_hex + ByteString(16) + "000fac06"_hex));
  EXPECT_EQ(whole["IE_KEY_RSN_BCIPHER"], 6);
  EXPECT_EQ(whole["IE_KEY_RSN_CAPS"], Value(Dictionary{{"PRE_AUTH", false},
                                                       {"NO_PAIRWISE", false},
                                                       {"MFP_REQUIRED", false},
                                                       {"MFP_CAPABLE", true},
                                                       {"PTKSA_REPLAY_COUNTERS", 16},
                                                       {"GTKSA_REPLAY_COUNTERS", 2},
                                                       {"RSN_CAPABILITIES", 0x9C}}));
}

TEST(SecurityElements, WPA) {
  check(Morvane80211ParseWPAIE, "WPA_IE",
        {{vendor("0050f202 0100"_hex), int{kM11NotSupportedErr}},
         {vendor("0050f201 01"_hex), paramErr},
         {vendor("0050f201 0200"_hex), Dictionary{{"IE_KEY_WPA_VERSION", 2}}},
         {vendor("0050f201 0100 0100"_hex), suites("WPA", 2, {2}, {1})},
         {vendor("0050f201 0100 0050f205 0100 0050f204 0100 0050f202"_hex), suites("WPA", 5, {4}, {2})},
         {vendor("0050f201 0100 0050f205 0200 0050f204"_hex), paramErr}});
}

TEST(SecurityElements, ASuiteOfAnotherOUIIsNotTheStandardSuiteOfItsNumber) {
  check(Morvane80211ParseRSNIE, "RSN_IE",
        {{element(48, "0100 000fac04 0100 000fac04 0200 506f9a02 000fac08"_hex), suites("RSN", 4, {4}, {255, 8})},
         {element(48, "0100 00147202 0100 00000004"_hex), suites("RSN", 255, {255}, {1})}});
  check(Morvane80211ParseWPAIE, "WPA_IE",
        {{vendor("0050f201 0100 0050f202 0100 0050f204 0100 00409601"_hex), suites("WPA", 2, {4}, {255})}});
}

TEST(StandardElements, ThreeBytesOfExtendedCapabilitiesHoldTheBSSTransitionFlag) {
  check(Morvane80211ParseExtCapsIE, "EXT_CAPS",
        {{"7f 03 000008"_hex, Dictionary{{"BSS_TRANS_MGMT", 1}}},
         {"7f 03 fffff7"_hex, absent},
         {"7f 02 ffff ff00"_hex, absent}});
}

TEST(StandardElements, Country) {
  const Dictionary triplet{
      {"IE_KEY_80211D_FIRST_CHANNEL", 149}, {"IE_KEY_80211D_NUM_CHANNELS", 5}, {"IE_KEY_80211D_MAX_POWER", 30}};
  check(Morvane80211Parse80211dIE, "80211D_IE",
        {{element(7, "444520 95051e 0000"_hex),
          Dictionary{{"IE_KEY_80211D_COUNTRY_CODE", "DE"}, {"IE_KEY_80211D_CHAN_INFO_ARRAY", Array{triplet}}}},
         {element(7, "ff4520 95051e"_hex), badText}});
  const auto longest = outcome(Morvane80211Parse80211dIE, "80211D_IE", element(7, ByteString(255, 'A')));
  EXPECT_EQ(longest["IE_KEY_80211D_CHAN_INFO_ARRAY"].get<Array>()->size(), 84U);
}

TEST(StandardElements, Throughput) {
  check(Morvane80211ParseHT_Caps, "HT_CAPS_IE",
        {{element(45, "ef09 1b"_hex + ByteString(16, 0xFF) + "0104 01020304 05"_hex),
          Dictionary{{"CAPS", 0x09EF},
                     {"AMPDU_PARAMS", 0x1B},
                     {"MCS_SET", ByteString(16, 0xFF)},
                     {"EXT_CAPS", 0x0401},
                     {"TXBF_CAPS", 0x04030201},
                     {"ASEL_CAPS", 5}}}});

  const auto ht = outcome(Morvane80211ParseHT_IE, "HT_IE", element(61, "95 a7 12 00 80 04"_hex + ByteString(16, 1)));
  expectEntries(ht, {{"HT_PRIMARY_CHAN", 149},
                     {"HT_SECONDARY_CHAN_OFFSET", 3},
                     {"HT_STA_CHAN_WIDTH", true},
                     {"HT_RIFS_MODE", false},
                     {"HT_SERVICE_INT", 5},
                     {"HT_OP_MODE", 2},
                     {"HT_OBSS_NON_HT_STAS_PRESENT", true},
                     {"HT_DUAL_CTS_PROT", true},
                     {"HT_PCO_ACTIVE", true},
                     {"HT_BASIC_MCS_SET", ByteString(16, 1)}});
  EXPECT_EQ(ht["HT_PRIMARY_CHAN"].kind(), Value::Kind::int16);
  EXPECT_EQ(ht["HT_OP_MODE"].kind(), Value::Kind::int8);

  const auto mcs = "0102030405060708"_hex;
  const auto vht = element(191, "b2590000"_hex + mcs);
  check(Morvane80211ParseVhtCapsIE, "VHT_CAPS", {{vht, Dictionary{{"INFO", 0x59B2}, {"SUPPORTED_MCS_SET", mcs}}}});
  check(Morvane80211ParseVHT_Caps, "VHT_CAPS",
        {{vht, Dictionary{{"VHT_CAPS", 0x59B2}, {"VHT_SUPPORTED_MCS_SET", mcs}}}});
  check(Morvane80211ParseHE_IEs, nullptr,
        {{"ff 02 2301  ff 00  ff 02 2302  ff 01 2f  ff 01 25"_hex,
          Dictionary{{"HE_CAP", "ff 02 2302"_hex}, {"HE_QBSS_LOAD", "ff 01 2f"_hex}}}});
  check(Morvane80211ParseExtCapsIE, "EXT_CAPS",
        {{"7f 04 00000800"_hex, Dictionary{{"BSS_TRANS_MGMT", 1}}}, {"7f 04 fffff7ff"_hex, absent}});
}

TEST(StandardElements, HotspotElementsHaveOptionalFields) {
  const auto interworking = [](const ByteString& body) {
    return outcome(Morvane80211ParseInterworkingIE, "11U_INTERWORKING_IE", element(107, body));
  };
  const auto venue = "INTERWORKING_ACCESS_VENTURE_TYPE", hessid = "INTERWORKING_ACCESS_HESSID";
  expectEntries(interworking("53"_hex), {{"INTERWORKING_ACCESS_NETWORK_TYPE", 3},
                                         {"INTERWORKING_ACCESS_INTERNET", true},
                                         {"INTERWORKING_ACCESS_ASRA", false},
                                         {venue, absent},
                                         {hessid, absent}});
  expectEntries(interworking("53 02005e0a45e6"_hex), {{venue, absent}, {hessid, "02:00:5e:0a:45:e6"}});
  expectEntries(interworking("53 0108 02005e0a45e6"_hex), {{venue, 8}, {hessid, "02:00:5e:0a:45:e6"}});

  const auto hotspot = [](const ByteString& content) {
    return outcome(Morvane80211ParseHS20IE, "HOTSPOT20_IE", vendor("506f9a10"_hex + content) + "0000"_hex);
  };
  expectEntries(hotspot("16 0100 0200"_hex),
                {{"RELEASE_NUMBER", 1}, {"DGAF_DISABLED", false}, {"PPS_MO_ID", 1}, {"ANQP_DOMAIN_ID", 2}});
  expectEntries(hotspot("05 0100"_hex), {{"DGAF_DISABLED", true}, {"PPS_MO_ID", absent}, {"ANQP_DOMAIN_ID", 1}});
  expectEntries(hotspot("06 0100 02"_hex), {{"PPS_MO_ID", 1}, {"ANQP_DOMAIN_ID", absent}});
}

TEST(StandardElements, ShortSSIDIsTheCRC32) {
  Value ssid = platform::asBytes("123456789");
  MorvaneValueRef number = nullptr;
  ASSERT_EQ(Morvane80211CalculateShortSSIDCopy(borrowedRef(ssid), &number), 0);
  EXPECT_EQ(platform::adoptRef(number).as<std::int32_t>(), static_cast<std::int32_t>(0xCBF43926));
  EXPECT_EQ(Morvane80211CalculateShortSSIDCopy(nullptr, &number), kM11ParamErr);
}

TEST(VendorElements, FixedLayouts) {
  check(Morvane80211ParseMorvaneIE, "MORVANE_IE",
        {{vendor("000393 02 6b 0101"_hex), Dictionary{{"MORVANE_IE_VERSION", 2}}},
         {vendor("000393 01 6b 0108"_hex), Dictionary{{"MORVANE_IE_VERSION", 1},
                                                      {"MORVANE_IE_PRODUCT_ID", 0x6B},
                                                      {"MORVANE_IE_GUEST_NETWORK", true},
                                                      {"MORVANE_IE_WOW_SUPPORTED", true}}}});
  check(Morvane80211ParseSES_IE, "SES_IE",
        {{vendor("00904c01 02 0000 10 01"_hex), absent},
         {vendor("00904c01 01 0000 11 01"_hex), Dictionary{{"IE_KEY_SES_VERSION", 17}}},
         {vendor("00904c01 01 0000 10 01"_hex),
          Dictionary{{"IE_KEY_SES_VERSION", 16}, {"IE_KEY_SES_RWO", true}, {"IE_KEY_SES_WDS_RWO", false}}}});
  check(Morvane80211ParseLookoutIE, "FAST_ENTERPRISE_NETWORK",
        {{vendor("0040960b 40"_hex), Dictionary{{"FT_STATE", true}, {"FASTLANE_STATE", false}}}});
}

TEST(VendorElements, PhoneElementsAddUpButTheLastSharingElementWins) {
  check(Morvane80211ParseMorvaneHandwareIE, "HANDWARE_IE",
        {{vendor("024d5606 010101 01"_hex) + vendor("024d5606 020107 01020304050607"_hex),
          Dictionary{{"HANDWARE_IE_FEATURE_VERSION", 1},
                     {"HANDWARE_IE_FEATURES", "01"_hex},
                     {"HANDWARE_IE_FEATURE_WOW_DISALLOWED", true},
                     {"HANDWARE_IE_BTMAC_VERSION", 1},
                     {"HANDWARE_IE_BTMAC", "010203040506"_hex}}},
         {vendor("024d5606 020200 0401"_hex), Dictionary{}},
         {vendor("024d5606 020101 01"_hex), unknownErr},
         {vendor("024d5606 090102 01"_hex), unknownErr}});
  check(Morvane80211ParseMorvaneGABLEIE, "MORVANE_GABLE_IE",
        {{vendor("024d5609 010101 01"_hex) + vendor("024d5609 000102 4d31"_hex),
          Dictionary{{"GABLE_IE_MODEL_IDENTIFIER_VERSION", 1}, {"GABLE_IE_MODEL_IDENTIFIER", "M1"}}},
         {vendor("024d5609 000100"_hex), unknownErr},
         {vendor("024d5609 000101 ff"_hex), badText}});
}

TEST(VendorElements, Device) {
  check(
      Morvane80211ParseMorvaneDeviceIE, "MORVANE_DEVICE_IE",
      {{vendor("00a04000 00"_hex), Dictionary{}},
       {vendor("00a04000 0001 80  0102 5456  0900"_hex),
        Dictionary{{"MORVANE_DEVICE_IE_FEATURE_FLAGS", "80"_hex},
                   {"MORVANE_DEVICE_IE_FEATURE_SUPPORTS_VIDCAST", true},
                   {"MORVANE_DEVICE_IE_FRIENDLY_NAME", "TV"}}},
       {vendor("00a04000 0003 0001c0"_hex), Dictionary{{"MORVANE_DEVICE_IE_FEATURE_FLAGS", "0001c0"_hex},
                                                       {"MORVANE_DEVICE_IE_FEATURE_SUPPORTS_5GHZ_WIFI_NETWORKS", true},
                                                       {"MORVANE_DEVICE_IE_FEATURE_SUPPORTS_HEARTH", true}}},
       {vendor("00a04000 0605 0102030405"_hex), unknownErr}});
}

TEST(WPSElement, ReadsBeaconsAndBothOrdersOfProbeResponses) {
  const auto wps = [](const ByteString& attributes) { return vendor("0050f204 104a000110"_hex + attributes); };
  const ByteString uuid(16, 7);
  const auto state = "1044 0001 02"_hex, responseType = "103b 0001 03"_hex;
  const auto device =
      "1021 0001 41  1023 0001 42  1024 0000  1042 0001 43  1054 0008 0006 0050f204 0001  1011 0002 4150  1008 0002 0188"_hex;

  check(Morvane80211ParseWPS_IE, "WPS_BEACON_IE",
        {{wps(state + "1041 0001 01  0153 00"_hex) + vendor("0050f204 02 0080  1047 0010"_hex + uuid),
          Dictionary{{"IE_KEY_WPS_SC_STATE", 2},
                     {"IE_KEY_WPS_SEL_REG", true},
                     {"IE_KEY_WPS_REG_CFG_METHODS", 0x80},
                     {"IE_KEY_WPS_UUID_E", uuid}}},
         {wps("1044 0000 00"_hex), paramErr},
         {wps("1044 0000"_hex), absent},
         {vendor("0050f204 104a000120"_hex + state), absent},
         {wps(state + responseType + device), paramErr},
         {wps(responseType + "1048 0010"_hex + uuid + state + device), paramErr}});

  const auto response = [&](const ByteString& attributes) {
    return outcome(Morvane80211ParseWPS_IE, "WPS_PROB_RESP_IE", wps(attributes));
  };
  expectEntries(
      response(state + responseType + "1047 0010"_hex + uuid + device + "103c 0001 03"_hex),
      {{"IE_KEY_WPS_MODEL_NUM", ""},
       {"IE_KEY_WPS_DEV_NAME", "AP"},
       {"IE_KEY_WPS_DEV_NAME_DATA", "4150"_hex},
       {"IE_KEY_WPS_CFG_METHODS", 0x188},
       {"IE_KEY_WPS_RF_BANDS", 3},
       {"IE_KEY_WPS_PRIMARY_DEV_TYPE",
        Dictionary{{"WPS_DEV_TYPE_CAT", 6}, {"WPS_DEV_TYPE_OUI", "0050f204"_hex}, {"WPS_DEV_TYPE_SUB_CAT", 1}}}});
  expectEntries(response(responseType + "1048 0010"_hex + uuid + state + device + "1041 0001 00  1012 0002 0004"_hex),
                {{"IE_KEY_WPS_UUID_R", uuid},
                 {"IE_KEY_WPS_SEL_REG", false},
                 {"IE_KEY_WPS_DEV_PW_ID", 4},
                 {"IE_KEY_WPS_DEV_NAME_DATA", absent}});
}

TEST(DiscoveryElements, TheLengthOfATBTTEntryTellsItsFields) {
  const auto neighbor = [](const ByteString& body) {
    return entry(outcome(Morvane80211ParseRNRIE, "RNR_IE", element(201, body))["NEIGHBOR_AP_INFO_LIST"], 0);
  };
  const auto full = neighbor("080d 8505  ff 001a2b034c5d 01000000 42 7f"_hex);
  expectEntries(full, {{"COLOCATED_AP", true}, {"OPERATING_CLASS", -123}, {"CHANNEL", 5}, {"CHANNEL_FLAGS", 0x2002}});
  expectEntries(entry(full["TBTT_INFO_SET"], 0), {{"TBTT_OFFSET", -1},
                                                  {"BSSID", "0:1a:2b:3:4c:5d"},
                                                  {"SHORT_SSID", 1},
                                                  {"SAME_SSID", true},
                                                  {"COLOCATED_AP", true},
                                                  {"20MHZ_PSD", 127}});
  expectEntries(neighbor("1004 5306  01aaaaaa 02bbbbbb"_hex),
                {{"CHANNEL_FLAGS", 0xA},
                 {"TBTT_INFO_SET", Array{Dictionary{{"TBTT_OFFSET", 1}}, Dictionary{{"TBTT_OFFSET", 2}}}}});
  check(Morvane80211ParseRNRIE, "RNR_IE", {{element(201, "100c 8305"_hex + ByteString(23)), formatErr}});

  const std::pair<const char*, std::vector<int>> lengthsWith[] = {{"BSSID", {7, 8, 9, 11, 12, 13, 14}},
                                                                  {"SHORT_SSID", {5, 6, 11, 12, 13, 14}},
                                                                  {"BSS_PARAMS", {2, 6, 8, 9, 12, 13, 14}},
                                                                  {"20MHZ_PSD", {9, 13, 14}}};
  for (std::uint8_t length = 0; length <= 14; ++length) {
    const auto tbtt = entry(neighbor(ByteString{0, length, 131, 5} + ByteString(length))["TBTT_INFO_SET"], 0);
    for (const auto& [key, lengths] : lengthsWith)
      EXPECT_EQ(!tbtt[key].isNull(), std::ranges::count(lengths, length) == 1) << key << +length;
  }
}

TEST(DiscoveryElements, MBO) {
  const Dictionary report{{"OPERATING_CLASS", 118},
                          {"CHANNEL_FLAGS", 0x112},
                          {"PREF", 1},
                          {"REASON_CODE", 2},
                          {"CHANNEL_LIST", Array{Dictionary{{"CHANNEL", 52}, {"CHANNEL_FLAGS", 0x112}}}}};
  check(Morvane80211ParseMBOOCEIE, "MBO_OCE_IE",
        {{vendor("506f9a16 01"_hex), Dictionary{}},
         {vendor("506f9a16 010140 650100 08020a00"_hex),
          Dictionary{{"AP_CAP", 0x40}, {"AP_CAP_CELL_DATA_AWARE", true}, {"ASSOC_RETRY_DELAY", 10}}},
         {vendor("506f9a16 0200 0204 76340102"_hex),
          Dictionary{{"NON_PREF_CHANNEL_REPORT_LIST", Array{Dictionary{}, report}}}},
         {vendor("506f9a16 01024000"_hex), formatErr},
         {vendor("506f9a16 02027634"_hex), formatErr},
         {vendor("506f9a16 650200"_hex), formatErr}});
}

TEST(DiscoveryElements, OperatingClass127Is40MHzOn5GHz) {
  for (const auto& [operatingClass, flags] : {std::pair<std::uint8_t, int>{127, 0x14}, {227, 0}}) {
    const auto mbo = outcome(Morvane80211ParseMBOOCEIE, "MBO_OCE_IE",
                             vendor("506f9a16 0203"_hex + ByteString{operatingClass, 0, 0}));
    EXPECT_EQ(entry(mbo["NON_PREF_CHANNEL_REPORT_LIST"], 0)["CHANNEL_FLAGS"], flags);
  }
}

TEST(DiscoveryElements, HEOperation) {
  expectEntries(outcome(Morvane80211ParseHEOperationIE, "HE_OP_IE",
                        element(255, "24 f4ff02 85 e41b  012a00  03  250b272f06"_hex)),
                {{"DEFAULT_PE_DURATION", 4},
                 {"TWT_REQUIRED", absent},
                 {"TXOP_DURATION_RTS_THRESHOLD", 1023},
                 {"CO_HOSTED_BSS", true},
                 {"BSS_COLOR", 5},
                 {"BSS_COLOR_DISABLED", true},
                 {"MAX_HE_MCS_2SS", 1},
                 {"MAX_HE_MCS_6SS", 2},
                 {"VHT_OP_INFO_CENTER_CHANNEL_FREQ_SEG0", 42},
                 {"MAX_CO_HOSTED_BSSID_IND", 3},
                 {"6GHZ_OP_INFO_PRIMARY_CHANNEL", 37},
                 {"6GHZ_OP_INFO_CHANNEL_WIDTH", 3},
                 {"6GHZ_OP_INFO_STANDARD_POWER_AP", true},
                 {"6GHZ_OP_INFO_INDOOR_AP", absent},
                 {"6GHZ_OP_INFO_MIN_RATE", 6}});
  check(Morvane80211ParseHEOperationIE, "HE_OP_IE", {{element(255, "24 000002 00 0000 2500"_hex), formatErr}});
}

TEST(DiscoveryElements, FILSDiscoveryFrame) {
  const auto frame = [](const ByteString& control, const ByteString& rest) {
    return "0422"_hex + control + "0100000000000000 6400"_hex + rest;
  };
  expectEntries(outcome(Morvane80211ParseFILSDiscoveryFrame, "FILS_DISC_INFO",
                        frame("e33f"_hex, "02000000 0f 4b32 8525 09 12 8c00842121 2f 341203"_hex)),
                {{"TIMESTAMP", 1},
                 {"BEACON_INTERVAL", 100},
                 {"SHORT_SSID", 2},
                 {"SSID", absent},
                 {"FD_CAP_BSS_CH_WIDTH", 2},
                 {"FD_CAP_PHY_INDEX", 4},
                 {"CHANNEL_FLAGS", 0x2400},
                 {"AP_CONFIG_SEQ_NUM", 9},
                 {"INTERWORKING_ACCESS_INTERNET", true},
                 {"PTKSA_REPLAY_COUNTERS", 16},
                 {"RSN_CAPABILITIES", 0x8C},
                 {"RSN_MCIPHER", 4},
                 {"RSN_BCIPHER", 6},
                 {"RSN_UCIPHER", 18},
                 {"RSN_AUTHSEL", 8},
                 {"CHANNEL_CENTER_FREQ_SEG_1", 47},
                 {"MOBILITY_DOMAIN_IDENTIFIER", "3412"_hex}});

  const auto withReport = outcome(Morvane80211ParseFILSDiscoveryFrame, nullptr,
                                  frame("1f00"_hex, ByteString(32, 'x') + element(201, "0000 8305"_hex)));
  EXPECT_EQ(withReport["FILS_DISC_INFO"]["SSID"], ByteString(32, 'x'));
  EXPECT_FALSE(withReport["RNR_IE"].isNull());

  check(Morvane80211ParseFILSDiscoveryFrame, "FILS_DISC_INFO",
        {{"0421"_hex + ByteString(20), absent},
         {"0422"_hex + ByteString(11), absent},
         {frame("0100"_hex, "41"_hex), formatErr},
         {frame("2000"_hex, "41 00"_hex), formatErr},
         {frame("0010"_hex, "41 03 00"_hex), formatErr}});
}

TEST(AllElements, ABadElementCostsOnlyItself) {
  const auto blob = vendor("00a04000 0605 0102030405"_hex) + element(192, "012a00 0000"_hex) +
                    element(201, "0000 8305"_hex) + "dd 09 00"_hex;
  for (const bool with6GHz : {false, true}) {
    Dictionary result;
    EXPECT_EQ(parseIEs(blob, result, with6GHz), kM11UnknownErr);
    EXPECT_EQ(result["VHT_OP"]["CHANNEL_CENTER_FREQUENCY_SEG0"], 42);
    EXPECT_EQ(result["IE"], blob);
    EXPECT_EQ(result.contains("RNR_IE"), with6GHz);
  }

  Dictionary result;
  EXPECT_EQ(parseIEs(vendor("0050f204 104a000110 1044 0000 00"_hex), result, false), 0);
  EXPECT_EQ(result.size(), 1U);
}

}  // namespace
}  // namespace wlanctl
