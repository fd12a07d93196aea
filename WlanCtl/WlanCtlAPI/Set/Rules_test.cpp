#include "WlanCtl/WlanCtlAPI/Fields/ProfileFields.h"
#include "testing/TypedSetTest.h"

namespace wlanctl {
namespace {

using testing::ElementsAre;

using SetRecords = TypedSetTest;

/// Each key with its place in the list, from 1.
Dictionary numbered(std::string_view prefix, std::initializer_list<std::string_view> keys) {
  Dictionary dictionary;
  for (const auto key : keys) dictionary.set(fmt::format("{}{}", prefix, key), dictionary.size() + 1);
  return dictionary;
}

TEST_F(SetRecords, RoamGoesToAChannelOrABand) {
  constexpr auto type = MORVANE80211_IOC_ROAM;
  const Dictionary target{{"BSSID", "010203040506"_hex}};
  expectAccepted({
      {type, Dictionary{{"BSSID", "1:2:3:4:5:6"}, {"BAND_FOR_CHANNEL", 2}, {"ROAM_FLAGS", 9}},
       "01000000 00000000 010203040506 0000 09000000"_hex},
      {type, with(target, {{"CHANNEL", 149}, {"BAND_FOR_CHANNEL", 2}}),
       "01000000 01020095 010203040506 0000 00000000"_hex},
      {type, with(target, {{"CHANNEL", 0}, {"BAND_PREFERENCE", 4}}),
       "01000000 00000104 010203040506 0000 00000000"_hex},
  });
  expectRefused({
      {type, {}},
      {type, Dictionary{}},
      {type, Dictionary{{"BSSID", "0102030405"_hex}}},
      {type, with(target, {{"CHANNEL", 36}, {"BAND_PREFERENCE", 2}})},
      {type, with(target, {{"BAND_PREFERENCE", 5}})},
  });
  EXPECT_EQ(log.count("Invalid config. Contains both channel and band. Exiting!"), 1U);
  EXPECT_EQ(log.count("Invalid band in setRoam :5"), 1U);
}

TEST_F(SetRecords, RoamProfilesRepeatTheBoostOfTheirBand) {
  radio.configure([](auto& configuration) { std::erase(configuration.capabilities, drvbus::Capability{94}); });
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  constexpr auto type = MORVANE80211_IOC_ROAM_PROFILE;
  const auto profile =
      numbered("ROAM_PROF_",
               {"ROAM_FLAGS", "ROAM_TRIGGER", "RSSI_LOWER", "ROAM_DELTA", "RSSI_BOOST_THRESH_2G", "RSSI_BOOST_DELTA_2G",
                "RSSI_BOOST_THRESH_5G", "RSSI_BOOST_DELTA_5G", "RSSI_BOOST_THRESH_6G", "RSSI_BOOST_DELTA_6G", "NFSCAN",
                "FULLSCAN_PERIOD", "INIT_SCAN_PERIOD", "BACKOFF_MULTIPLIER", "MAX_SCAN_PERIOD"});
  const Dictionary two{{"ROAM_PROF_BAND", 4}, {"ROAM_PROF_NUM", 2}, {"ROAM_PROF", Array(3, profile)}};
  const auto slot = "01000000 020304 0708 05060708 0000 00 0b00 0c00 0d00 0e00 0f00"_hex;
  expectAccepted({{type, two, recordBytes(124, {{0, "01000000 04000000 02"_hex}, {12, slot}, {40, slot}})}});
  expectRefused({
      {type, with(two, {{"ROAM_PROF_BAND", 6}})},
      {type, with(two, {{"ROAM_PROF_NUM", 4}})},
      {type, with(two, {{"ROAM_PROF_NUM", 5}, {"ROAM_PROF", Array(5, profile)}})},
  });

  radio.configure([](auto& configuration) { configuration.capabilities.push_back(drvbus::Capability{94}); });
  ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
  expectAccepted({{type, with(two, {{"ROAM_PROF_BAND", 2}, {"ROAM_PROF_NUM", 1}}),
                   recordBytes(124, {{0, "01000000 02000000 01"_hex},
                                     {12, "01000000 020304 0506 05060708 090a 00 0b00 0c00 0d00 0e00 0f00"_hex}})}});
  driverStatus = errors::operationNotSupported;
  EXPECT_EQ(set(type, two), 102);
}

TEST_F(SetRecords, CoexistenceManagerProfileDependsOnItsVersion) {
  constexpr auto type = MORVANE80211_IOC_BTCOEX_PROFILE;
  const auto chain =
      numbered("UCM_", {"DESENSE_LEVEL", "DESENSE_STRONG_RSSI", "DESENSE_WEAK_RSSI", "ACK_PWR_STRONG_RSSI",
                        "ACK_PWR_WEAK_RSSI", "TX_PWR_STRONG_RSSI", "TX_PWR_WEAK_RSSI"});
  Dictionary profile;
  for (const auto& field : ucm_profile::commonFields) profile.set(field.key, 1);
  const platform::BytesAt common{4, ByteString(15, 1)};
  expectAccepted({
      {type, with(profile, {{"UCM_CHAIN_ATTR", Array{chain}}}),
       recordBytes(56, {{0, "0100 00 01"_hex}, common, {20, "01000004050607"_hex}})},
      {type,
       with(profile, {{"UCM_VERSION", 3}, {"UCM_HYBRID_ANT_CORE_CONFIG", 9}, {"UCM_CHAIN_ATTR", Array(2, chain)}}),
       recordBytes(56, {{0, "0300 00 02"_hex}, common, {19, "09 00020304050607 00020304050607"_hex}})},
  });
  expectRefused({
      {type, with(profile, {{"UCM_VERSION", 2}})},
      {type, with(profile, {{"UCM_CHAIN_ATTR", Array(6, chain)}})},
      {type, with(profile, {{"UCM_CHAIN_ATTR", Array(1)}}), logged, kM11NoMemoryErr},
  });
}

TEST_F(SetRecords, CoexistenceProfilesCutTheirCountsToTheRoom) {
  constexpr auto type = MORVANE80211_IOC_BTCOEX_PROFILES;
  const auto profile =
      with(numbered("BTC_PROF_", {"MODE", "DESENSE", "DESENSE_LEVEL", "DESENSE_THRESH_HIGH", "DESENSE_THRESH_LOW",
                                  "WLRSSI_THRESH", "WLRSSI_HYST", "BTRSSI_THRESH", "BTRSSI_HYST"}),
           {{"BTC_PROF_NUM_CHAINS", -1},
            {"BTC_PROF_CHAIN_ACK_ARRAY", Array(7, 10)},
            {"BTC_PROF_CHAIN_POWER_OFFSET_ARRAY", Array(4, -1)},
            {"BTC_PROF_NUM_DESENSE_LEVELS", 1},
            {"BTC_PROF_SISO_RESP_EN_ARRAY", Array(2, 11)},
            {"BTC_PROF_MAX_SISO_RESP_POWER_ARRAY", Array{12}}});
  const Dictionary one{{"BTC_PROF_BAND", 12}, {"BTC_PROF_NUM", 1}, {"BTC_PROF_PROFILES", Array{profile}}};
  expectAccepted({{type, one,
                   recordBytes(572, {{0, "01000000 0c000000 01000000 01000000 02000000 03000000 04000000 05000000"_hex},
                                     {32, "04000000 0a000000 0a000000 0a000000 0a000000"_hex},
                                     {52, ByteString(16, 0xff)},
                                     {68, "06000000 07000000 08000000 09000000 01000000 0b"_hex},
                                     {120, "0c"_hex}})}});
  expectRefused({
      {type, with(one, {{"BTC_PROF_BAND", 6}})},
      {type, with(one, {{"BTC_PROF_NUM", 2}})},
      {type, with(one, {{"BTC_PROF_PROFILES", Array{with(profile, {{"BTC_PROF_NUM_DESENSE_LEVELS", 2}})}}})},
  });
}

TEST_F(SetRecords, LinkQualityConfigurationIsLenientAboutLevelsOnly) {
  constexpr auto type = MORVANE80211_IOC_LQM_CONFIG;
  const auto configuration = with(numbered("LQM_", {"UPDATE_INTERVAL", "RSSI_UPDATE_INTERVAL",
                                                    "CHAN_QUAL_UPDATE_INTERVAL", "GOOD_RSSI_THRESH", "CCA_HYSTERISIS"}),
                                  {{"LQM_RSSI_LEVELS", Array{-1, "x", 3, 4, 5, 6, 7, 8}}, {"LQM_CCA_BOUNDS", Array{}}});
  expectAccepted(
      {{type, configuration, recordBytes(36, {{0, "01000000 01000000 02000000 03000000 04 ff000304050607 05"_hex}})}});
  expectRefused({
      {type, with(configuration, {{"LQM_CCA_BOUNDS", Array{1, "x"}}})},
      {type, with(configuration, {{"LQM_RSSI_LEVELS", Array(1)}})},
  });
}

TEST_F(SetRecords, OffloadScanSkipsBadNamesAndCutsItsLists) {
  constexpr auto type = MORVANE80211_IOC_OFFLOAD_SCAN;
  Array names(20, "6869"_hex);
  names[1] = ByteString(33);
  const Array channels(401, Dictionary{{"CHANNEL", 6}, {"CHANNEL_FLAGS", 10}});
  auto record = recordBytes(5404, {{0, "01000000 00000000 6e"_hex}, {20, "10"_hex}, {600, "9001"_hex}});
  for (int slot = 0; slot < 16; ++slot) std::ranges::copy("02000000 6869"_hex, &record[24 + slot * 36]);
  for (int slot = 0; slot < 400; ++slot) std::ranges::copy("06000000 0a"_hex, &record[608 + slot * 12]);

  expectAccepted(
      {{type, Dictionary{{"PASSIVE_DWELL_TIME", 110}, {"SSID_LIST", names}, {"CHANNEL_LIST", channels}}, record}});
  EXPECT_TRUE(log.contains("Index[  1], Invalid SSID length[33] ... skipping"));
  expectRefused({{type, Dictionary{{"CHANNEL_LIST", Array{Dictionary{{"CHANNEL", 6}}}}}, quiet}});
}

TEST_F(SetRecords, BackgroundScanTakesTheParametersOfAScan) {
  constexpr auto type = MORVANE80211_IOC_BACKGROUND_SCAN;
  ASSERT_EQ(set(type, Dictionary{{"SSID_STR", "home"}}), 0);
  EXPECT_EQ(sent.at(0).record.size(), 5456U);
  EXPECT_THAT(std::string{platform::asText(sent[0].record)}, testing::HasSubstr("home"));
  expectRefused({{type, Dictionary{{"SSID_STR", 1}}}});
}

TEST_F(SetRecords, WakeParameters) {
  constexpr auto type = MORVANE80211_IOC_WOW_PARAMETERS;
  expectAccepted({{type,
                   Dictionary{{"WOW_WAKE_CONDITIONS", Array{0, 5}},
                              {"WOW_PATTERNS", Array{ByteString(1500, 7), "aabb"_hex}},
                              {"WOW_ENABLE_CAPTIVE", true}},
                   recordBytes(15'064, {{0, "01000000 21000000 00000000 02000000 dc050000"_hex},
                                        {20, ByteString(1500, 7)},
                                        {1520, "02000000 aabb"_hex},
                                        {15'060, "01"_hex}})}});
  expectRefused({
      {type, Dictionary{{"WOW_WAKE_CONDITIONS", Array{6}}}, quiet},
      {type, Dictionary{{"WOW_WAKE_CONDITIONS", Array(7, 0)}}, quiet},
      {type, Dictionary{{"WOW_PATTERNS", Array{ByteString(1501)}}}, quiet},
      {type, Dictionary{{"WOW_PATTERNS", Array(11, "00"_hex)}}, quiet},
  });
}

TEST_F(SetRecords, LeakyAccessPointsCountTheNameInBytes) {
  constexpr auto type = MORVANE80211_IOC_LEAKY_AP_SSID_STATS;
  const Dictionary entry{{"LEAKY_AP_BSSID", "1:2:3:4:5:6"}, {"LEAKY_AP_LEARNED_DATA", ByteString(72, 9)}};
  const auto learned = [](Array entries) {
    return Dictionary{{"LEAKY_AP_SSID", "é"}, {"LEAKY_AP_LEARNED_DATA_ARRAY", std::move(entries)}};
  };
  auto record = recordBytes(1244, {{0, "02000000 02000000 c3a9"_hex}, {40, "0a"_hex}});
  for (int index = 0; index < 10; ++index) {
    std::ranges::copy("010203040506"_hex, &record[84 + 120 * index]);
    std::fill_n(&record[92 + 120 * index], 72, 9);
  }
  expectAccepted({{type, learned(Array(11, entry)), record}});
  expectRefused({
      {type, Dictionary{{"LEAKY_AP_SSID", ""}}},
      {type, Dictionary{{"LEAKY_AP_SSID", std::string(32, 'a')}}},
      {type, learned({with(entry, {{"LEAKY_AP_LEARNED_DATA", ByteString(71)}})})},
      {type, learned({with(entry, {{"LEAKY_AP_BSSID", "x"}})}), logged, kM11NoMemoryErr},
  });
}

TEST_F(SetRecords, ReasonsMayFillTheirField) {
  constexpr auto reset = MORVANE80211_IOC_RESET_CHIP, reassociate = MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE;
  expectAccepted({
      {reset, {}, recordBytes(132, {{0, "01"_hex}})},
      {reset, Dictionary{{"CHIP_RESET_TRIGGER", std::string(127, 'r') + "€"}},
       recordBytes(132, {{0, "01"_hex}, {4, ByteString(127, 'r')}, {131, textBytes("?")}})},
      {reassociate, Dictionary{{"REASSOC_LS_TRIGGER", "stall"}},
       recordBytes(68, {{0, "01"_hex}, {4, textBytes("stall")}})},
  });
  expectRefused({
      {reset, Dictionary{{"CHIP_RESET_TRIGGER", std::string(129, 'r')}}, quiet},
      {reset, Dictionary{}, quiet},
      {reassociate, Dictionary{{"REASSOC_LS_TRIGGER", std::string(65, 'r')}}, quiet},
  });
  EXPECT_EQ(log.count("Validation failed... triggerString:rrr"), 1U);
}

TEST_F(SetRecords, TheRadioReassociatesOnlyWhileItIsJoined) {
  const auto reassociate = [&] {
    return Morvane80211Set(handle, MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE, 0, nullptr, 0);
  };
  EXPECT_EQ(reassociate(), errors::notConnected);
  radio.configure([](auto& configuration) { configuration.networks = {{.ssid = "home", .channel = 6}}; });
  ASSERT_EQ(radio.join("home"), 0);
  EXPECT_EQ(reassociate(), 0);
  EXPECT_EQ(log.count("Processed MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE"), 1U);
}

TEST_F(SetRecords, FennelServiceRequestIsAHeaderAndOneTLV) {
  constexpr auto type = MORVANE80211_IOC_FENNEL_PEER_SERVICE_REQUEST;
  const Dictionary request{{"service_type", 1}, {"service_delete", 5}, {"service_key", "aabbcc"_hex}};
  const auto response = with(request, {{"service_type", 2}, {"service_delete", 0}, {"service_value", "ee"_hex}});
  expectAccepted({
      {type, request, recordBytes(30, {{10, "01"_hex}, {16, "0a00 0000 01 0700 00000000 aabbcc"_hex}})},
      {type, response, recordBytes(33, {{16, "0d00 0000 02 0a00 0300 aabbcc 0100 0000 ee"_hex}})},
  });
  expectRefused({
      {type, with(response, {{"service_type", 3}}), quiet},
      {type, with(request, {{"service_type", 2}}), quiet},
      {type, with(request, {{"service_key", ByteString(65'529)}}), quiet},
  });
}

TEST_F(SetRecords, TrafficRegistrationHasThreeLayouts) {
  constexpr auto type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION;
  const auto address = "010203040506"_hex;
  const Dictionary older{{"FENNEL_TR_UID", "é"},     {"FENNEL_TR_IFNAME", "f0"}, {"FENNEL_TR_ADDR", address},
                         {"FENNEL_TR_ACTIVE", true}, {"FENNEL_TR_RT_FLAGS", 4},  {"FENNEL_TR_SEC_CHANNEL", 6}};
  const Dictionary peer{{"TR_PEER_ADDRESS", address}, {"TR_IFNAME", "f0"}, {"TR_APP_PEER_FLAGS", 8}};
  const auto nameless = with(peer, {{"TR_IFNAME", {}}});
  const auto registration = [](Array contexts) {
    return with(
        numbered("TR_", {"DESIRED_LATENCY", "DESIRED_BW", "SESSION_FLAGS", "METRICS_PORT"}),
        {{"TR_SRV_NAME", "é"}, {"TR_ACTIVE", true}, {"FENNEL_TR_CHANNEL", 149}, {"TR_PEER_CONTEXTS", contexts}});
  };
  const auto slot = recordBytes(28, {{0, "010203040506 6630"_hex}, {24, "08"_hex}});
  expectAccepted({
      {type, older,
       recordBytes(184, {{0, "01000000 010203040506 0000 00000000 c3a9"_hex},
                         {152, "6630"_hex},
                         {168, "01000000 04000000 0000 06"_hex}})},
      {type, registration({peer}),
       recordBytes(184, {{0, "01000000 010203040506 0000 02000000 c3a9"_hex},
                         {144, "01000000 02000000 6630"_hex},
                         {168, "01000000 03000000 9500 0000 04"_hex}})},
      {type, registration({peer, peer, nameless, peer}),
       recordBytes(512, {{0, "02000000 c3a9"_hex},
                         {36, "01000000 02000000 01000000 00000000 03"_hex},
                         {60, slot},
                         {88, slot},
                         {508, "95"_hex}})},
  });
  EXPECT_EQ(set(type, registration({nameless})), 0);
  expectRefused({
      {type, with(older, {{"FENNEL_TR_IFNAME", {}}})},
      {type, with(older, {{"FENNEL_TR_ADDR", "01"_hex}}), quiet},
      {type, registration({})},
      {type, registration(Array(17, peer))},
      {type, registration({peer, with(peer, {{"TR_PEER_ADDRESS", "01"_hex}})}), quiet},
  });
}

TEST_F(SetRecords, EncryptionTypeFollowsOnlyAnAcceptedKey) {
  constexpr auto type = MORVANE80211_IOC_FENNEL_ENCRYPTION_KEYS;
  const Dictionary station{{"STATION_MAC", "010203040506"_hex}};
  const auto keyRecord = [](std::uint8_t length) {
    return recordBytes(148, {{0, "01"_hex},
                             {4, {length}},
                             {8, "05000000 0000 0100"_hex},
                             {16, ByteString(length, 7)},
                             {92, "010203040506"_hex}});
  };
  intercept(220);
  EXPECT_EQ(set(type, with(station, {{"ENCRYPTION_KEY", ByteString(16, 7)}})), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{219, 0, keyRecord(16)}, Sent{220, 0, "01000000 05000000"_hex}));
  EXPECT_EQ(set(type, station), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{219, 0, keyRecord(0)}, Sent{220, 0, "01000000 00000000"_hex}));
  expectRefused({{type, with(station, {{"ENCRYPTION_KEY", ByteString(15)}})}});

  driverStatus = errors::busy;
  EXPECT_EQ(set(type, station), errors::busy);
  EXPECT_EQ(sent.size(), 1U);
}

TEST_F(SetRecords, RangingIdentifierIsTakenOnlyWhenSwitchedOn) {
  constexpr auto type = MORVANE80211_IOC_SET_RANGING_IDENTIFIER;
  const Dictionary token{{"RANGING_TOKEN_ID", std::string(30, 'a')}};
  EXPECT_EQ(set(type, token, 1), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{380, 1, "01000000 01000000 616161616161 0000"_hex}));
  EXPECT_EQ(set(type, Dictionary{{"RANGING_TOKEN_ID", "0102"_hex}}, 1), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{380, 1, "01000000 01000000 010200000000 0000"_hex}));
  EXPECT_EQ(set(type, {}, 1), kM11ParamErr);
  expectAccepted({{type, token, recordBytes(16, {{0, "01"_hex}})}, {type, {}, recordBytes(16, {{0, "01"_hex}})}});
}

TEST_F(SetRecords, SensingIsNotedOnceTheDriverHasAgreed) {
  constexpr auto enable = MORVANE80211_IOC_SENSING_ENABLE, disable = MORVANE80211_IOC_SENSING_DISABLE;
  constexpr auto addressKey = "SENSING_PARAMS_MATCH_MAC_ADDRESS";
  const Morvane80211Ref library = handle;
  const auto& isActive = library->sensingActive;
  expectAccepted({
      {enable, {}, recordBytes(28, {{0, "01"_hex}, {16, "01"_hex}})},
      {enable, Dictionary{{addressKey, "00:00:00:00:00:00"}}, recordBytes(28, {{0, "01"_hex}})},
      {enable,
       Dictionary{
           {"SENSING_PARAMS_TIMEOUT", "x"}, {"SENSING_PARAMS_NUMBER_OF_REPORTS", 3}, {addressKey, "1:2:3:4:5:6"}},
       "01000000 00000000 03000000 00000000 01000000 010203040506 0000"_hex},
  });
  driverStatus = errors::busy;
  EXPECT_EQ(set(disable), errors::busy);
  EXPECT_TRUE(isActive);
  driverStatus = 0;
  expectAccepted({{disable, {}, recordBytes(28, {{0, "01"_hex}})}});
  EXPECT_FALSE(isActive);
}

}  // namespace
}  // namespace wlanctl
