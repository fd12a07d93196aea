#include "PeerFabric/WlanCtlDriver/EventParser.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"

namespace peerlink {

void PrintTo(const DriverEvent& event, std::ostream* out) { *out << event.description(); }

namespace {

using platform::recordBytes;
using ::testing::ElementsAre, ::testing::IsEmpty;
using Reason = hopkit::WiFiAwareTerminationReason;

constexpr WiFiAddress a{{0xA1, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6}};
constexpr WiFiAddress b{{0xB1, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6}};
constexpr WiFiAddress c{{0xC1, 0xC2, 0xC3, 0xC4, 0xC5, 0xC6}};

/// A length field, an attribute of an unknown kind and a master indication.
const auto tail = "0900  7f 0100 ff  00 0200 0708"_hex;
const NANAttribute::List attributes{NANAttribute::MasterIndication{7, 8}};

struct Example {
  std::int32_t code;
  ByteString payload;
  DriverEvent event;
};

class EventParserTest : public ::testing::Test {
 protected:
  /// Every example with a record must also be refused with a byte more or less.
  void expectEvents(std::initializer_list<Example> examples) {
    for (auto [code, payload, event] : examples) {
      SCOPED_TRACE(fmt::format("event {}: {}", code, event));
      EXPECT_THAT(parseEvent(code, payload), ElementsAre(event));
      expectRejected(code, encode(payload, std::uint8_t{0}));
      expectRejected(code, ByteView{payload}.first(payload.size() - 1));
    }
  }

  void expectRejected(std::int32_t code, ByteView payload) {
    const auto line = fmt::format("Failed to parse event[{}]: ", code);
    const auto before = log.count(line);
    EXPECT_THAT(parseEvent(code, payload), IsEmpty()) << code;
    EXPECT_EQ(log.count(line), before + 1) << code;
  }

  template <class Record>
  Record parsed(std::int32_t code, ByteView payload) {
    const auto events = parseEvent(code, payload);
    if (const auto* record = events.at(0).as<Record>()) return *record;
    throw std::runtime_error{"another event: " + events[0].name()};
  }

  platform::Simulation simulation;
  platform::LogCapture log;
};

TEST_F(EventParserTest, ReadsNANEventsWithAttributes) {
  const auto rssiAndChannel = recordBytes(16, {{0, "c4"_hex}});
  expectEvents({
      {100, encode("01 02"_hex, a, rssiAndChannel, tail), NANDiscoveryResultEvent{1, 2, a, {-60}, attributes}},
      {102, encode("01"_hex, a, "07"_hex, rssiAndChannel, tail), NANPublishRepliedEvent{1, 7, a, {-60}, attributes}},
      {106, encode("01 02"_hex, a, rssiAndChannel, tail), NANFollowUpReceivedEvent{1, 2, a, {-60}, attributes}},
      {112, encode("01 02 ff"_hex, a, b, "00"_hex, tail), NANDataRequestReceivedEvent{1, 2, a, b, attributes}},
      {113, encode("01 02"_hex, a, b, c, tail), NANDataResponseReceivedEvent{1, 2, a, c, b, attributes}},
      {114, encode("01 01"_hex, a, b, tail),
       NANDataConfirmReceivedEvent{1, NANDatapath::Status::accepted, b, a, attributes}},
      {114, encode("01 07"_hex, a, b, tail),
       NANDataConfirmReceivedEvent{1, NANDatapath::Status::rejected, b, a, attributes}},
  });

  expectRejected(112, recordBytes(18));                              // no tail
  expectRejected(100, recordBytes(28, {{24, "0200"_hex}}));          // a tail that ends within the header's padding
  expectRejected(100, recordBytes(30, {{24, "0400 00 0200"_hex}}));  // an attribute that is cut short
}

TEST_F(EventParserTest, ReadsFixedNANEvents) {
  using Assist = NANDataHostAssistRequest;
  using Sent = NANOOBActionFrameTrasmitStatus;
  using enum NANDatapath::DatapathType;
  expectEvents({
      {95, "01000000 00000000 ff000000"_hex, NANRoleChangeEvent{NANRole::anchorMaster, 255}},
      {95, "02000000 01000000 01000000"_hex, NANRoleChangeEvent{NANRole::master, 1}},
      {95, "03000000 01000000 02000000"_hex, NANRoleChangeEvent{NANRole::nonMasterSync, 2}},
      {95, "00000000 01000000 00000000"_hex, NANRoleChangeEvent{NANRole::nonMasterNonSync, 0}},
      {97, a.data(), NANClusterChangeEvent{a}},
      {99, recordBytes(20, {{0, "0102"_hex}, {8, "03"_hex}, {12, a.data()}}),
       NANFollowUpTransferCompleteEvent{1, 2, a, NANTransferCompleteStatus::retriesExceeded}},
      {99, recordBytes(20, {{8, "04"_hex}}),
       NANFollowUpTransferCompleteEvent{.status = NANTransferCompleteStatus::dropped}},
      {104, "09 06"_hex, NANPublishTerminatedEvent{9, Reason::daemonTerminated}},
      {105, "09 02"_hex, NANSubscribeTerminatedEvent{9, Reason::userRequested}},
      {117, recordBytes(2080, {{0, encode("01 05 06"_hex, a, b, c)}}), NANDataEstablishedEvent{5, a, multicast, b}},
      {117, recordBytes(2080, {{0, "02"_hex}}), NANDataEstablishedEvent{.type = unicast}},
      {118, recordBytes(28, {{0, "0506"_hex}, {8, encode(a, b, c)}}),
       NANDataTerminationEvent{5, a, unicast, Reason::userRequested}},
      {129, encode("05 06"_hex, a, b, "18 05 09000000"_hex),
       Assist{5, 6, b, a, NANActionFrameSubtype::datapathRequest, Assist::Reason::ndiAndPMKMissing}},
      {129, recordBytes(20, {{16, "0b"_hex}}), Assist{.frameType = std::nullopt, .reason = Assist::Reason::unknown}},
      {158, "3412 02000000 01000000"_hex, Sent{0x1234, Sent::Result::noAcknowledgement, Sent::Reason::bitmapSchedule}},
      {158, recordBytes(10), Sent{0, Sent::Result::unknown, Sent::Reason::unknown}},
      {197, recordBytes(36, {{0, "01"_hex}, {4, "24"_hex}, {32, "95"_hex}}), NANPreferredChannelsEvent{{{36}, {149}}}},
  });
  EXPECT_EQ(parsed<NANEventMetricsMetrics>(157, recordBytes(3872, {{33, a.data()}})).peerAddress, a);
}

TEST_F(EventParserTest, MapsEveryTerminationReason) {
  std::vector<std::int64_t> ofServices;
  for (std::uint8_t number = 0; number <= 7; ++number) {
    ofServices.push_back(rawValue(parsed<NANPublishTerminatedEvent>(104, ByteString{1, number}).reason));
  }
  EXPECT_THAT(ofServices, ElementsAre(3, 1, 2, 2, 3, 3, -1, 3));

  std::string ofDatapaths;
  for (std::uint8_t number = 0; number <= 21; ++number) {
    ofDatapaths +=
        std::to_string(rawValue(parsed<NANDataTerminationEvent>(118, recordBytes(28, {{4, {number}}})).reason));
  }
  EXPECT_EQ(ofDatapaths, "2133311313113133131333");
}

TEST_F(EventParserTest, ReadsABeaconWithItsMetadata) {
  const auto frame =
      encode("8000 0000 ffffffffffff"_hex, a, b, "0000  0100000000000000 0002 2004  dd 09 506f9a 13 00 0200 0708"_hex);
  const auto header = "c4ffffff 01000000 95000000 02000000 0c 000000 02000000 03000000"_hex;

  const auto event = parsed<NANBeaconEvent>(98, encode(header, static_cast<std::uint16_t>(frame.size()), frame));
  EXPECT_EQ(event.beacon.informationElement.attributes, attributes);
  EXPECT_EQ(event.metadata,
            (NANBeacon::Metadata{{-60}, ChannelInformation{149, ChannelFlag::width20MHz}, 12, {0x2'0000'0003}}));
  expectRejected(98, encode(header, static_cast<std::uint16_t>(frame.size() - 1), frame));
}

TEST_F(EventParserTest, AnOutOfBandFrameThatCannotBeReadStillCounts) {
  const auto received = [&](const ByteString& lengthAndFrame) {
    return parsed<NANOOBActionFrameReceivedEvent>(159, recordBytes(993, {{0, encode(a, b)}, {31, lengthAndFrame}}));
  };
  EXPECT_EQ(received("0c00  09 09 506f9a 18 dd  00 0200 901f"_hex),
            (NANOOBActionFrameReceivedEvent{b, a, NANActionFrame::vendorSpecific(true, {.port = 8080})}));
  EXPECT_EQ(received("0000"_hex), (NANOOBActionFrameReceivedEvent{b, a, NANActionFrame{}}));
  EXPECT_EQ(received("ffff"_hex).actionFrame, NANActionFrame{});
}

TEST_F(EventParserTest, ReadsFennelEvents) {
  using Failure = FennelStatistics::Failure;
  const auto browseKey = DNSRecords::keyData(DNSRecords::Identifier::vidcast);
  expectEvents({
      {47, recordBytes(68, {{0, a.data()}, {8, "01"_hex}}), FennelLostPeerEvent{a}},
      {172, "00000000 02000000 9500 ffff"_hex, FennelSoftAPChannelChangedEvent{true, {149}}},
      {179, recordBytes(264, {{0, encode(5U, static_cast<std::uint32_t>(browseKey.size()), browseKey)}}),
       FennelSoftErrorReport{DNSRecords::Identifier::vidcast, 5}},
      {182, "02 01"_hex, FennelThreadCoexistenceEvent{2, 1}},
      {195, recordBytes(400, {{5, "02"_hex}, {16, "06"_hex}, {28, "34000000 04"_hex}, {40, "95"_hex}}),
       FennelChannelSequenceEvent{{ChannelInformation{6}, ChannelInformation{52, ChannelFlag::width40MHz}}}},
      {195, recordBytes(400, {{5, "ff"_hex}}), FennelChannelSequenceEvent{ChannelSequence(32)}},
      {200, recordBytes(40, {{4, "41ff"_hex}, {36, "01"_hex}}),
       FennelFailureEvent{{"A\uFFFD", Failure::Reason::stuckInScan}}},
      {200, recordBytes(40, {{4, ByteString(32, 'x')}}),
       FennelFailureEvent{{std::string(31, 'x'), Failure::Reason::stuckInRetro}}},
  });
  EXPECT_TRUE(
      parsed<FennelLowLatencyStatisticsEvent>(142, recordBytes(1592, {{8, "01"_hex}})).statistics.configuration.isSDB);
  EXPECT_EQ(parsed<FennelVidcastStatisticsEvent>(149, recordBytes(208, {{8, "09"_hex}})).statistics.record.rxBytes, 9);

  const auto hostKey = DNSRecords::keyData(DNSRecords::BrowseHost{.hostname = "host"});
  expectRejected(179, recordBytes(264, {{4, encode(static_cast<std::uint32_t>(hostKey.size()), hostKey)}}));
  expectRejected(179, recordBytes(264, {{4, encode(256U, browseKey)}}));
  expectRejected(200, recordBytes(40));
  expectRejected(200, recordBytes(40, {{4, "41"_hex}, {36, "03"_hex}}));
}

TEST_F(EventParserTest, ReadsAFennelFrameBehindItsHeader) {
  const auto header = recordBytes(72, {{0, a.data()}, {44, "c4ffffff"_hex}});
  const auto event = parsed<FennelActionFrameEvent>(48, encode(header, "7f 024d56 08 10 00 00 05000000 04000000"_hex));
  EXPECT_EQ(event.header.macAddress, a);
  EXPECT_EQ(event.header.rssi, -60);
  EXPECT_EQ(event.frame.phyTransmissionTime, 5);
  expectRejected(48, header);
  expectRejected(48, encode(header, "7f"_hex));
}

TEST_F(EventParserTest, ReadsInfrastructureAndDeviceEvents) {
  const auto outcome = [](std::uint16_t status, std::uint16_t reason) {
    return IEEE80211StatusAndReason{IEEE80211Status{status}, IEEE80211Reason{reason}};
  };
  const auto stages = encode(0U, 0U, 10U, 2U, 12U, 3U, 13U, 4U);
  expectEvents({
      {9,
       recordBytes(152,
                   {{0, encode(a, "0000"_hex, 1U, 1000U, b, "0000"_hex, 0x5U, stages, c, "0000"_hex, 0x1AU, stages)},
                    {148, "07"_hex}}),
       InfraAssociationJoinStatus{
           a,
           1,
           1000,
           {{b, outcome(0, 0), {}, outcome(12, 3), {}}, {c, {}, outcome(10, 2), {}, outcome(13, 4)}, {}},
           7}},
      {49, encode(0), WatchdogResetStatus::inProgress},
      {49, encode(1), WatchdogResetStatus::complete},
      {49, encode(-1), WatchdogResetStatus::interfaceRemoved},
      {49, encode(-2), WatchdogResetStatus::interfaceRecreated},
      {49, encode(2), WatchdogResetStatus::inProgress},
      {66, recordBytes(24, {{0, "0300 0000 c0a80102 fe80"_hex}}),
       InfraAssociationReadyEvent{3, IPv4Address{{192, 168, 1, 2}}}},
      {66, recordBytes(24, {{0, "0000 0100 c0a80102 fe80"_hex}}),
       InfraAssociationReadyEvent{0, IPv6Address{{0xFE, 0x80}}}},
      {74, recordBytes(104, {{0, encode(0x10000, 0x203)}}), InfraAuthenticationStatusEvent{outcome(0, 3)}},
      {78, encode(2, 12), InfraAssociationStatusEvent{outcome(1, 1)}},
      {78, encode(0x20A, 0), InfraAssociationStatusEvent{outcome(10, 0)}},
      {78, encode(1003, 0), InfraAssociationStatusEvent{outcome(1003, 0)}},
      {78, encode(-1, 0), InfraAssociationStatusEvent{outcome(0xFFFF, 0)}},
      {82, encode(1, 36, 0x400), InfraUpdatedChannelEvent{ChannelInformation{36, ChannelFlag::width80MHz}}},
      {125, recordBytes(402, {{0, "03 02 01060b 2428 2c"_hex}}), InfraScanStartEvent{{{1}, {6}, {11}}, {{36}, {40}}}},
      {125, recordBytes(402, {{0, "ff ff"_hex}}),
       InfraScanStartEvent{std::vector<Channel>(255), std::vector<Channel>(145)}},
      {126, "04"_hex, InfraScanCompleteEvent{4}},
      {127, encode(1, 11, 0), InfraAssociationStartEvent{ChannelInformation{11}}},
  });
}

TEST_F(EventParserTest, SomeCodesNeedNoPayload) {
  const std::pair<std::int32_t, DriverEvent> examples[] = {
      {11, CountryCodeChangedEvent{}},      {46, FennelUpdatedStateEvent{}},     {59, MACAddressChangedEvent{}},
      {65, FennelUpdatedStatisticsEvent{}}, {67, FennelRealtimeModeEvent{true}}, {68, FennelRealtimeModeEvent{false}},
  };
  for (const auto& [code, event] : examples) {
    EXPECT_THAT(parseEvent(code, {}), ElementsAre(event));
    EXPECT_THAT(parseEvent(code, recordBytes(500)), ElementsAre(event));
  }
}

TEST_F(EventParserTest, UnknownCodesAndPresentPeersAreSilent) {
  for (const auto code : {-1, 0, 10, 96, 201}) EXPECT_THAT(parseEvent(code, recordBytes(12)), IsEmpty());
  EXPECT_THAT(parseEvent(47, recordBytes(68, {{8, "02"_hex}})), IsEmpty());
  EXPECT_THAT(log.entries(), IsEmpty());
}

TEST_F(EventParserTest, ARejectedPayloadIsLoggedUnlessItHoldsAKey) {
  parseEvent(126, "0a ff"_hex);
  EXPECT_TRUE(log.contains("Failed to parse event[126]: 0AFF"));

  parseEvent(74, recordBytes(105, {{20, ByteString(32, 0x5E)}}));
  EXPECT_TRUE(log.contains("Failed to parse event[74]: 105 bytes"));
  EXPECT_FALSE(log.contains("5E5E"));
}

}  // namespace
}  // namespace peerlink
