#include "PeerFabric/Fennel/FennelPeer.h"
#include "testing/WlanCtlDriverTest.h"

namespace peerlink {
namespace {

using FennelOperations = WlanCtlDriverTest;

TEST_F(FennelOperations, ReadsTheStateOfTheLink) {
  device->answers = {
      {117, encode(0, 0, 2)},
      {129, recordBytes(400, {{5, "01"_hex}, {16, "95"_hex}, {28, "06"_hex}})},
      {148, encode(0, 3, 4, 0, 0, 0)},
      {217, encode(0, 2)},
      {223, recordBytes(2848, {{8, "05"_hex}})},
      {244, "00000000 2c00 0600 9500 0000"_hex},
      {343, recordBytes(3992, {{176, "06"_hex}})},
  };
  EXPECT_EQ(driver.isSyncEnabled(), true);
  EXPECT_EQ(driver.channelSequence(), ChannelSequence{ChannelInformation{149}});
  EXPECT_EQ(driver.strategy(), 4);
  EXPECT_EQ(driver.operatingMode(), 2);
  EXPECT_EQ(driver.statistics().value().rxBytes, 5);
  EXPECT_EQ(driver.preferredChannels(),
            (FennelPreferredChannels{ChannelInformation{6}, ChannelInformation{44}, ChannelInformation{149}}));
  EXPECT_EQ(driver.lowLatencyStatistics().value().traffic.counts.txSuccessCount, 6);

  device->answers[217] = encode(0, 0x8000'0002);
  EXPECT_EQ(driver.operatingMode(), 0);
}

TEST_F(FennelOperations, GettersFallBackWithoutAnAnswer) {
  EXPECT_EQ(driver.isSyncEnabled(), std::nullopt);
  EXPECT_TRUE(driver.channelSequence().empty());
  EXPECT_EQ(driver.strategy(), 0);
  EXPECT_EQ(driver.operatingMode(), 0);
  EXPECT_EQ(driver.preferredChannels(), FennelPreferredChannels{});
  EXPECT_FALSE(driver.statistics());
  EXPECT_FALSE(driver.lowLatencyStatistics());
}

TEST_F(FennelOperations, SetsTheModesOfTheLink) {
  driver.setOperatingMode(2);
  expectSet(217, encode(0, 2));
  EXPECT_THAT([&] { driver.setOperatingMode(-1); }, isInvalid());
  driver.setSocialTimeSlotsEnabled(true);
  expectSet(163, encode(1, 1));
  driver.setVidcastSinkMode(true);
  expectSet(162, recordBytes(243'872, {{4, text("vidcastSink")}, {136, "01"_hex}}));
  driver.setUMITransmitPeer(allCases<FennelActionFrame::UnicastMasterIndicationOptions>()[31].value, a);
  expectSet(417, encode(1, 0x0600'0000, a, "0000"_hex));
}

TEST_F(FennelOperations, RegistersTheTrafficOfAService) {
  driver.registerPeerTraffic({.service = std::string(200, 'x'),
                              .peer = a,
                              .preferredChannel = {149},
                              .secondaryPreferredChannel = {6},
                              .options = 0x8000'0001,
                              .ssidHash = b},
                             true);
  expectSet(164, recordBytes(184, {{0, encode(1, a)},
                                   {12, encode(127, ByteString(127, 'x'))},
                                   {152, b.data()},
                                   {168, encode(1, 0x42, "9500 0600"_hex)}}));

  driver.registerPeerTraffic({.service = "A", .options = 0x1'0000'0006}, false);
  expectSet(164, recordBytes(184, {{0, "01"_hex}, {12, "01000000 41"_hex}, {172, "28"_hex}}));

  EXPECT_THAT([&] { driver.registerPeerTraffic({.preferredChannel = {65536}}, true); }, isInvalid());
}

TEST_F(FennelOperations, ATransactionBringsItsOwnServiceAndLatency) {
  using namespace hopkit::services;
  const std::tuple<std::int64_t, std::string_view, std::uint8_t> examples[] = {
      {0, tarnPolicy, 0},      {1, tarnPolicy, 1}, {2, tarnPolicy, 2},        {3, tarnPolicy, 3}, {4, tarnPolicy, 4},
      {5, vidcastSinkMode, 0}, {6, dashcast, 0},   {7, assistedDiscovery, 0}, {8, meetwire, 0},   {9, tarnPolicy, 0},
      {10, callview, 0},       {11, wifiCall, 0},  {12, tarnPolicy, 5},
  };
  for (const auto& [transaction, service, latency] : examples) {
    SCOPED_TRACE(transaction);
    driver.registerPeerTraffic({.service = "ignored", .transaction = hopkit::PeerlinkSPITransactionType{transaction}},
                               false);
    expectSet(164, recordBytes(184, {{0, "01"_hex},
                                     {12, encode(static_cast<std::uint32_t>(service.size()), text(service))},
                                     {144, {latency}}}));
  }
}

TEST_F(FennelOperations, FramesServiceRequests) {
  const auto key = "aabb"_hex;
  driver.sendServiceRequest(true, key, "cc"_hex);
  expectSet(120, "01000000 000000000000 00 00 00000000 0c00 0000  02 0900 0200 aabb 0100 0000 cc"_hex);
  driver.sendServiceRequest(true, key, ByteView{});
  expectSet(120, "01000000 000000000000 00 00 00000000 0b00 0000  02 0800 0200 aabb 0000 0000"_hex);
  driver.sendServiceRequest(false, key, std::nullopt);
  expectSet(120, "01000000 000000000000 01 00 00000000 0900 0000  01 0600 00000000 aabb"_hex);
  driver.sendServiceRequest(false, {}, "cc"_hex);
  expectSet(120, "01000000 000000000000 01 00 00000000 0000 0000"_hex);

  driver.sendServiceRequest(true, key, ByteString(65'524));
  EXPECT_EQ(takeSet(120).size(), 20 + 65'535);
  EXPECT_THAT([&] { driver.sendServiceRequest(true, key, ByteString(65'525)); }, isInvalid());
}

TEST_F(FennelOperations, TellsOfAnAdvertiserWhateverItsNumbers) {
  FennelPeer peer{a};
  driver.setAdvertisers(peer);
  expectSet(229, recordBytes(44, {{38, a.data()}}));

  peer.dataPathStateParameter.emplace().availabilityWindowSequenceNumber = 0x5'0001;
  peer.synchronizationParameter = {.downCounter = 2,
                                   .guardTime = 9,
                                   .availabilityWindowPeriod = 6,
                                   .actionFramePeriod = 3,
                                   .availabilityWindowExtensionLength = 5,
                                   .availabilityWindowLength = 4,
                                   .presenceMode = 7};
  peer.electionParameter = {.rootNode = b,
                            .hopCount = 256,
                            .rootMetric = decodeValue<FennelElectionMetric>(encode(650)),
                            .selfMetric = decodeValue<FennelElectionMetric>(encode(77))};
  peer.syncContention = 0x1'0000;
  peer.mactime = 8;
  peer.average2_4RSSI = -40;
  peer.average5RSSI = -200;
  driver.setAdvertisers(peer);
  expectSet(229, encode("0100 0200 ffff 0300 0400 0500 0600 80 00 07 00 ff 00"_hex, 8, 77, 650, b, a));
}

}  // namespace
}  // namespace peerlink
