#include "testing/WlanCtlDriverTest.h"

namespace peerlink {
namespace {

using NANDatapath::ServiceType;

class NANOperations : public WlanCtlDriverTest {
 protected:
  const NANServiceName name = NANServiceName::validate("AbC").value();
  const ByteString serviceID = "ba7816bf8f01"_hex;  // SHA-256 of "abc".
  const ByteString key = ByteString(32, 0x5E);
  const ByteString keyID = ByteString(16, 0x1D);
  const NANDatapath::SecurityConfiguration security{NANCipherSuite::skGCM256, *NANPMK::fromData(key),
                                                    NANPMK::ID::fromData(keyID)};

  const NANGenericServiceProtocol port{.port = 8080};
  const ByteString portInfo = "506f9a 02  00 0200 901f"_hex;
  const NANGenericServiceProtocol portAndVendorData{
      .port = 8080, .vendorAttribute = NANGenericServiceProtocol::VendorSpecific{OUI::deviceVendor, "77"_hex}};
  const ByteString vendorInfo = "506f9a 02  dd 0400 024d56 77"_hex;

  /// The information in the record of a publish or a subscribe.
  static ByteString discoveryInfo(ByteView record) {
    return copyOf(record.subspan(1352, load<std::uint16_t>(record.subspan(3400))));
  }
};

TEST_F(NANOperations, PublishFillsItsRecord) {
  NANPublish::Configuration publish{{
      .instanceID = 12,
      .serviceName = name,
      .type = NANPublish::PublishType::unsolicitedAndSolicited,
      .solicitedTransmissionType = NANPublish::SolicitedTransmissionType::unicast,
      .eventCondition = NANPublish::EventCondition::solicitedTx,
      .matchingFilterCondition = NANMatchingFilter::RespondCondition::txNotEqualRx,
      .rangingRequired = true,
      .managementAddress = b,
      .responderAddress = a,
      .announcementPeriod = 0x01020304,
      .awakeDWInterval = NANAwakeDWInterval::eight,
      .enableFastDiscovery = true,
      .datapathConfiguration = {.serviceType = ServiceType::lowLatency,
                                .serviceSpecificInfo = port,
                                .securityConfiguration = {security, {}}},
  }};
  publish.setServiceSpecificInfo(port);
  publish.matchingFilterTx.append("aabb"_hex);
  publish.matchingFilterTx.append("cc"_hex);
  publish.matchingFilterRx.append("dd"_hex);

  const auto expected = recordBytes(5576, {
                                              {0, encode(serviceID, text("AbC"))},
                                              {262, "03"_hex},
                                              {264, "aabb"_hex},
                                              {296, "0200 cc"_hex},
                                              {330, "01"_hex},
                                              {808, "dd"_hex},
                                              {840, "01"_hex},
                                              {1352, portInfo},
                                              {3400, "0900  02 01 01 03 02 0c 08"_hex},
                                              {3416, "04030201 ffffffff 01000000 32000000 4402"_hex},
                                              {3438, encode("02"_hex, key)},
                                              {3484, "01000000 05000000"_hex},
                                              {3492, {publish.serviceUpdateIndicator()}},
                                              {3502, portInfo},
                                              {5550, encode("0900"_hex, a, keyID)},
                                          });
  driver.publish(publish);
  expectSet(300, expected);
  driver.updatePublish(publish);
  expectSet(300, expected);
}

TEST_F(NANOperations, APlainPublishHasNoInformationAndNoKey) {
  NANPublish::Configuration publish{{.instanceID = 1, .serviceName = name}};
  publish.setServiceSpecificInfo({});
  driver.publish(publish);
  expectSet(300, recordBytes(5576, {{0, encode(serviceID, text("AbC"))},
                                    {262, "03"_hex},
                                    {3405, "02 01 01 01"_hex},
                                    {3416, "01000000 ffffffff"_hex},
                                    {3432, "0402"_hex},
                                    {3492, {publish.serviceUpdateIndicator()}}}));
}

TEST_F(NANOperations, SubscribeFillsItsRecordAndCutsItsFilters) {
  NANSubscribe::Configuration subscribe{
      .instanceID = 7,
      .serviceName = name,
      .serviceSpecificInfo = port,
      .rangingMandatory = true,
      .queryPeriod = 5,
      .awakeDWInterval = NANAwakeDWInterval::sixteen,
      .bloomFilter = NANBloomFilter{ByteString(80, 0xBF), NANBloomFilter::Index::two, false},
      .enableFastDiscovery = true,
  };
  subscribe.matchingFilterRx.appendContentsOf(std::vector<ByteString>(20));

  const auto expected = recordBytes(3604, {
                                              {0, encode(serviceID, text("AbC"))},
                                              {262, "03"_hex},
                                              {1352, portInfo},
                                              {3400, "09"_hex},
                                              {3499, "00 10 00 02 07 10"_hex},
                                              {3508, encode("40000000 02"_hex, ByteString(64, 0xBF))},
                                              {3584, "05000000 ffffffff ce"_hex},
                                          });
  driver.subscribe(subscribe);
  expectSet(303, expected);
  driver.updateSubscribe(subscribe);
  expectSet(303, expected);
}

TEST_F(NANOperations, StandardAttributesAreWithheldFromThoseWhoMustAskOrAuthenticate) {
  const auto published = [&](NANPublish::Settings settings) {
    NANPublish::Configuration publish{std::move(settings)};
    publish.setServiceSpecificInfo(portAndVendorData);
    driver.publish(publish);
    return takeSet(300);
  };
  const auto asking = published({.instanceID = 1,
                                 .serviceName = name,
                                 .furtherServiceDiscoveryFunction = NANPublish::FurtherServiceDiscoveryFunction::gas});
  EXPECT_EQ(discoveryInfo(asking), vendorInfo);
  EXPECT_EQ(asking[3432], 0x07);
  EXPECT_EQ(discoveryInfo(
                published({.instanceID = 1, .serviceName = name, .authenticationType = PairingAuthenticationType{}})),
            vendorInfo);

  driver.subscribe({.instanceID = 1,
                    .serviceName = name,
                    .serviceSpecificInfo = portAndVendorData,
                    .authenticationType = PairingAuthenticationType{}});
  EXPECT_EQ(discoveryInfo(takeSet(303)), vendorInfo);
}

TEST_F(NANOperations, SendsMessages) {
  driver.transmitFollowUp(ByteString(2048, 0x11), 3, a, 4);
  expectSet(307, encode("03 04 0000"_hex, a, ByteString(2048, 0x11), "0008"_hex));

  const auto expectFrame = [&](bool isProtected, std::uint8_t band, const ByteString& slots, const ByteString& rest) {
    driver.transmitOutOfBandActionFrame(NANActionFrame::vendorSpecific(isProtected, portAndVendorData), a, b, c,
                                        NANBitmap::Band{band});
    expectSet(366, recordBytes(997, {{0, encode(slots, b, a, c, rest, "09 506f9a 18 dd  dd 0400 024d56 77"_hex)}}));
  };
  expectFrame(false, 0x04, "ff000000ff000000"_hex, "00 b80b 00000000 0000 0e00 04"_hex);
  expectFrame(true, 0x10, "00ff000000ff0000"_hex, "01 b80b 01000000 0000 0e00 09"_hex);
  expectFrame(false, 0x14, "ffffffffffffffff"_hex, "00 b80b 00000000 0000 0e00 04"_hex);
}

TEST_F(NANOperations, WhatDoesNotFitIsRefusedBeforeAnyRequest) {
  const NANGenericServiceProtocol large{.blob = ByteString(2042)};
  const auto longFrame = NANActionFrame::vendorSpecific(
      false, {.vendorAttribute = NANGenericServiceProtocol::VendorSpecific{OUI::deviceVendor, ByteString(950)}});
  const std::function<void()> calls[] = {
      [&] { driver.publish(NANPublish::Configuration{{.instanceID = 1, .serviceName = name}, large}); },
      [&] {
        driver.publish(
            NANPublish::Configuration{{.instanceID = 1, .serviceName = name, .announcementPeriod = 1ULL << 32}});
      },
      [&] { driver.subscribe({.instanceID = 1, .serviceName = name, .serviceSpecificInfo = large}); },
      [&] { driver.subscribe({.instanceID = 1, .serviceName = name, .queryPeriod = 1ULL << 32}); },
      [&] { driver.transmitFollowUp(ByteString(2049), 1, a, 2); },
      [&] { driver.transmitOutOfBandActionFrame({}, a, b, c, {}); },
      [&] { driver.transmitOutOfBandActionFrame(longFrame, a, b, c, {}); },
      [&] { driver.setPrimaryMasterChannel({256}); },
      [&] { driver.forceDiscoveryBeaconTransmission({{100, std::vector<NANScheduleEntry>(3)}}); },
      [&] { driver.forceDiscoveryBeaconTransmission({{1ULL << 32, {}}}); },
  };
  for (const auto& call : calls) EXPECT_THAT(call, isInvalid()) << "call " << &call - calls;
}

TEST_F(NANOperations, RunsTheDatapathHandshake) {
  driver.requestDatapath({.instanceID = 5,
                          .initiatorDataAddress = a,
                          .initiatorSubscribeID = 7,
                          .serviceName = name,
                          .responderPublishID = 12,
                          .responderManagementAddress = b,
                          .serviceType = ServiceType::realtime,
                          .serviceSpecificInfo = port,
                          .securityConfiguration = security});
  expectSet(315, recordBytes(2152, {{0, encode("05 00 0c 07"_hex, serviceID, "00"_hex, a, b)},
                                    {24, portInfo},
                                    {2072, encode("0900 02"_hex, key)},
                                    {2124, "05"_hex},
                                    {2136, keyID}}));

  driver.respondToDatapath({.instanceID = 5,
                            .publishID = 12,
                            .initiatorManagementAddress = b,
                            .initiatorDataAddress = a,
                            .responderDataAddress = c,
                            .serviceName = name,
                            .serviceType = ServiceType::lowLatency,
                            .dialogToken = 9,
                            .status = NANDatapath::Status::accepted,
                            .securityConfiguration = security});
  expectSet(316, recordBytes(
                     2176, {{0, encode("05 01 0c 00"_hex, serviceID, a, b, c)}, {2124, encode("02"_hex, key, keyID)}}));

  driver.confirmDatapath({5, a, NANDatapath::Status::rejected});
  expectSet(319, encode("05 02"_hex, a));
  driver.terminateDatapath(5, a);
  expectSet(318, recordBytes(20, {{0, "05"_hex}, {8, a.data()}}));
}

TEST_F(NANOperations, SendsTheSmallRecords) {
  driver.setNANEnabled(true);
  expectSet(268, "01"_hex);
  driver.setClusterID(a);
  expectSet(270, encode(a, a));
  driver.setDWAwakePeriod({NANAwakeDWInterval::four, NANAwakeDWInterval::one});
  expectSet(273, "04 01"_hex);
  driver.setHostElection(true);
  expectSet(275, "01"_hex);
  driver.setPrimaryMasterChannel({6});
  expectSet(287, "06"_hex);
  driver.setSecondaryMasterChannel({149});
  expectSet(288, "95"_hex);
  driver.cancelPublish(12);
  expectSet(301, "0c"_hex);
  driver.cancelSubscribe(7);
  expectSet(306, "07"_hex);
  driver.setDatapathLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus{7}, {5, a});
  expectSet(385, encode("05"_hex, a, "00 01000000"_hex));
  driver.restrictPowerSave(false);
  expectSet(398, "00000000 01000000"_hex);
  driver.setInfraRelayStatus({InternetSharingActivity::Role::requester, true, 3});
  expectSet(400, "01000000 02000000 03000000"_hex);
  driver.setRoleConfiguration({NANRole::nonMasterSync,
                               NANElectionParameters::Flag::flag04,
                               a,
                               {{1, 2, b}, 6, 7},
                               {0x8'0000'0009},
                               {0xA'0000'000B}});
  expectSet(331, encode("03000000 04 06 000000000000"_hex, a, "0000"_hex, 8, 9, 10, 11, "01 02"_hex, b, 7));
}

TEST_F(NANOperations, TheRandomFactorIsSetOnlyAfterThePreference) {
  driver.setMasterPreference({200, 9});
  expectSet(281, "c8 c8"_hex);
  expectSet(282, "09 09"_hex);

  device->refusedSets = {281};
  EXPECT_THAT([&] { driver.setMasterPreference({200, 9}); }, isRefused());
  takeSet(281);
}

TEST_F(NANOperations, ReadsTheSettings) {
  device->answers = {{268, "02"_hex}, {270, encode(a, b)}, {273, "02 10"_hex},
                     {275, "00"_hex}, {281, "01 02"_hex},  {282, "03 04"_hex},
                     {287, "06"_hex}, {288, "95"_hex},     {323, "12 03 01 14 8813 01 02 03 04 05 06 07 00"_hex}};
  EXPECT_EQ(driver.isNANEnabled(), true);
  EXPECT_EQ(driver.clusterID(), b);
  EXPECT_EQ(driver.dwAwakePeriod(), (NANAwakeDWPeriods{NANAwakeDWInterval::zero, NANAwakeDWInterval::sixteen}));
  EXPECT_FALSE(driver.hostElection());
  EXPECT_EQ(driver.masterPreference(), (NANAttribute::MasterIndication{2, 4}));
  EXPECT_EQ(driver.primaryMasterChannel(), Channel{6});
  EXPECT_EQ(driver.secondaryMasterChannel(), Channel{149});
  EXPECT_EQ(driver.nanCapabilities(), (NANDriverCapabilities{NANBitmap::Band{std::uint8_t{0x14}},
                                                             {NANCipherSuite::skCCM128, NANCipherSuite::pk2WDHCCM128},
                                                             NANAttribute::DeviceCapability::OperationMode::vhtMode,
                                                             {0x32},
                                                             5000ms,
                                                             2,
                                                             3,
                                                             4,
                                                             5,
                                                             6,
                                                             7,
                                                             true}));

  for (const auto& [number, type] :
       {std::pair{1U, NANQoSType::tier1}, {5, NANQoSType::realtime}, {6, NANQoSType::adaptive}}) {
    device->answers[332] = recordBytes(20, {{16, encode(number)}});
    EXPECT_EQ(driver.nanQoSType(), type);
  }
}

TEST_F(NANOperations, WithoutAnAnswerSettingsFallBackAndTheRestThrows) {
  device->answers = {{281, "01 02"_hex}};
  EXPECT_EQ(driver.isNANEnabled(), std::nullopt);
  EXPECT_EQ(driver.clusterID(), std::nullopt);
  EXPECT_EQ(driver.masterPreference(), std::nullopt);
  EXPECT_EQ(driver.dwAwakePeriod(), (NANAwakeDWPeriods{NANAwakeDWInterval::zero, NANAwakeDWInterval::zero}));
  EXPECT_EQ(driver.primaryMasterChannel(), Channel::zero);
  EXPECT_TRUE(driver.hostElection());
  EXPECT_THAT([&] { driver.nanCapabilities(); }, isRefused());
  EXPECT_THAT([&] { driver.nanQoSType(); }, isRefused());
  EXPECT_THAT([&] { driver.dataSessionStatistics(a); }, isRefused());
}

TEST_F(NANOperations, ChecksAttributesAndAvailabilityWithoutARequest) {
  const NANAttribute::Attribute country = NANAttribute::CountryCode{CountryCode::unitedStates};
  driver.validateAttributes(NANAttribute::List(51, country));
  driver.validateAttributes({NANAttribute::ExtendedWLANInfrastructure{}});
  EXPECT_THAT([&] { driver.validateAttributes(NANAttribute::List(52, country)); },
              failsWith(Morvane80211Status::insufficientMemory));
  EXPECT_THAT([&] { driver.validateAttributes({country, NANAttribute::Cluster{}}); },
              failsWith(Morvane80211Status::notSupported));

  using Entries = NANAvailabilityEntry::BandChannelEntries;
  const auto setting = [&](std::uint16_t control, std::optional<Entries> entries) {
    const NANAvailabilityEntry entry{{BitSet<NANAvailabilityEntry::ControlFlag>{control}}, {}, *entries};
    return [this, entry] { driver.setAvailability({{.availabilityEntries = {entry}}}); };
  };
  setting(0x1009, Entries::withChannels({{81, 1}}))();
  EXPECT_THAT(setting(0x0003, Entries::withChannels({{81, 1}})), isInvalid());
  EXPECT_THAT(setting(0x0001, Entries::withChannels({})), isInvalid());
  EXPECT_THAT(setting(0x0001, Entries::withBands({NANBitmap::BandFlag::band5GHz})), isInvalid());
}

TEST_F(NANOperations, ForcesAndStopsDiscoveryBeacons) {
  const NANScheduleEntry first{NANMapID::map1, {{0x1FF << 6 | 3 << 3 | 2}, "f00f"_hex}};
  const NANScheduleEntry tooLong{NANMapID{2}, {{5}, ByteString(80, 0xEE)}};
  driver.forceDiscoveryBeaconTransmission({{100, {first, tooLong}}});
  expectSet(333, recordBytes(160, {{0, "01000000 64000000 02 00  01 00 ff01 03 02 02 f00f"_hex},
                                   {82, encode("02 00 0000 00 00 40"_hex, ByteString(64, 0xEE))}}));

  driver.forceDiscoveryBeaconTransmission(std::nullopt);
  expectSet(333, recordBytes(160));
}

TEST_F(NANOperations, KeepAliveListsGoOutInGroupsOfEight) {
  driver.setKeepAliveDatapath({});

  std::vector<NANPeerServiceIdentifier> datapaths;
  for (std::uint8_t id = 1; id <= 17; ++id) datapaths.push_back({id, a});
  driver.setKeepAliveDatapath(datapaths);
  EXPECT_EQ(takeSet(367)[4], 8);
  EXPECT_EQ(takeSet(367)[5 + 7 * 7], 16);
  expectSet(367, recordBytes(64, {{4, encode("01 11"_hex, a)}}));

  device->refusedSets = {367};
  EXPECT_THAT([&] { driver.setKeepAliveDatapath(datapaths); }, isRefused());
  takeSet(367);
}

TEST_F(NANOperations, ReportsTheStatisticsOfAPeer) {
  auto& answer = device->answers[364] = recordBytes(1248, {{0, b.data()}, {12, "01 02 03"_hex}, {208, text("US")}});
  for (const std::uint8_t offset : {8, 16, 20, 184, 188, 192, 196, 200}) answer[offset] = offset;
  for (std::uint8_t offset = 24; offset <= 176; offset += 8) answer[offset] = offset;
  const double bin[] = {1, 2, 3};
  platform::copyPrefix(MutableBytes{answer}.subspan(1032), platform::bytesOf(bin));

  const auto report = driver.dataSessionStatistics(a);
  EXPECT_EQ(device->gets.at(0).bytes, recordBytes(1248, {{0, a.data()}}));
  EXPECT_EQ(report.peerAddress.data, a.address);
  EXPECT_EQ(report.countryCode, "US");
  EXPECT_EQ(report.txPacketExpiryHistogram.at(0), (hopkit::WiFiAwareDataSessionStatisticsHistogramBin{1, 2, 3}));

  std::vector<std::uint64_t> numbers;
  platform::forEachMember(report, [&]<class Member>(const char*, const Member& member) {
    if constexpr (std::same_as<Member, decltype(report)::Number>) numbers.push_back(member.value());
  });
  EXPECT_THAT(numbers, ::testing::ElementsAre(8, 1, 2, 3, 16, 20, 24, 40, 56, 64, 32, 48, 0, 72, 88, 96, 104, 112,
                                              80 + 120, 128, 136, 144, 152, 160, 168, 176, 188, 184, 192, 196, 200));
}

}  // namespace
}  // namespace peerlink
