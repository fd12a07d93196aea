#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/value/PropertyList.h"
#include "testing/TypedSetTest.h"

namespace wlanctl {
namespace {

using platform::borrowedRef;
using testing::ElementsAre;

using Set = TypedSetTest;

TEST(SetRules, NoTypeHasTwoRows) {
  for (const auto rules :
       {plainRules(), stationRules(), roamingRules(), coexistenceRules(), fennelRules(), rangingRules(), nanRules()}) {
    for (const auto& rule : rules) EXPECT_EQ(findSetRule(Request{rule.type}), &rule) << rule.type;
  }
}

TEST_F(Set, RefusesMemoryThatIsSmallerThanItsRecord) {
  std::vector<std::pair<std::int32_t, std::uint32_t>> needs{{MORVANE80211_IOC_CIPHER_KEY, 148},
                                                            {MORVANE80211_IOC_SET_MAC_ADDRESS, 10}};
  for (const auto rules : {plainRules(), nanRules()}) {
    for (const auto& rule : rules) {
      if (rule.takes == Takes::integer) needs.emplace_back(rule.type, sizeof(std::int32_t));
      if (rule.takes == Takes::record) needs.emplace_back(rule.type, rule.record.length);
    }
  }
  for (const auto& [type, need] : needs) {
    ByteString memory(need);
    memory[0] = 1;
    EXPECT_EQ(setBytes(type, memory.data(), need), 0) << type;
    EXPECT_EQ(setBytes(type, memory.data(), need - 1), kM11ParamErr) << type;
    EXPECT_TRUE(sent.empty());
  }
}

TEST_F(Set, RefusesUnknownTypesAndUnusableHandles) {
  expectRefused({{10, {}, logged, kM11NotSupportedErr}, {500, {}, logged, kM11NotSupportedErr}});
  EXPECT_TRUE(log.contains("ifname['en0'] IOCTL type 500/'Error Invalid ioctl' return -3903/0xfffff0c1"));

  EXPECT_EQ(Morvane80211Set(LibraryHandle{}, MORVANE80211_IOC_DISASSOCIATE, 0, nullptr, 0), kM11ParamErr);
  EXPECT_EQ(Morvane80211Set(nullptr, MORVANE80211_IOC_DISASSOCIATE, 0, nullptr, 0), kM11ParamErr);
  EXPECT_TRUE(log.contains("ifname['INVALID'] IOCTL type 22"));
}

TEST_F(Set, MapsTheDriversErrorsOnBothPathsAndLogsThemForQuietTypesToo) {
  const std::pair<std::int32_t, std::int32_t> mappings[] = {{22, -3900}, {102, -3903}, {6, -3903}, {16, 16}, {61, 61}};
  for (const bool byUserClient : {true, false}) {
    radio.configure([&](auto& configuration) { configuration.prefersUserClient = byUserClient; });
    ASSERT_EQ(Morvane80211BindToInterface(handle, "en0"), 0);
    for (const auto& [error, status] : mappings) {
      driverStatus = error;
      const auto linesBefore = failureLines();
      EXPECT_EQ(set(MORVANE80211_IOC_RESET_CHIP), status);
      EXPECT_EQ(failureLines(), linesBefore + 1);
      EXPECT_EQ(setBytes(MORVANE80211_IOC_CARD_SPECIFIC, nullptr, 0), error);
    }
  }
}

TEST_F(Set, SendsIntegersAndTheCallersRecords) {
  std::int32_t number = 254;
  EXPECT_EQ(setBytes(MORVANE80211_IOC_PHY_MODE, &number, 4), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{14, 254, {}}));
  EXPECT_EQ(setBytes(MORVANE80211_IOC_PHY_MODE, &number, 8), kM11ParamErr);
  EXPECT_EQ(setBytes(MORVANE80211_IOC_PHY_MODE, nullptr, 4), kM11ParamErr);
  EXPECT_EQ(setBytes(MORVANE80211_IOC_TXPOWER, &number, 4), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{7, 0, "01000000 01000000 fe000000"_hex}));
  EXPECT_EQ(setBytes(MORVANE80211_IOC_TX_NSS, &number, 8), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{196, 0, "00000000 fe000000"_hex}));
  EXPECT_EQ(setBytes(MORVANE80211_IOC_TX_NSS, &number, 0), kM11ParamErr);
  for (auto streams : {0, 255}) EXPECT_EQ(setBytes(MORVANE80211_IOC_TX_NSS, &streams, 4), kM11ParamErr);

  auto record = "ffffffff 020304050607"_hex;
  EXPECT_EQ(setBytes(MORVANE80211_IOC_CARD_SPECIFIC, record.data(), 10, 7), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{-1, 7, record}));
  EXPECT_EQ(setBytes(MORVANE80211_IOC_SET_MAC_ADDRESS, record.data(), 10), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{368, 0, "01000000 020304050607 0000"_hex}));
  EXPECT_EQ(setBytes(MORVANE80211_IOC_CIPHER_KEY, record.data(), 10), kM11ParamErr);
  record.resize(148, 9);
  EXPECT_EQ(setBytes(MORVANE80211_IOC_CIPHER_KEY, record.data(), 148), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{3, 0, record}));

  EXPECT_EQ(set(MORVANE80211_IOC_HOST_AP_MODE), 0);
  EXPECT_THAT(sent, ElementsAre(Sent{25, 2, {}}));
}

TEST_F(Set, BuildsPlainRecords) {
  expectAccepted({
      {MORVANE80211_IOC_SSID, std::string(32, 'a'), ByteString(32, 'a')},
      {MORVANE80211_IOC_BSSID, "2:0:5e:a:45:E6", "02005e0a45e6"_hex},
      {MORVANE80211_IOC_COUNTRY_CODE, "DEU", "01000000 44450000"_hex},
      {MORVANE80211_IOC_COUNTRY_CODE, "ÖS", "01000000 00000000"_hex},
      {MORVANE80211_IOC_CHANNEL, Dictionary{{"CHANNEL", 14}}, "01000000 00000000 0e000000 0a000000"_hex},
      {MORVANE80211_IOC_CHANNEL, Dictionary{{"CHANNEL", 36}}, "01000000 00000000 24000000 12000000"_hex},
      {MORVANE80211_IOC_CHANNEL, Dictionary{{"CHANNEL", 36}, {"CHANNEL_FLAGS", 0}},
       "01000000 00000000 24000000 00000000"_hex},
      {MORVANE80211_IOC_DEAUTH, Dictionary{{"DEAUTH_REASON", 3}, {"DEAUTH_EA", "1:2:3:4:5:6"}},
       "01000000 03000000 010203040506 0000"_hex},
      {MORVANE80211_IOC_VENDOR_DBG_FLAGS, Dictionary{{"V_DBG_FLAG_P2P", true}}, "04"_hex},
      {MORVANE80211_IOC_LINK_QUAL_EVENT_PARAMS,
       Dictionary{
           {"LQ_RSSI_DIVISOR", 2}, {"LQ_TX_RATE_DIVISOR", 3}, {"LQ_EVENT_MIN_INTERVAL", 4}, {"LQ_HYSTERESIS", 5}},
       "01000000 02000000 03000000 04000000 00000000"_hex},
      {MORVANE80211_IOC_IE,
       Dictionary{{"CUSTOM_IE_FRAME_TYPE", 2},
                  {"CUSTOM_IE_ADD", true},
                  {"CUSTOM_IE_SIG_LEN", 3},
                  {"CUSTOM_IE_DATA", "dd00"_hex}},
       recordBytes(2068, {{0, "01000000 02000000 01000000 03000000 02000000 dd00"_hex}})},
      {MORVANE80211_IOC_DESENSE,
       Dictionary{{"DESENSE_2_4GHZ_ENABLE", 0}, {"DESENSE_5GHZ_ENABLE", 7}, {"DESENSE_5GHZ_LOW_RSSI", -70}},
       "01000000 02000000 0000 0000 baff 0000"_hex},
      {MORVANE80211_IOC_NANPS_SOFTAP_CSA, Dictionary{{"HostApEnabled", "yes"}}, "00"_hex},
      {MORVANE80211_IOC_FENNEL_NEARBY_LOG_TRIGGER,
       Dictionary{{"NEARBY_LOG_TRIGER_VER", 0}, {"NEARBY_LOG_TRIGER_UNIQUE_ID", 0x1234}}, "00000000 34120000"_hex},
      {MORVANE80211_IOC_POWER, Array{}, recordBytes(24, {{0, "01"_hex}})},
      {MORVANE80211_IOC_CHAIN_ACK, Array{"x", 5}, recordBytes(24, {{0, "01000000 02000000 00000000 05"_hex}})},
      {MORVANE80211_IOC_RATE_SET, Array{Dictionary{{"RATESET_RATE", 54}, {"RATESET_FLAGS", 2}}},
       recordBytes(188, {{0, "01000000 01000000 00000000 36000000 02"_hex}})},
      {MORVANE80211_IOC_MCS_INDEX_SET, Array{0, 9, 95}, recordBytes(16, {{0, "01000000 0102"_hex}, {15, "80"_hex}})},
      {MORVANE80211_IOC_LTE_RESTRICTED_CHANNELS, Array(63, 0x0101),
       recordBytes(136, {{0, "01"_hex}, {4, ByteString(126, 1)}, {132, "3f"_hex}})},
  });
}

TEST_F(Set, RefusesWhatDoesNotFitAPlainRecord) {
  expectRefused({
      {MORVANE80211_IOC_SSID, ""},
      {MORVANE80211_IOC_SSID, std::string(33, 'a')},
      {MORVANE80211_IOC_BSSID, "no address", logged, kM11NoMemoryErr},
      {MORVANE80211_IOC_BSSID, "02:00:5e:0a:45:e6:"},
      {MORVANE80211_IOC_DEAUTH, Dictionary{{"DEAUTH_REASON", 3}, {"DEAUTH_EA", "x"}}, logged, kM11NoMemoryErr},
      {MORVANE80211_IOC_CHANNEL, {}},
      {MORVANE80211_IOC_CHANNEL, Array{36}},
      {MORVANE80211_IOC_ROAM_THRESH, Dictionary{{"ROAM_THRESH_RSSI", -70}}, quiet},
      {MORVANE80211_IOC_OFFLOAD_ARP, Dictionary{{"ADDR_LIST", Array(2, "0a000001"_hex)}}, quiet},
      {MORVANE80211_IOC_FENNEL_NEARBY_LOG_TRIGGER,
       Dictionary{{"NEARBY_LOG_TRIGER_VER", 1}, {"NEARBY_LOG_TRIGER_UNIQUE_ID", 1}}},
      {MORVANE80211_IOC_POWER, Array(5, 1)},
      {MORVANE80211_IOC_POWER, Array{"x"}},
      {MORVANE80211_IOC_CHAIN_ACK, Array(5, 1), quiet},
      {MORVANE80211_IOC_MCS_INDEX_SET, Array{96}},
      {MORVANE80211_IOC_MCS_INDEX_SET, Array{-1}},
      {MORVANE80211_IOC_LTE_RESTRICTED_CHANNELS, Array(64, 1)},
  });
}

TEST_F(Set, CreatesAndDeletesAnInterfaceOfTheRadio) {
  Value request = Dictionary{{"VIRT_IF_ROLE", 9}, {"VIRT_IF_MAC", "020102030405"_hex}};
  ASSERT_EQ(Morvane80211Set(handle, MORVANE80211_IOC_VIRTUAL_IF_CREATE, 0, borrowedRef(request), 8), 0);
  EXPECT_EQ(request["VIRT_IF_NAME"], "nan0");
  EXPECT_EQ(Value{radio.address(standins::radio::Role::nan)}, request["VIRT_IF_MAC"]);

  EXPECT_EQ(Morvane80211Set(handle, MORVANE80211_IOC_VIRTUAL_IF_DELETE, 0, borrowedRef(request), 8), 0);
  EXPECT_EQ(Morvane80211Set(handle, MORVANE80211_IOC_VIRTUAL_IF_DELETE, 0, borrowedRef(request), 8),
            kM11NotSupportedErr);
}

TEST_F(Set, SendsAPropertyAsXMLUpToTheRoomOfItsRecord) {
  const std::string key(79, 'k');
  const auto textFor = [&](const Value& property) { return *platform::propertyListText(Dictionary{{key, property}}); };
  Value property = std::string(4095 - textFor("x").size() + 1, 'x');
  intercept(MORVANE80211_IOC_SET_PROPERTY);

  EXPECT_EQ(Morvane80211SetProperty(handle, key.c_str(), borrowedRef(property)), 0);
  EXPECT_EQ(Morvane80211SetProperty(handle, nullptr, borrowedRef(property)), kM11ParamErr);
  EXPECT_EQ(Morvane80211SetProperty(nullptr, "k", borrowedRef(property)), kM11ParamErr);
  EXPECT_EQ(Morvane80211SetProperty(handle, "k", nullptr), kM11ParamErr);
  Value longer = *property.get<std::string>() + 'x', small = 1, unserializable = Array{Value{}};
  EXPECT_EQ(Morvane80211SetProperty(handle, key.c_str(), borrowedRef(longer)), kM11ParamErr);
  EXPECT_EQ(Morvane80211SetProperty(handle, (key + 'k').c_str(), borrowedRef(small)), kM11ParamErr);
  EXPECT_EQ(Morvane80211SetProperty(handle, "k", borrowedRef(unserializable)), kM11ParamErr);
  const auto record = recordBytes(4104, {{0, "01000000 00100000"_hex}, {8, textBytes(textFor(property))}});
  EXPECT_THAT(sent, ElementsAre(Sent{383, 0, record}));

  driverStatus = errors::invalidArgument;
  EXPECT_EQ(Morvane80211SetProperty(handle, "k", borrowedRef(small)), 22);
}

}  // namespace
}  // namespace wlanctl
