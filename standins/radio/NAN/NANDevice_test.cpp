#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "standins/radio/Air/Air.h"
#include "testing/Hex.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using namespace drvbus;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Publish = morvane80211_nan_publish_data;
using Subscribe = morvane80211_nan_subscribe_data;
using FollowUpReport = morvane80211_nan_follow_up_tx_complete_event_data;
using Ending = morvane80211_nan_data_path_end_event_data;
using EndReason = morvane80211_nan_data_path_end_reason;
using Status = morvane80211_nan_dp_status;

constexpr ServiceID chat{1, 2, 3, 4, 5, 6};

std::uint8_t fill(nan_matching_filter_list& list, const MatchingFilter& filter) {
  for (std::size_t i = 0; i < filter.size(); ++i) list[i].length = copyPrefix(list[i].filter, filter[i]);
  return filter.size();
}

struct NANDeviceTest : testing::Test {
  void publish(Publish::Type type = Publish::Type::unsolicited) {
    publishRecord.publish_type = type;
    EXPECT_EQ(alice.set(Role::nan, Request::nanPublish, publishRecord), 0);
  }

  void subscribe(Subscribe::Type type = Subscribe::Type::passive) {
    subscribeRecord.subscribe_type = type;
    EXPECT_EQ(bob.set(Role::nan, Request::nanSubscribe, subscribeRecord), 0);
  }

  /// Whether Bob finds Alice at once, after which both start afresh.
  bool discovers() {
    simulation.runFor(20ms);
    alice.set(Role::nan, Request::nanCancelPublish, publishRecord.publish_id);
    bob.set(Role::nan, Request::nanCancelSubscribe, subscribeRecord.subscribe_id);
    simulation.runFor(20ms);
    return !bob.take(Event::nanDiscoveryResult).empty();
  }

  void followUp(std::uint8_t receiver, std::uint8_t content) {
    EXPECT_EQ(bob.set(Role::nan, Request::nanFollowUp,
                      morvane80211_nan_follow_up_transmit_data{2, receiver, content, aliceAddress, {{content}, 1}}),
              0);
  }

  void requestDatapath(std::uint8_t id, std::uint8_t suite = 0, std::uint8_t key = 0) {
    morvane80211_nan_dp_request record{.dp_id = id,
                                       .responder_publish_id = 1,
                                       .initiator_data_address = initiatorData,
                                       .responder_nan_addr = aliceAddress,
                                       .cipher_suite_id = suite};
    record.key.fill(key);
    EXPECT_EQ(bob.set(Role::nan, Request::nanDatapathRequest, record), 0);
    simulation.runFor(20ms);
  }

  void respond(std::uint8_t id, std::uint8_t suite = 0, std::uint8_t key = 0, Status status = Status::accepted) {
    morvane80211_nan_dp_response record{.dp_id = id,
                                        .status = status,
                                        .initiator_data_address = initiatorData,
                                        .responder_data_address = responderData,
                                        .cipher_suite_id = suite};
    record.key.fill(key);
    EXPECT_EQ(alice.set(Role::nan, Request::nanDatapathResponse, record), 0);
    simulation.runFor(20ms);
  }

  static std::vector<std::pair<int, EndReason>> endings(RadioHost& host) {
    std::vector<std::pair<int, EndReason>> all;
    for (const auto& one : host.take<Ending>(Event::nanDatapathEnded)) all.emplace_back(one.dp_id, one.reason);
    return all;
  }

  Simulation simulation;
  RadioHost alice{simulation, {.mostPublishes = 50}}, bob{simulation};
  const MACAddress aliceAddress = alice.enableNAN(), bobAddress = bob.enableNAN();
  MACAddress initiatorData{2, 0, 0, 0, 0, 0xA}, responderData{2, 0, 0, 0, 0, 0xB};
  Publish publishRecord{.service_hash = chat, .publish_id = 1};
  Subscribe subscribeRecord{.service_hash = chat, .subscribe_id = 2};
};

TEST_F(NANDeviceTest, WhoeverComesSecondFindsItsMatchAtOnceUnlessBothWait) {
  for (const auto publishType :
       {Publish::Type::unsolicited, Publish::Type::solicited, Publish::Type::unsolicitedAndSolicited}) {
    for (const auto subscribeType : {Subscribe::Type::passive, Subscribe::Type::active}) {
      for (const bool publishesFirst : {false, true}) {
        SCOPED_TRACE(testing::PrintToString(std::tuple{publishType, subscribeType, publishesFirst}));
        publishesFirst ? publish(publishType) : subscribe(subscribeType);
        simulation.runFor(4500ms);
        publishesFirst ? subscribe(subscribeType) : publish(publishType);
        const bool isActive = subscribeType == Subscribe::Type::active;
        EXPECT_EQ(discovers(), publishType != Publish::Type::solicited || isActive);
        EXPECT_EQ(!alice.take(Event::nanPublishReplied).empty(), publishType != Publish::Type::unsolicited && isActive);
      }
    }
  }
}

TEST_F(NANDeviceTest, TheSubscribersFilterMustBeMet) {
  const struct {
    MatchingFilter subscriber, publisher;
    bool matches;
  } cases[] = {
      {{}, {{1}}, true},
      {{{1}}, {}, false},
      {{{}, {}}, {}, true},
      {{{1}, {2}}, {{1}, {2}, {3}}, true},
      {{{1}, {2}}, {{1}}, false},
      {{{1}, {}}, {{}, {2}}, true},
      {{{1}, {2}}, {{2}, {1}}, false},
      {{{1}}, {{1, 1}}, false},
  };
  for (const auto& [subscriber, publisher, matches] : cases) {
    SCOPED_TRACE(testing::PrintToString(std::pair{subscriber, publisher}));
    publishRecord.matching_filter_tx_count = fill(publishRecord.matching_filter_tx, publisher);
    subscribeRecord.matching_filter_rx_count = fill(subscribeRecord.matching_filter_rx, subscriber);
    publishRecord.matching_filter_rx_count = subscribeRecord.matching_filter_tx_count = 0;
    publish();
    subscribe();
    EXPECT_EQ(discovers(), matches);

    publishRecord.matching_filter_rx_count = fill(publishRecord.matching_filter_rx, publisher);
    subscribeRecord.matching_filter_tx_count = fill(subscribeRecord.matching_filter_tx, subscriber);
    publishRecord.matching_filter_tx_count = subscribeRecord.matching_filter_rx_count = 0;
    publish(Publish::Type::solicited);
    subscribe(Subscribe::Type::active);
    EXPECT_EQ(discovers(), matches);
  }
}

TEST_F(NANDeviceTest, AResultIsLaidOutAsOnTheAirAndRepeats) {
  publishRecord.control = 0x0244;
  publishRecord.service_update_indicator = 9;
  publishRecord.service_specific_info = {{0xAB, 0xCD}, 2};
  publishRecord.matching_filter_tx_count = fill(publishRecord.matching_filter_tx, {{7}, {}});
  subscribe();
  publish();
  simulation.runFor(10s);
  EXPECT_EQ(copyOf(ByteView{bob.take(Event::nanDiscoveryResult).at(0)}.subspan(24)),
            "1b00  03 0d00 010203040506 01 00 04 03 0107 00  0e 0800 01 4402 09 0200 abcd"_hex);
  simulation.runFor(8s);
  EXPECT_THAT(bob.take(Event::nanDiscoveryResult), SizeIs(2));
}

TEST_F(NANDeviceTest, BeaconsFormOneClusterAndTakeTurnsWithManyServices) {
  for (std::uint8_t id = 1; id <= 51; ++id) {
    EXPECT_EQ(alice.set(Role::nan, Request::nanPublish, Publish{.service_hash = {id}, .publish_id = id}),
              id <= 50 ? 0 : errors::noSpace);
  }
  simulation.runFor(2500ms);
  std::set<std::uint8_t> listed;
  for (const auto& event : bob.take(Event::nanBeacon)) {
    const auto element = ByteView{event}.subspan(30 + 36);
    EXPECT_EQ(element[1], element.size() - 2);
    for (std::size_t at = 58; at < element.size(); at += 6) listed.insert(element[at]);
  }
  EXPECT_THAT(listed, SizeIs(50));

  EXPECT_EQ(alice.take(Event::nanClusterChanged).back(), bob.take(Event::nanClusterChanged).back());
  auto& follower = aliceAddress < bobAddress ? alice : bob;
  EXPECT_EQ(follower.take(Event::nanRoleChanged).back(), "03000000 01000000 01000000"_hex);
  follower.radio.configure([](auto& configuration) { configuration.isInRange = false; });
  simulation.runFor(10s);
  EXPECT_THAT(follower.take(Event::nanRoleChanged), ElementsAre("01000000 00000000 00000000"_hex));
}

TEST_F(NANDeviceTest, FollowUpsArriveInOrderAtMostOnceAndTheirStatusIsTrue) {
  publish();
  subscribe();
  SimulatedAir::current().loss = 0.6;
  for (std::uint8_t content = 0; content < 100; ++content) followUp(1, content);
  simulation.runFor(50s);

  ByteString received;
  for (const auto& event : alice.take(Event::nanFollowUpReceived)) received.push_back(event.back());
  EXPECT_EQ(std::ranges::adjacent_find(received, std::greater_equal{}), received.end());
  const auto reports = bob.take<FollowUpReport>(Event::nanFollowUpTransferComplete);
  EXPECT_THAT(reports, SizeIs(100));
  EXPECT_GT(std::ranges::count(reports, FollowUpReport::Status::success, &FollowUpReport::status), 50);
  EXPECT_GT(std::ranges::count(reports, FollowUpReport::Status::retriesExceeded, &FollowUpReport::status), 0);
  for (const auto& report : reports) {
    if (report.status == FollowUpReport::Status::success) {
      EXPECT_THAT(received, testing::Contains(report.follow_up_token));
    }
  }

  SimulatedAir::current().loss = 0;
  followUp(77, 0);
  simulation.runFor(20ms);
  EXPECT_EQ(bob.take<FollowUpReport>(Event::nanFollowUpTransferComplete).at(0).status, FollowUpReport::Status::dropped);
}

TEST_F(NANDeviceTest, ADatapathNeedsTheHostsYesAndEqualKeysWhichStayOffTheAir) {
  SimulatedAir::current().tap = [](const Frame& frame) {
    EXPECT_EQ(asText(frame.datagram()).find(std::string(8, 'k')), std::string::npos);
  };
  const struct {
    std::uint8_t initiatorSuite, responderSuite, responderKey;
    Status status;
    bool isEstablished;
  } cases[] = {
      {0, 0, 0, Status::accepted, true},    {1, 1, 'k', Status::accepted, true},  {2, 2, 'k', Status::accepted, true},
      {3, 3, 'k', Status::accepted, true},  {4, 4, 'k', Status::accepted, true},  {1, 1, 'x', Status::accepted, false},
      {3, 3, 'x', Status::accepted, false}, {4, 4, 'x', Status::accepted, false}, {0, 0, 0, Status::rejected, false},
      {2, 2, 'x', Status::accepted, false}, {0, 1, 'k', Status::accepted, false}, {1, 0, 'k', Status::accepted, false},
      {3, 1, 'k', Status::accepted, false}, {3, 0, 0, Status::accepted, false},
  };
  for (std::uint8_t id = 0; const auto& [initiatorSuite, responderSuite, responderKey, status, isEstablished] : cases) {
    SCOPED_TRACE(++id + 0);
    requestDatapath(id, initiatorSuite, 'k');
    EXPECT_THAT(alice.take(Event::nanDatapathRequestReceived), SizeIs(1));
    EXPECT_EQ(alice.take(Event::nanDatapathHostAssist).at(0).at(16), initiatorSuite == 0 ? 6 : 9);
    respond(id, responderSuite, responderKey, status);
    EXPECT_THAT(bob.take(Event::nanDatapathResponseReceived), SizeIs(1));
    EXPECT_THAT(alice.take(Event::nanDatapathConfirmReceived), SizeIs(+isEstablished));
    for (auto* host : {&alice, &bob}) {
      EXPECT_THAT(host->take(Event::nanDatapathEstablished), SizeIs(+isEstablished));
      EXPECT_THAT(endings(*host), SizeIs(+!isEstablished));
    }
  }
  EXPECT_THAT(bob.take(Event::nanDatapathHostAssist), IsEmpty());
}

TEST_F(NANDeviceTest, OverheardFramesOpenNoSecuredDatapath) {
  std::vector<Frame> overheard;
  SimulatedAir::current().tap = [&](const Frame& frame) {
    if (frame.source == bobAddress && frame.destination == aliceAddress) overheard.push_back(frame);
  };
  requestDatapath(1, 1, 'k');
  respond(1, 1, 'k');
  alice.set(Role::nan, Request::nanDatapathTerminate,
            morvane80211_nan_dp_terminate{.dp_id = 1, .initiator_data_address = initiatorData});
  bob.radio.unplug();
  EXPECT_THAT(alice.take(Event::nanDatapathEstablished), SizeIs(1));

  for (auto& frame : std::exchange(overheard, {})) {
    frame.sequence = 0;
    alice.radio.injectFrame(frame);
    if (std::holds_alternative<DatapathRequest>(frame.body)) respond(1, 1, 'k');
  }
  EXPECT_THAT(alice.take(Event::nanDatapathEstablished), IsEmpty());
}

TEST_F(NANDeviceTest, ThePreferredChannelsFollowTheNetworksOfBothEnds) {
  const auto join = [](RadioHost& host, std::uint8_t channel) {
    host.radio.putNetwork({.ssid = "Attic", .bssid = {2, 1}, .channel = channel});
    host.radio.join("Attic");
  };
  const auto expectAtBothEnds = [&](const std::array<std::uint32_t, 8>& channels) {
    for (auto* host : {&alice, &bob}) {
      const auto lists =
          host->take<morvane80211_nan_preferred_channels_changed_event>(Event::nanPreferredChannelsChanged);
      ASSERT_THAT(lists, SizeIs(1));
      EXPECT_EQ(lists[0].preferredChannels, channels);
    }
  };
  join(alice, 52);
  join(bob, 6);
  requestDatapath(1);
  respond(1);
  expectAtBothEnds({52});

  join(bob, 36);
  simulation.runFor(5s);
  expectAtBothEnds({36, 52});

  alice.set(Role::nan, Request::nanEnable, morvane80211_nan_enable{0});
  simulation.runFor(20ms);
  expectAtBothEnds({});
}

TEST_F(NANDeviceTest, BothEndsHaveTheQoSThatOneAsksFor) {
  publishRecord.qos.low_latency_required = true;
  publish();
  requestDatapath(1);
  respond(1);
  for (auto* host : {&alice, &bob}) {
    EXPECT_EQ(host->get<morvane80211_nan_qos_requirements>(Role::nan, Request::nanQoSRequirements)->type,
              morvane80211_nan_data_qos_types::realtime);
  }
  alice.set(Role::nan, Request::nanEnable, morvane80211_nan_enable{0});
  simulation.runFor(20ms);
  for (auto* host : {&alice, &bob}) EXPECT_THAT(host->take(Event::nanLowLatencyStatistics), SizeIs(1));
}

TEST_F(NANDeviceTest, OnlyAProviderLeasesAnAddressWhichLastsWhileTheDataInterfaceIsUp) {
  const auto dataInterface = [](RadioHost& host) { return host.stack.interface("nandata0").value(); };
  for (auto* host : {&alice, &bob}) {
    host->radio.restoreInterface(Role::nanData);
    host->setLinkUp(Role::nanData);
  }
  initiatorData = bob.radio.address(Role::nanData);
  EXPECT_EQ(dataInterface(bob).linkLocalAddress.value().back(), initiatorData.back());
  requestDatapath(1);
  respond(1);
  EXPECT_EQ(dataInterface(bob).ipv4Address, std::nullopt);

  responderData = alice.radio.address(Role::nanData);
  requestDatapath(2, 1);
  respond(2, 1);
  bob.radio.reset();
  simulation.runFor(2s);
  EXPECT_EQ(dataInterface(alice).ipv4Address, (net::IPv4Bytes{192, 168, 2, 1}));
  EXPECT_EQ(dataInterface(bob).ipv4Address, (net::IPv4Bytes{192, 168, 2, 2}));

  bob.setLinkUp(Role::nanData, false);
  simulation.runFor(20ms);
  EXPECT_EQ(dataInterface(bob).ipv4Address, std::nullopt);
}

TEST_F(NANDeviceTest, EveryDatapathGetsItsEnd) {
  for (std::uint8_t id : {1, 2}) {
    requestDatapath(id);
    respond(id);
  }
  requestDatapath(3);  // never answered
  simulation.runFor(60s);
  for (auto* host : {&alice, &bob}) EXPECT_THAT(endings(*host), ElementsAre(testing::Key(3)));

  const morvane80211_nan_dp_terminate first{.dp_id = 1, .initiator_data_address = initiatorData};
  for (int i = 0; i < 2; ++i) alice.set(Role::nan, Request::nanDatapathTerminate, first);
  simulation.runFor(20ms);
  EXPECT_THAT(endings(alice), SizeIs(2)) << "also when it has gone";
  EXPECT_THAT(endings(bob), ElementsAre(std::pair{1, EndReason::userRequest}));

  alice.radio.unplug();
  requestDatapath(4);
  simulation.runFor(20s);
  EXPECT_THAT(endings(bob), ElementsAre(std::pair{4, EndReason::timeout}, std::pair{2, EndReason::timeout}));
}

TEST_F(NANDeviceTest, AResetTakesServicesAndSecureDatapaths) {
  publish();
  for (std::uint8_t suite : {0, 1}) {
    requestDatapath(suite + 1, suite);
    respond(suite + 1, suite);
  }
  alice.radio.reset();
  EXPECT_EQ(alice.set(Role::nan, Request::nanPublish, publishRecord), errors::busy);
  simulation.runFor(1s);
  EXPECT_EQ(alice.take(Event::resetInterface).back(), "01000000"_hex);

  subscribe();
  simulation.runFor(60s);
  EXPECT_THAT(bob.take(Event::nanDiscoveryResult), IsEmpty());
  EXPECT_THAT(endings(alice), IsEmpty());
  EXPECT_THAT(endings(bob), ElementsAre(std::pair{2, EndReason::timeout}));
}

TEST_F(NANDeviceTest, ActionFramesAreReportedAndCounted) {
  const morvane80211_nan_oob_act_frm_data frame{.dstAddr = aliceAddress, .token = 5, .payload = {2, {4, 9}}};
  bob.set(Role::nan, Request::nanOutOfBandActionFrame, frame);
  simulation.runFor(20ms);
  bob.radio.losePeer(aliceAddress);
  bob.set(Role::nan, Request::nanOutOfBandActionFrame, frame);
  simulation.runFor(1s);

  EXPECT_THAT(bob.take(Event::nanOutOfBandActionFrameStatus),
              ElementsAre("0500 01000000 00000000"_hex, "0500 02000000 00000000"_hex));
  const auto received = alice.take<morvane80211_nan_oob_act_frm_rx_data>(Event::nanOutOfBandActionFrameReceived);
  ASSERT_THAT(received, SizeIs(1));
  EXPECT_EQ(received[0].srcAddr, bobAddress);
  EXPECT_EQ(copyOf(bytesOf(received[0].payload).first(5)), "0200 0409 00"_hex);
  const auto statistics =
      bob.get(Role::nan, Request::nanDataSessionStatistics, morvane80211_nan_data_session_statistics{aliceAddress});
  EXPECT_EQ(statistics->packetsOn5GCount, 1U);
  EXPECT_EQ(statistics->txNoACKCount, 1U);
}

TEST_F(NANDeviceTest, AStrangerCanNeitherFillTheTablesForGoodNorEndADatapath) {
  SessionID session = 0;
  SimulatedAir::current().tap = [&](const Frame& frame) {
    if (const auto* request = std::get_if<DatapathRequest>(&frame.body)) session = request->session;
  };
  requestDatapath(1);
  respond(1);
  const auto send = [&](std::uint8_t stranger, Frame::Body body) {
    alice.radio.injectFrame({Role::nan, {2, stranger}, aliceAddress, 0, 0, std::move(body)});
  };
  send(1, DatapathEnd{session});
  send(1, DatapathRequest{1, 1, initiatorData});
  for (std::uint8_t stranger = 1; stranger < 200; ++stranger)
    send(stranger, DatapathRequest{stranger, 2, {2, stranger}});
  EXPECT_THAT(alice.take(Event::nanDatapathRequestReceived), SizeIs(64));

  simulation.runFor(10s);
  EXPECT_THAT(endings(alice), testing::AllOf(SizeIs(63), testing::Each(testing::Key(2))));
}

}  // namespace
}  // namespace standins::radio
