#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"

#include "platform/log/Log.h"
#include "testing/WlanCtlDriverTest.h"

namespace peerlink {
namespace {

using ::testing::ElementsAre, ::testing::IsEmpty;
using enum WiFiInterfaceRole;

TEST_F(WlanCtlDriverTest, CapabilitiesAreTranslatedOnceAndKept) {
  const std::pair<unsigned, ByteString> examples[] = {{72, {0x01}}, {32, {0x02}}, {29, {0x04}}, {57, {0x08}},
                                                      {51, {0x10}}, {63, {0x20}}, {67, {0x80}}, {30, {}}};
  for (const auto& [bit, flags] : examples) {
    const WlanCtlDriver fresh{"nan0", nanManagement, device};
    platform::setBitInBytes(device->capabilities, bit);
    EXPECT_EQ(fresh.capabilities().rawValue, flags) << bit;
    device->capabilities = {};
    EXPECT_EQ(fresh.capabilities().rawValue, flags) << bit;
  }
}

TEST_F(WlanCtlDriverTest, CreatesAndDeletesVirtualInterfaces) {
  device->interfaceNames = {{infrastructure, "en0"}, {nanData, "a-name-of-twenty-000"}};

  const auto data = driver.createVirtualInterface(nanData);
  EXPECT_EQ(data->description(), "WlanCtlDriver[NAN Data: a-name-of-twenty-000]");
  data->deleteVirtualInterface();
  EXPECT_EQ(device->sets.at(0).interfaceName, data->interfaceName());
  expectSet(95, recordBytes(20, {{4, text("a-name-of-twent")}}));

  driver.createVirtualInterface(lowLatency)->deleteVirtualInterface();
  expectSet(293, recordBytes(24, {{8, text("en0.lowlat")}}));

  const auto isUnsupported = failsWith(Morvane80211Status::notSupported);
  EXPECT_THAT([&] { driver.createVirtualInterface(fennel); }, isUnsupported);
  EXPECT_THAT([&] { driver.createVirtualInterface(infrastructure); }, isUnsupported);
  EXPECT_THAT([&] { driver.deleteVirtualInterface(); }, isUnsupported);
}

TEST_F(WlanCtlDriverTest, DeliversEventsToOneHandlerUntilItIsStoppedOrGone) {
  platform::LogCapture log;
  std::vector<std::string> names;
  const auto note = [&](const DriverEvent& event) { names.push_back(event.name()); };
  {
    WlanCtlDriver nan{"nan0", nanManagement, device};
    nan.startMonitoringEvents(note);
    EXPECT_THAT([&] { nan.startMonitoringEvents(note); }, failsWith(PeerlinkError::insufficientResources));
    nan.stopMonitoringEvents();
    EXPECT_TRUE(device->eventHandler.expired());

    nan.startMonitoringEvents(note);
    (*device->eventHandler.lock())(97, a.address);
  }
  EXPECT_TRUE(device->eventHandler.expired());
  EXPECT_THAT(names, ElementsAre("NANClusterChangeEvent"));
  EXPECT_TRUE(log.contains("Created WlanCtlDriver[NAN: nan0]"));
  EXPECT_TRUE(log.contains("Destroyed WlanCtlDriver[NAN: nan0]"));
}

TEST_F(WlanCtlDriverTest, ReadsAndWritesTheCountryCode) {
  EXPECT_EQ(driver.countryCode(), std::nullopt);
  device->answers[51] = text("USx");
  EXPECT_EQ(driver.countryCode(), CountryCode::unitedStates);
  EXPECT_EQ(driver.createVirtualInterface(lowLatency)->countryCode(), CountryCode::xz);

  driver.setCountryCode(CountryCode::unitedStates);
  expectSet(51, "00000000 5553 0000"_hex);
}

TEST_F(WlanCtlDriverTest, ListsTheSupportedChannels) {
  EXPECT_THAT(driver.supportedChannels(), IsEmpty());

  device->answers[207] = recordBytes(10016, {
                                                {12, "0400"_hex},
                                                {814, {6, 52, 149, 37, 11}},
                                                {1214, "00 01"_hex},        // indoors only
                                                {1614, "01"_hex},           // radar, which the number overrules
                                                {2014, "00 01"_hex},        // passive
                                                {2414, "00 00 01"_hex},     // 40 MHz
                                                {2814, "00 00 01"_hex},     // 80 MHz
                                                {4816 + 8, "0001"_hex},     // bitmap
                                                {6816, "00 00 00 01"_hex},  // 6 GHz
                                            });
  std::vector<std::pair<std::uint32_t, std::uint32_t>> channels;
  for (const auto channel : driver.supportedChannels())
    channels.emplace_back(channel.number(), channel.flags().rawValue);
  EXPECT_EQ(channels, (decltype(channels){{6, 0x8}, {52, 0x14110}, {149, 0x8414}, {37, 0x2000}}));

  device->answers[207] = recordBytes(10016, {{12, "ffff"_hex}});
  EXPECT_EQ(driver.supportedChannels().size(), 400);
}

TEST_F(WlanCtlDriverTest, ALogMessageIsCutAndStandsInARecordOfZeros) {
  driver.writeDriverLogMessage(std::string(200, 'x'));
  expectSet(157, recordBytes(245'192, {{10, text("i -msg=" + std::string(120, 'x'))}, {1464, "000001"_hex}}));
}

TEST_F(WlanCtlDriverTest, ReadsAndWritesTheUserspaceOptions) {
  EXPECT_TRUE(driver.userspaceP2POptions().isEmpty());
  device->answers[389] = "07000000 00000000 2100000000000080"_hex;
  driver.setUserspaceP2POptions(driver.userspaceP2POptions());
  expectSet(389, "01000000 00000000 2100000000000080"_hex);
}

TEST_F(WlanCtlDriverTest, DescribesANetworkAsAScanResult) {
  EXPECT_EQ(WlanCtlDriver::scanResultDictionary({"Café", a, ChannelInformation{149}}),
            (platform::Dictionary{{"SSID_STR", "Café"},
                                  {"SSID", "436166c3a9"_hex},
                                  {"BSSID", a.data()},
                                  {"CHANNEL", 149},
                                  {"CHANNEL_FLAGS", 0x10}}));
}

}  // namespace
}  // namespace peerlink
