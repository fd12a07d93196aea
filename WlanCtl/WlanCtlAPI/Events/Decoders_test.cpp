#include <numeric>

#include <gmock/gmock.h>

#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"
#include "platform/log/Log.h"
#include "testing/BoundLibrary.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using platform::recordBytes;

ByteString bytes(std::string_view text) { return platform::copyOf(platform::asBytes(text)); }

/// Each byte holds its own offset, so a value shows where it was read.
ByteString countingBytes(std::size_t length) {
  ByteString record(length);
  std::iota(record.begin(), record.end(), 0);
  return record;
}
std::int32_t wordAt(std::uint32_t offset) { return static_cast<std::int32_t>(offset * 0x01010101 + 0x03020100); }

class Decoders : public testing::Test, protected BoundLibrary {
 protected:
  Decoders() {
    const auto callback = [](std::int32_t status, Morvane80211Ref, std::uint32_t code, void* data, std::uint32_t length,
                             void* context) {
      auto& test = *static_cast<Decoders*>(context);
      test.status = status;
      const bool isObject = data != nullptr && code != rawValue(drvbus::Event::associationDone);
      test.received = isObject ? *platform::valueOf(static_cast<MorvaneValueRef>(data)) : Value{length};
    };
    Morvane80211EventMonitoringInit2(handle, callback, this, &queue);
    nrv_init("test", "test");
  }

  /// The dictionary, or else the length that the callback got; null when the event is dropped.
  Value decoded(std::int32_t code, const ByteString& payload) {
    Morvane80211StartMonitoringEvent(handle, code);
    radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event{code}, payload);
    simulation.settle();
    return std::exchange(received, {});
  }

  const MorvaneQueue queue{platform::SerialQueue{"events"}};
  std::int32_t status = 0;
  Value received;
};

TEST_F(Decoders, ARecordOfFixedLengthIsReadAtThatLengthOnly) {
  const struct {
    std::int32_t code;
    std::size_t length, entryCount;
    Dictionary samples;
  } cases[] = {
      {73, 8, 2, {{"REASSOCEVENT_STATUS", wordAt(0)}, {"REASSOCEVENT_REASON", wordAt(4)}}},
      {74, 104, 2, {{"AUTHEVENT_REASON", wordAt(4)}}},
      {76,
       36,
       9,
       {{"MORVANE80211KEY_SUPPLICANTEVENT_M3_M4_DURATION", wordAt(24)},
        {"MORVANE80211KEY_SUPPLICANTEVENT_JOINING_NEW_NETWORK", true}}},
      {78, 8, 2, {{"ASSOCEVENT_REASON", wordAt(4)}}},
      {80,
       168,
       26,
       {{"ROAMEDEVENT_TIME_ENDED", 0x1716151413121110},
        {"ROAMEDEVENT_TARGET_OUI", "3b3c3d"_hex},
        {"ROAM_PKT_LOSS_INFO", Dictionary{{"ROAM_PKTS_PENDING_AQM", -96}, {"ROAM_PKTS_PENDING_TXSUBQ", -95}}}}},
      {81,
       120,
       4,
       {{"LEAKY_AP_SSID", platform::asText(ByteView{countingBytes(40)}.subspan(8))},
        {"LEAKY_AP_BSSID", "28:29:2a:2b:2c:2d"}}},
      {86,
       76,
       5,
       {{"FENNEL_DATA_EVENT_TYPE", "NEARBY_LOG_TRIGER"},
        {"NEARBY_LOG_TRIGER_UNIQUE_ID", 0x0504},
        {"NEARBY_LOG_TRIGER_FILE_NAME_KEY", platform::asText(ByteView{countingBytes(76)}.subspan(12))}}},
      {137, 12, 2, {{"ROAM_SCAN_REASON", wordAt(4)}}},
      {138, 64, 6, {{"ROAM_SCAN_COUNT", 3}, {"ROAM_SCAN_AGE", wordAt(12)}}},
      {139, 12, 2, {{"BSSID", "4:5:6:7:8:9"}}},
      {150, 24, 4, {{"DPS_SYMPTOMS_TRIGGER", true}, {"DPS_TIMESTAMP", 0x1716151413121110}}},
      {151, 24, 3, {{"SLOWWIFI_ACTION_REASON", wordAt(16)}}},
      {189, 2, 2, {{"CRITICAL_TRAFFIC_STATE", false}, {"NON_CRITICAL_TRAFFIC_STATE", true}}},
      {190, 20, 5, {{"BTC_STATS_PARALLEL_CNT", wordAt(16)}}},
  };
  const platform::LogCapture log;
  for (const auto& [code, length, entryCount, samples] : cases) {
    SCOPED_TRACE(code);
    const auto entries = decoded(code, countingBytes(length)).as<Dictionary>().value_or(Dictionary{});
    EXPECT_EQ(entries.size(), entryCount);
    for (const auto& [key, value] : samples) EXPECT_EQ(entries[key], value);
    EXPECT_EQ(decoded(code, countingBytes(length - 1)), Value{});
    EXPECT_EQ(decoded(code, countingBytes(length + 1)), Value{});
  }
  EXPECT_EQ(log.count("Unable to parse event"), 4U);
  EXPECT_EQ(log.count("_dispatchDPS:DPS notification with insufficient DataLen:23"), 1U);

  const auto roam = decoded(80, countingBytes(168));
  EXPECT_EQ(roam["ROAM_STATUS_SUBSTATE_INFO"]["SUPPLICANTEVENT_REASON"], wordAt(136));
  EXPECT_EQ(roam["ROAM_SCAN_SUMMARY"]["ROAM_NUM_ROAM_OP_FAILURES"], 158 - 256);
  EXPECT_EQ(decoded(2, countingBytes(8)), Dictionary{});
  EXPECT_EQ(decoded(2, countingBytes(4)), 0);
}

TEST_F(Decoders, LinkQualityHoldsWhatItsFlagsVouchFor) {
  EXPECT_EQ(decoded(39, ByteString(183)), Value{});
  EXPECT_EQ(decoded(39, ByteString(184)).as<Dictionary>()->size(), 8U);
  EXPECT_EQ(decoded(39, ByteString(184, 0xFF)).as<Dictionary>()->size(), 25U);

  const auto quality = decoded(39, recordBytes(200, {{4, {1}},
                                                     {8, "01 80 c4"_hex},
                                                     {49, {1}},
                                                     {56, {7}},
                                                     {84, "01 00 0500 40000000"_hex},
                                                     {96, {0b1011}},
                                                     {100, "ba ff 01"_hex},
                                                     {148, "020000000001 95 c4 09000000 1000 0204"_hex},
                                                     {164, {1}},
                                                     {182, {0xFE}}}));
  const Dictionary expected{
      {"RSSI", {}},          {"PER_CORE_RSSI", Array{0, -60}}, {"RXBEACONFRMS", {}},       {"TXFWRETRANS", 7},
      {"QBSS_STA_COUNT", 5}, {"QBSS_CHAN_UTIL", 64},           {"DIRECTED_NETWORK", true}, {"INTERNET_ACCESS", {}}};
  for (const auto& [key, value] : expected) EXPECT_EQ(quality[key], value) << key.description();
  EXPECT_EQ(quality["CCA_STATS"]["CCA_INTERFERENCE_WAKE"], -2);
  EXPECT_EQ(quality["ROAM_STATE"]["RSSI"], -70);
  const auto cache = quality["ROAM_STATE"]["ROAM_CACHE"].as<Array>().value_or(Array{});
  ASSERT_EQ(cache.size(), 3U);
  EXPECT_EQ(cache[2], (Dictionary{{"BSSID", "2:0:0:0:0:1"},
                                  {"CHANNEL", 149},
                                  {"RSSI", -60},
                                  {"AGE", 9},
                                  {"QBSS_CHAN_UTIL", 16},
                                  {"CHANNEL_FLAGS", 1026}}));
  EXPECT_EQ(decoded(138, ByteString(64))["ROAM_CACHE"], Value{});
}

TEST_F(Decoders, SteeringTakesAnySSIDThatFits) {
  const auto request =
      decoded(140, recordBytes(80, {{16, {149}}, {24, {32}}, {28, ByteString(32, 'n')}, {60, {9}}, {64, {1}}}));
  EXPECT_EQ(request, (Dictionary{{"P2P_BSS_STEERING_REQUEST_TYPE", 0},
                                 {"BSSID", "0:0:0:0:0:0"},
                                 {"CHANNEL", -107},
                                 {"CHANNEL_FLAGS", 0},
                                 {"SSID_STR", std::string(32, 'n')},
                                 {"P2P_BSS_STEERING_JOIN_TIMEOUT_IN_MS", 9},
                                 {"BAND_PREFERENCE", 4},
                                 {"ROAM_FLAGS", 0}}));
  EXPECT_EQ(decoded(140, recordBytes(76, {{24, {1}}, {28, {0xE9}}}))["SSID_STR"], "é");
  EXPECT_EQ(decoded(140, recordBytes(76, {{64, {2}}})).as<Dictionary>()->size(), 6U);
  EXPECT_EQ(decoded(140, recordBytes(76, {{24, {33}}})), Value{});
  EXPECT_EQ(decoded(140, ByteString(75)), Value{});
}

TEST_F(Decoders, OfActionFramesOnlyTransitionManagementIsRead) {
  EXPECT_EQ(decoded(143, "0a 07 01 05 1027 0f"_hex), (Dictionary{{"CATEGORY_CODE", 10},
                                                                 {"ACTION_CODE", 7},
                                                                 {"DIALOG_TOKEN", 1},
                                                                 {"PREF_CANDIDATE_INCLUDED", 1},
                                                                 {"ABRIDGED", 0},
                                                                 {"DISASSOC_IMMINENT", 1},
                                                                 {"BSS_TERM_INCLUDED", 0},
                                                                 {"ESS_TERM_INCLUDED", 0},
                                                                 {"DISASSOC_TIMEOUT", 10'000},
                                                                 {"VALIDITY_INTERVAL", 15}}));
  EXPECT_EQ(decoded(143, "0a 08 01 06 02"_hex)["BSS_TERM_DELAY"], 2);
  EXPECT_EQ(decoded(143, "04 07 01"_hex), Dictionary{});
  for (const auto& frame : {"04 07"_hex, "0a 07 01 05 1027"_hex, "0a 08 01 06"_hex, "0a 09 01 00 00 00 00"_hex}) {
    EXPECT_EQ(decoded(143, frame), Value{});
  }
}

TEST_F(Decoders, TextsStayWithinTheirFields) {
  EXPECT_EQ(decoded(86, recordBytes(76, {{12, bytes("a.log")}}))["NEARBY_LOG_TRIGER_FILE_NAME_KEY"], "a.log");
  EXPECT_EQ(decoded(86, ByteString(76, 0xFF)), Value{});

  EXPECT_EQ(decoded(179, recordBytes(264, {{0, {3}}})), (Dictionary{{"FENNEL_SOFT_ERROR_ANOMALY_MAP", 3}}));
  EXPECT_EQ(decoded(179, recordBytes(300, {{4, {2}}, {8, bytes("_xy")}}))["FENNEL_SOFT_ERROR_SERVICE_NAME"], "_x");
  for (const auto& record :
       {ByteString(263), recordBytes(300, {{4, {0, 1}}}), recordBytes(264, {{4, {1}}, {8, {0xFF}}})}) {
    EXPECT_EQ(decoded(179, record), Value{});
  }

  EXPECT_EQ(decoded(196, ByteString(260, 'r')), (Dictionary{{"DRIVER_BUGDROP_Reason", 0x72727272},
                                                            {"DRIVER_BUGDROP_Reason_String", std::string(256, 'r')}}));
  EXPECT_EQ(decoded(196, recordBytes(260, {{4, bytes("é")}})), Value{});

  EXPECT_EQ(decoded(201, "01000000 55534142 03000000"_hex),
            (Dictionary{{"P2P_CC_VERSION", 1}, {"P2P_CC_COUNTRY", "USAB"}, {"P2P_CC_FLAGS", 3}}));
  EXPECT_EQ(decoded(201, ByteString(11)), Value{});
  EXPECT_EQ(decoded(201, "01000000 ff000000 03000000"_hex), (Dictionary{{"P2P_CC_VERSION", 1}}));
  EXPECT_EQ(status, kM11NoMemoryErr);
}

TEST_F(Decoders, TheEndOfAJoinComesWithItsStatus) {
  Morvane80211StartMonitoringEvent(handle, rawValue(drvbus::Event::associationDone));
  Value network = Dictionary{{"SSID", bytes("Nowhere")}};
  EXPECT_EQ(Morvane80211Associate(handle, platform::borrowedRef(network), nullptr), kM11TimeoutErr);
  simulation.settle();
  EXPECT_EQ(std::exchange(status, 0), kM11TimeoutErr);

  radio.refuse({.status = errors::busy, .number = Request::associateResult, .times = 3});
  radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::associationDone);
  simulation.runFor(1s);
  EXPECT_EQ(std::exchange(status, 0), kM11TimeoutErr) << "the driver was busy for a moment";

  platform::SerialQueue{"joiner"}.async(
      [&] { Morvane80211Associate(handle, platform::borrowedRef(network), nullptr); });
  simulation.settle();
  radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::associationDone);
  simulation.settle();
  EXPECT_EQ(status, 0) << "an earlier join has ended, and this one still runs";
  simulation.runFor(1s);
  EXPECT_EQ(status, kM11TimeoutErr);
}

}  // namespace
}  // namespace wlanctl
