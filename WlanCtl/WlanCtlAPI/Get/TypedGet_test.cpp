#include <gtest/gtest.h>

#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/log/Log.h"
#include "platform/value/PropertyList.h"
#include "testing/BoundLibrary.h"

namespace wlanctl {
namespace {

using namespace platform;
using Patches = std::vector<BoundLibrary::Patch>;

const standins::radio::Network home{"home", {2, 0, 0x5E, 0xA, 0x45, 0xE6}, 36};

/// On both paths to the driver.
class TypedGet : public testing::TestWithParam<bool>, public BoundLibrary {
 protected:
  TypedGet() : BoundLibrary{{.prefersUserClient = GetParam(), .networks = {home}}} {}

  std::int32_t get(std::int32_t type, Value& into) { return Morvane80211Get(handle, type, 0, borrowedRef(into), 8); }
  Value got(std::int32_t type, Value into = Dictionary{}) {
    EXPECT_EQ(get(type, into), 0) << type;
    return into;
  }
  ByteString lastRecord() { return radio.requests().back().data; }
};
INSTANTIATE_TEST_SUITE_P(Paths, TypedGet, testing::Bool());

TEST_P(TypedGet, ReadsTheLinkOfTheVirtualRadio) {
  ASSERT_EQ(radio.join("home"), 0);
  EXPECT_EQ(got(MORVANE80211_IOC_SSID, ByteString{'>'}), Value{asBytes(">home")});
  EXPECT_EQ(got(MORVANE80211_IOC_BSSID, ""), "2:0:5e:a:45:e6");
  EXPECT_EQ(got(MORVANE80211_IOC_COUNTRY_CODE, ""), "US");
  EXPECT_EQ(got(MORVANE80211_IOC_CHANNEL, Dictionary{{"CHANNEL", 1}})["CHANNEL"], 36);
  EXPECT_EQ(got(MORVANE80211_IOC_PHY_MODE, Dictionary{{"PHYMODE_ACTIVE", 1}})["PHYMODE_ACTIVE"], 1);
  EXPECT_EQ(got(MORVANE80211_IOC_LQM_SUMMARY)["LQM_SUMMARY_RSSI"], -55);
  EXPECT_EQ(got(MORVANE80211_IOC_SUPPORTED_CHANNELS, Array{}).get<Array>()->back()["SUP_CHANNEL"], 229);

  platform::MACAddress address{};
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_BSSID, 0, address.data(), 6), 0);
  EXPECT_EQ(address, home.bssid);
  std::int32_t rate = 0;
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_RATE, 0, &rate, 4), 0);
  EXPECT_EQ(rate, 65);
}

TEST_P(TypedGet, ReadsTheDumpsAndTheLegendOfTheVirtualRadio) {
  EXPECT_EQ(got(MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP), Dictionary{});
  radio.reset();
  EXPECT_TRUE(asText(*got(MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP)[0].get<ByteString>()).starts_with("Chip reset"));
  EXPECT_EQ(got(MORVANE80211_IOC_LQM_METRICS_RUINLOG_DATA)[2].get<ByteString>()->size(), 98'304U);
  EXPECT_EQ(got(MORVANE80211_IOC_LQM_RING_BUFFER_DATA)[2].get<ByteString>()->size(), 98'304U);

  drvbus::morvane80211_ctp_legend_query_t query{};
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_CTP_LEGEND, 0, &query, sizeof query),
            platform::kernel::messageTooLarge)
      << "the whole legend does not fit into one reply";
  platform::setFixedFieldText(query.group.is, "No such group");
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_CTP_LEGEND, 0, &query, sizeof query), 0);
  EXPECT_EQ(parsePropertyList(asText(query.reply).substr(0, query.replyLength)), Value{Array{}});
}

TEST_P(TypedGet, ConvertsRecords) {
  const struct {
    std::int32_t type;
    Patches answer;
    Value expected;
  } cases[] = {
      {MORVANE80211_IOC_CARD_CAPABILITIES, {{0, {1}}, {12, {0x81}}}, Array{0, 96}},
      {MORVANE80211_IOC_POWER, {{4, {9}}, {8, {1}}, {20, {4}}}, Array{1, 0, 0, 4}},
      {MORVANE80211_IOC_STATION_LIST,
       {{4, {1}}, {12, {2, 0, 0, 0, 0, 0xB}}, {20, {0xC4, 0xFF, 0xFF, 0xFF}}},
       Array{Dictionary{{"STATION_MAC", "2:0:0:0:0:b"}, {"STATION_RSSI", -60}}}},
      {MORVANE80211_IOC_INTERRUPT_STATS,
       {{8, {'r', 'x'}}, {72, {7}}, {9224, {1}}},
       Array{Dictionary{{"DESC", "rx"}, {"COUNT", 7}}}},
      {MORVANE80211_IOC_AUTH_TYPE, {{12, {3}}}, Dictionary{{"AUTH_LOWER", 0}, {"AUTH_UPPER_EXT", 3}}},
      {MORVANE80211_IOC_RSSI, {{4, {1}}, {12, {5}}, {28, {6}}}, Dictionary{{"RSSI_UNIT", 0}, {"RSSI_CTL_AGR", 5}}},
      {MORVANE80211_IOC_NOISE,
       {{4, {2}}, {8, {1}}, {12, {2}}, {16, {3}}, {28, {4}}, {32, {5}}, {48, {6}}},
       Dictionary{{"NOISE_UNIT", 1},
                  {"NOISE_CTL_LIST", Array{2, 3}},
                  {"NOISE_CTL_AGR", 4},
                  {"NOISE_EXT_LIST", Array{5, 0}},
                  {"NOISE_EXT_AGR", 6}}},
      {MORVANE80211_IOC_VENDOR_DBG_FLAGS, {{0, {4}}}, Dictionary{{"V_DBG_FLAG_P2P", true}}},
      {MORVANE80211_IOC_FACTORY_MODE,
       {{4, {1, 2, 0}}},
       Dictionary{
           {"FACTORY_MODE_POWER_SAVE", true}, {"FACTORY_MODE_COUNTRY_ADOPT", false}, {"FACTORY_MODE_ROAM", false}}},
      {MORVANE80211_IOC_OFFLOAD_ARP,
       {{4, {3}}, {8, {10, 0, 0, 2}}},
       Dictionary{{"ADDR_LIST", Array{ByteString{10, 0, 0, 2}}}}},
      {MORVANE80211_IOC_WOW_PARAMETERS,
       {{4, {0xC5}}, {12, {2, 0, 0, 0}}, {16, {0xDD, 5, 0, 0}}, {1520, {1, 0, 0, 0, 9}}, {15'057, {1}}},
       Dictionary{{"WOW_WAKE_CONDITIONS", Array{0, 2}},
                  {"WOW_ENABLE_LPAS", true},
                  {"WOW_ENABLE_CAPTIVE", false},
                  {"WOW_PATTERNS", Array{ByteString{9}}}}},
      {MORVANE80211_IOC_OFFLOAD_SCAN,
       {{4, {30}}, {20, {1}}, {24, {1, 0, 0, 0, 'a', 'b'}}, {600, {1}}, {608, {6, 0, 0, 0, 10}}},
       Dictionary{{"ACTIVE_DWELL_TIME", 30},
                  {"PASSIVE_DWELL_TIME", 0},
                  {"MAX_SCAN_CYCLES", 0},
                  {"SCAN_CYCLE_REST_TIME", 0},
                  {"SSID_LIST", Array{ByteString{'a'}}},
                  {"CHANNEL_LIST", Array{Dictionary{{"CHANNEL", 6}, {"CHANNEL_FLAGS", 10}}}}}},
  };
  for (const auto& [type, patches, expected] : cases) {
    answer(type, patches);
    EXPECT_EQ(got(type, expected.get<Array>() ? Value{Array{}} : Value{Dictionary{}}), expected) << type;
  }
}

TEST_P(TypedGet, ConvertsLongRecords) {
  answer(MORVANE80211_IOC_POWER_DEBUG_INFO, {{488 + 484, {1}}, {976 + 68, {2}}, {1281, {0xFF}}});
  const auto power = got(MORVANE80211_IOC_POWER_DEBUG_INFO);
  EXPECT_EQ(power.get<Dictionary>()->size(), 136U);
  EXPECT_EQ(power["CACHED_REFERRED_6G_SCANS"], 1);
  EXPECT_EQ(power["INSTANT_SC_PM_DURATION"], 2);
  EXPECT_EQ(power["INSTANT_SCAN_MODE"], -1);

  answer(MORVANE80211_IOC_LQM_SUMMARY, {{152, {3}}, {160, {0xFF}}, {160 + 512, {'o', 'k'}}});
  const auto summary = got(MORVANE80211_IOC_LQM_SUMMARY);
  EXPECT_EQ(summary.get<Dictionary>()->size(), 24U);
  EXPECT_EQ(summary["LQM_SUMMARY_RX_RTS_UCAST"], 3);
  EXPECT_EQ(summary["LQM_SUMMARY_DBG_LOG_LIST"], Array{"ok"});

  answer(MORVANE80211_IOC_BACKGROUND_SCAN, {{16, {1, 0, 0, 0, 0xE9}}, {68, {0xFF, 0xFF}}});
  const auto scan = got(MORVANE80211_IOC_BACKGROUND_SCAN);
  EXPECT_TRUE(scan["BSSID"].isNull());
  EXPECT_EQ(scan["SSID_STR"], "é");
  EXPECT_EQ(scan["SCAN_CHANNELS"].get<Array>()->size(), 400U);
}

TEST_P(TypedGet, SendsTheArgumentsOfItsDictionary) {
  answer(MORVANE80211_IOC_STA_IE_LIST, {{12, {2, 0}}, {16, {7, 8, 9}}});
  EXPECT_EQ(got(MORVANE80211_IOC_STA_IE_LIST, Dictionary{{"STA_MAC", "2:0:0:0:0:b"}})["STA_IE_LIST"],
            (ByteString{7, 8}));
  EXPECT_EQ(asText(lastRecord()).substr(0, 16), asText(ByteString{1, 0, 0, 0, 2, 0, 0, 0, 0, 0xB, 0, 0, 0, 4, 0, 0}));

  answer(MORVANE80211_IOC_IE, {{16, {2, 0, 0, 0, 5, 6}}});
  EXPECT_EQ(got(MORVANE80211_IOC_IE, Dictionary{{"CUSTOM_IE_DATA", ByteString{5}}})["CUSTOM_IE_DATA"],
            (ByteString{5, 6}));
  EXPECT_EQ(asText(lastRecord()).substr(12, 9), asText(ByteString{1, 0, 0, 0, 0, 8, 0, 0, 5}));
}

TEST_P(TypedGet, TellsTheDriverItsRoomForWakePatterns) {
  Value parameters = Dictionary{};
  Morvane80211Get(handle, MORVANE80211_IOC_WOW_PARAMETERS, 0, borrowedRef(parameters), 8);
  const auto record = radio.requests().back().data;
  const auto wordAt = [&](std::size_t offset) { return loadPrefix<std::uint32_t>(ByteView{record}.subspan(offset)); };
  ASSERT_EQ(record.size(), 15'064U);
  EXPECT_EQ(wordAt(12), 10U);
  EXPECT_EQ(wordAt(16), 1500U);
  EXPECT_EQ(wordAt(16 + 9 * 1504), 1500U);
}

TEST_P(TypedGet, RoamProfilesTakeTheBoostOfTheirBand) {
  removeCapability(drvbus::Capability::band6GHz);
  answer(MORVANE80211_IOC_ROAM_PROFILE, {{8, {9}}, {12 + 7, {127, 20, 1, 2, 3, 4}}});
  const auto profiles = got(MORVANE80211_IOC_ROAM_PROFILE, Dictionary{{"ROAM_PROF_BAND", 2}});
  EXPECT_EQ(lastRecord()[4], 2);
  EXPECT_EQ(profiles["ROAM_PROF_NUM"], 9);
  ASSERT_EQ(profiles["ROAM_PROF"].get<Array>()->size(), 4U);
  const auto& first = profiles["ROAM_PROF"].get<Array>()->front();
  EXPECT_EQ(first["ROAM_PROF_RSSI_BOOST_THRESH"], 127);
  EXPECT_EQ(first["ROAM_PROF_RSSI_BOOST_THRESH_2G"], 1);
  EXPECT_EQ(first["ROAM_PROF_RSSI_BOOST_DELTA_2G"], 20);
  EXPECT_EQ(first["ROAM_PROF_RSSI_BOOST_DELTA_5G"], 4);
  EXPECT_TRUE(first["ROAM_PROF_RSSI_BOOST_DELTA_6G"].isNull());
}

TEST_P(TypedGet, CoexistenceProfilesDependOnTheirVersion) {
  for (const std::uint8_t version : {1, 3}) {
    answer(MORVANE80211_IOC_BTCOEX_PROFILE, {{0, {version, 0, 0, 9}}, {18, {7, 8, 1, 2, 3, 4}}});
    const auto profile = got(MORVANE80211_IOC_BTCOEX_PROFILE, Dictionary{{"UCM_PROFILE_INDEX", 3}});
    EXPECT_EQ(lastRecord()[4], 3);
    EXPECT_EQ(profile["UCM_TX_PWR_WL_LO_HI_RSSI_THRESH"], 7);
    EXPECT_EQ(profile["UCM_HYBRID_ANT_CORE_CONFIG"], version == 3 ? Value{8} : Value{});
    const auto& chains = *profile["UCM_CHAIN_ATTR"].get<Array>();
    ASSERT_EQ(chains.size(), 5U);
    EXPECT_EQ(chains[0]["UCM_DESENSE_LEVEL"], version == 1 ? Value{1} : Value{});
    EXPECT_EQ(chains[0]["UCM_DESENSE_WEAK_RSSI"], version == 3 ? Value{3} : Value{});
    EXPECT_EQ(chains[0]["UCM_ACK_PWR_STRONG_RSSI"], 4);
  }
}

TEST_P(TypedGet, KeepsWhatCameBeforeAFaultInTheRecord) {
  const struct {
    std::int32_t type;
    Patches answer;
    std::int32_t status;
    Dictionary kept;
  } cases[] = {
      {MORVANE80211_IOC_RSSI, {}, kM11UnknownErr, {{"RSSI_UNIT", 0}}},
      {MORVANE80211_IOC_TRAP_INFO, {{8, {5}}, {14, {1, 2}}}, kM11ParamErr, {{"TRAP_SEQUENECE_NUM", 5}}},
      {MORVANE80211_IOC_TRAP_INFO,
       {{14, {18, 0, 3, 8, 1, 9, 9, 9, 2, 9, 9, 9, 4, 6}}},
       kM11ParamErr,
       {{"TRAP_SEQUENECE_NUM", 0}, {3, Array{1, 2}}}},
      {MORVANE80211_IOC_TRAP_INFO, {{14, {5, 0, 3, 4}}}, kM11ParamErr, {{"TRAP_SEQUENECE_NUM", 0}}},
      {MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP,
       {{4, {1, 0, 0, 0, 1, 0, 0, 0, 7, 2, 0, 0, 0, 1}}},
       kM11ParamErr,
       {{1, ByteString{7}}}},
      {MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP, {{8, {0xC9, 0x0F}}}, kM11ParamErr, {}},
      {MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP, {{4, {1, 0, 0, 0, 0xFC, 0xFF, 0xFF, 0xFF}}}, kM11ParamErr, {}},
  };
  for (const auto& [type, patches, status, kept] : cases) {
    answer(type, patches);
    Value into = Dictionary{{"MORVANE80211KEY_TELEM_TRAP_TYPE", 1}};
    EXPECT_EQ(get(type, into), status) << type;
    into.get<Dictionary>()->remove("MORVANE80211KEY_TELEM_TRAP_TYPE");
    EXPECT_EQ(into, kept);
  }
}

TEST_P(TypedGet, FillsTheCallersMemory) {
  answer(MORVANE80211_IOC_LAST_BCAST_SCAN_TIME, {{4, {3, 0, 0, 0, 0x00, 0x65, 0xCD, 0x1D}}});
  double time = 0;
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_LAST_BCAST_SCAN_TIME, 0, &time, 8), 0);
  EXPECT_EQ(time, 3.5);

  answer(MORVANE80211_IOC_TXPOWER, {{8, {17}}});
  std::int32_t power = 0;
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_TXPOWER, 0, &power, 4), 0);
  EXPECT_EQ(power, 17);

  answer(MORVANE80211_IOC_HW_ADDR, {{11, {1}}});
  ByteString buffer(13, 9);
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_HW_ADDR, 0, buffer.data(), 13), 0);
  EXPECT_EQ(buffer, (ByteString{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 9}));
}

TEST_P(TypedGet, PassesNANTypesOn) {
  const auto type = rawValue(drvbus::Request::nanEnable);
  answer(type, {{0, {1}}});
  std::int32_t isEnabled = 0;
  EXPECT_EQ(Morvane80211Get(handle, type, 0, &isEnabled, 4), 0);
  EXPECT_EQ(isEnabled, 1);
}

TEST_P(TypedGet, RefusesBadArgumentsWithoutARequest) {
  ByteString buffer(14'000);
  const std::array<std::int32_t, 3> sizes[] = {
      {MORVANE80211_IOC_RATE, 8, kM11ParamErr},
      {MORVANE80211_IOC_TXPOWER, 8, kM11NotSupportedErr},
      {MORVANE80211_IOC_CHANNEL, 0, kM11NotSupportedErr},
      {MORVANE80211_IOC_LINK_CHANGED_EVENT_DATA, 33, kM11ParamErr},
      {MORVANE80211_IOC_CHIP_POWER_RANGE, 51, kM11ParamErr},
      {MORVANE80211_IOC_HW_ADDR, 11, kM11ParamErr},
      {MORVANE80211_IOC_BEACON_INFO, 1023, kM11ParamErr},
      {MORVANE80211_CTP_LEGEND, 14'000, kM11ParamErr},
      {999, 8, kM11NotSupportedErr},
  };
  for (const auto& [type, size, status] : sizes)
    EXPECT_EQ(Morvane80211Get(handle, type, 0, buffer.data(), size), status);

  std::tuple<std::int32_t, Value, bool> values[] = {
      {MORVANE80211_IOC_SSID, Dictionary{}, true},
      {MORVANE80211_IOC_CHANNEL, Array{}, true},
      {MORVANE80211_IOC_PHY_SUB_MODE, Dictionary{{"MODE", "1"}}, true},
      {MORVANE80211_IOC_ROAM_PROFILE, Dictionary{{"ROAM_PROF_BAND", 6}}, true},
      {MORVANE80211_IOC_BTCOEX_PROFILE, Dictionary{{"UCM_PROFILE_INDEX", 10}}, true},
      {MORVANE80211_IOC_STA_STATS, Dictionary{{"STATION_MAC", "nobody"}}, false},
      {MORVANE80211_IOC_IE, Dictionary{{"CUSTOM_IE_DATA", ByteString(2049)}}, false},
  };
  for (auto& [type, value, isLogged] : values) {
    const LogCapture log;
    EXPECT_EQ(get(type, value), kM11ParamErr) << type;
    EXPECT_EQ(log.contains("return -3900/0xfffff0c4"), isLogged) << type;
  }
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_RATE, 0, nullptr, 4), kM11ParamErr);
  EXPECT_TRUE(radio.requests().empty());
}

TEST_P(TypedGet, WritesNothingBeyondTheSizeOfTheCallersMemory) {
  constexpr std::uint32_t size = 3;  // No type has an answer that is so short.
  ByteString memory(300'000, 0x5A);
  for (std::int32_t type = -1; type <= 425; ++type) {
    answer(type, {{0, ByteString(16, 0xFF)}});
    // The types that take a container find a null value, and refuse it.
    new (memory.data()) Value;
    const auto before = memory;
    Morvane80211Get(handle, type, 0, memory.data(), size);
    EXPECT_TRUE(std::ranges::equal(ByteView{memory}.subspan(size), ByteView{before}.subspan(size))) << type;
  }
}

TEST_P(TypedGet, MapsTheErrorsOfTheDriverButNotForEveryType) {
  for (const auto& [error, status] : {std::pair{102, -3903}, {6, -3903}, {22, -3900}, {16, 16}, {61, 61}}) {
    radio.refuse({.status = error, .times = 3});
    Value into = Dictionary{};
    EXPECT_EQ(get(MORVANE80211_IOC_PHY_MODE, into), status);
    EXPECT_EQ(get(MORVANE80211_IOC_LQM_SUMMARY, into), error);
    EXPECT_EQ(into, Dictionary{});
    char command[] = "ver";
    EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_CARD_SPECIFIC, 0, command, sizeof command), error);
  }
}

}  // namespace
}  // namespace wlanctl
