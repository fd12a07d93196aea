// Whole daemons on virtual radios, driven by their clients.

#include <gmock/gmock.h>

#include "peerlinkdCore/NANLink/NANPeerTable.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "platform/drvbus/NANRequestRecords.h"
#include "platform/log/Log.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

struct Datapaths : testing::Test {
  using Reason = hopkit::WiFiAwareTerminationReason;
  using Secret = platform::crypto::SecretBytes;
  using PortInfo = hopkit::WiFiAwarePublishDatapathServiceSpecificInfo;
  using Offer = hopkit::WiFiAwarePublishDatapathConfiguration;
  using Wish = hopkit::WiFiAwareDatapathConfiguration;

  /// Alice publishes and Bob finds her.
  void meet(const Offer& offer = {}) {
    search.reset();
    chat.emplace(hopkit::WiFiAwarePublishConfiguration{.serviceName = "chat", .datapathConfiguration = offer},
                 alice.client.queue);
    simulation.runFor(1s);
    search.emplace(hopkit::WiFiAwareSubscribeConfiguration{"chat"}, bob.client.queue);
    ASSERT_TRUE(simulation.runUntil([&] { return !search->found.empty(); }, 15s));
  }

  std::unique_ptr<DataLink> connect(Wish wish = {}) {
    wish.discoveryResult = search->found.back();
    auto link = std::make_unique<DataLink>(std::move(wish), bob.client.queue);
    simulation.runFor(1s);
    return link;
  }

  /// Returns the records of the requests with this number that the node's radio has accepted.
  template <class Record>
  static std::vector<Record> accepted(Node& node, platform::drvbus::Request number) {
    std::vector<Record> records;
    for (const auto& request : node.radio().requests()) {
      if (request.number == number && request.status == 0)
        records.push_back(platform::loadPrefix<Record>(request.data).value());
    }
    return records;
  }

  void expectNoDatapath() {
    simulation.runFor(1s);
    EXPECT_THAT(chat->dataSessions, testing::IsEmpty());
    for (auto* node : {&alice, &bob}) {
      EXPECT_EQ(node->census().datapaths, 0U) << node->machine.name;
      EXPECT_EQ(node->neighborCount(), 0U) << node->machine.name;
    }
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
  std::optional<Publication> chat;
  std::optional<Subscription> search;
};

TEST_F(Datapaths, ComesUpWithAnAgreedKeyAndLeavesNothingBehind) {
  const PortInfo port{.servicePort = 8080, .hostname = "alice"};
  meet({.serviceSpecificInfo = port});
  const auto link = connect();
  simulation.runFor(60s);
  ASSERT_TRUE(link->isUp());
  EXPECT_EQ(link->peerAddress, search->found[0].publisherAddress);
  EXPECT_EQ(link->peerInfo, port);
  EXPECT_NE(link->interfaceIndex, 0U);
  EXPECT_THAT(chat->dataSessions, testing::ElementsAre(hopkit::WiFiAwarePublisher::Handle{1, *link->ownAddress}));
  EXPECT_EQ(alice.neighborCount(), 1U);
  EXPECT_EQ(bob.neighborCount(), 1U);
  for (const auto& entry : log.entries()) EXPECT_LT(entry.level, platform::LogLevel::error) << entry.message;

  link->datapath.cancel();
  expectNoDatapath();
  EXPECT_EQ(link->ending, hopkit::Error{Reason::userRequested});
  chat.reset();
  search.reset();
  simulation.runFor(1s);
  EXPECT_EQ(alice.census(), NANCensus{});
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_F(Datapaths, ComesUpExactlyWhenBothEndsHoldTheSameKey) {
  const Secret key{ByteString(32, 7)}, otherKey{ByteString(32, 8)}, sesame{asBytes("sesame")};
  const ByteString id(16, 9);
  const struct {
    std::string_view name;
    hopkit::WiFiAwarePublishDatapathSecurityConfiguration offered;
    Wish wish;
    bool connects;
  } cases[] = {
      {"passphrase", {.passphraseList = {sesame}}, {.passphrase = sesame}, true},
      {"wrong passphrase", {.passphraseList = {sesame}}, {.passphrase = Secret{asBytes("barley")}}, false},
      {"no passphrase", {.passphraseList = {sesame}}, {}, false},
      {"key", {.pmkList = {key}}, {.pmk = key}, true},
      {"second key", {.pmkList = {otherKey, key}}, {.pmk = key}, false},
      {"named key", {.pmkList = {key}, .pmkID = id}, {.pmk = key, .pmkID = id}, true},
      {"another key of that name", {.pmkList = {key}, .pmkID = id}, {.pmk = otherKey, .pmkID = id}, false},
      {"zero key", {.pmkList = {Secret{32}}}, {.pmk = Secret{32}}, false},
  };
  for (const auto& [name, offered, wish, connects] : cases) {
    SCOPED_TRACE(name);
    meet({.securityConfiguration = offered});
    auto link = connect(wish);
    EXPECT_EQ(link->isUp(), connects);
    EXPECT_EQ(link->ending.has_value(), !connects);
    EXPECT_EQ(chat->dataSessions.size(), connects ? 1U : 0U);
    link.reset();
    expectNoDatapath();
  }
}

TEST_F(Datapaths, TellsEachEndOfTheOthersBandsAndNetwork) {
  const auto seenBy = [](Node& node, Node& other) {
    const WiFiAddress address{other.radio().address(standins::radio::Role::nan)};
    return node.daemon().run([&] {
      return nanMain().runAndWait(
          [&] { return *P2PMain::current()->controller().nanInterface()->peers().find(address); });
    });
  };
  const auto channelOf = [](const NANPeer& peer) {
    return peer.extendedWLANInfrastructure.value().operatingChannelInformation.channelNumber;
  };
  bob.radio().configure(
      [](auto& radio) { std::erase(radio.capabilities, platform::drvbus::Capability::simultaneousDualBand); });
  alice.radio().putNetwork({.ssid = "Attic", .channel = 36});
  alice.radio().join("Attic");
  meet();
  const auto link = connect();
  EXPECT_TRUE(seenBy(bob, alice).supportsSimultaneousDualBand);
  EXPECT_FALSE(seenBy(alice, bob).supportsSimultaneousDualBand);
  EXPECT_TRUE(seenBy(alice, bob).deviceCapability.value().supportedBands.contains(NANBitmap::BandFlag::band5GHz));
  EXPECT_EQ(channelOf(seenBy(bob, alice)), 36);
  // The addresses of the network would tell a neighbour who this is.
  const auto network = seenBy(bob, alice).extendedWLANInfrastructure.value();
  EXPECT_EQ(network.accessPointBSSID, WiFiAddress{});
  EXPECT_EQ(network.infrastructureMACAddress, WiFiAddress{});

  alice.radio().leave();
  simulation.runFor(2s);
  EXPECT_EQ(channelOf(seenBy(bob, alice)), 0);
}

TEST_F(Datapaths, IsSharedByClientsThatAskForNoMoreAndEndsForAllOfThem) {
  meet({hopkit::WiFiAwareServiceType::lowLatency});
  const auto first = connect();
  auto joined = connect();
  EXPECT_TRUE(joined->isUp());
  EXPECT_EQ(chat->dataSessions.size(), 1U);
  auto stronger = connect({.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  EXPECT_EQ(chat->dataSessions.size(), 2U);
  EXPECT_NE(stronger->interfaceIndex, first->interfaceIndex);

  joined.reset();
  simulation.runFor(1s);
  EXPECT_EQ(first->ending, hopkit::Error{Reason::userRequested});
  EXPECT_TRUE(stronger->isUp());
  EXPECT_EQ(bob.neighborCount(), 2U);  // The peer of the companion is entered on the discovery interface too.
  stronger.reset();
  expectNoDatapath();
}

TEST_F(Datapaths, IsSharedAlsoWhenThereIsNoPlaceForAnother) {
  bob.radio().configure([](auto& radio) { radio.mostDatapaths = 1; });
  meet();
  const auto link = connect(), joined = connect();
  EXPECT_TRUE(joined->isUp());
}

TEST_F(Datapaths, TellsEachClientWhereItsControlTrafficGoesAndHowStrongThePeerIs) {
  meet({hopkit::WiFiAwareServiceType::lowLatency});
  const auto link = connect({.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  std::optional<std::uint32_t> controlInterface;
  std::optional<std::int32_t> signalStrength;
  const hopkit::WiFiAwareDatapath joined{
      {.discoveryResult = search->found.back(), .serviceType = hopkit::WiFiAwareServiceType::lowLatency},
      bob.client.queue,
      {.receivedControlDataAddress = [&](const auto&, const auto&, auto index) { controlInterface = index; },
       .updatedPeerRSSI = [&](std::int32_t dBm) { signalStrength = dBm; }}};
  joined.setWantsPeerRSSIUpdates(true);
  simulation.runFor(100ms);
  link->datapath.setWantsPeerRSSIUpdates(false);
  simulation.runFor(5s);
  EXPECT_EQ(chat->dataSessions.size(), 1U);
  EXPECT_TRUE(controlInterface);
  EXPECT_TRUE(signalStrength);
}

TEST_F(Datapaths, IsNotSharedByAClientThatHasAKeyForTheRightPeer) {
  meet();
  const auto link = connect();
  EXPECT_FALSE(connect({.pmk = Secret{ByteString(32, 7)}})->isUp());
  EXPECT_TRUE(link->isUp());
}

TEST_F(Datapaths, IsNotEndedByAnotherUser) {
  meet();
  const auto link = connect();
  const Node::Client guest{bob, Node::Client::entitledProgram, 1001};
  std::optional<DataLink> theirs{std::in_place, Wish{.discoveryResult = search->found.back()}, guest.queue};
  simulation.runFor(1s);
  EXPECT_TRUE(theirs->isUp());
  theirs.reset();
  simulation.runFor(1s);
  EXPECT_TRUE(link->isUp());
}

TEST_F(Datapaths, IsSharedOnlyByClientsThatListenOnThePortThatThePublisherWasTold) {
  meet();
  const auto link = connect({.serviceSpecificInfo = PortInfo{.servicePort = 1111}});
  const auto alike = connect({.serviceSpecificInfo = PortInfo{.servicePort = 1111}}), silent = connect();
  EXPECT_EQ(chat->dataSessions.size(), 1U);
  const auto other = connect({.serviceSpecificInfo = PortInfo{.servicePort = 2222}});
  EXPECT_EQ(chat->dataSessions.size(), 2U);
}

TEST_F(Datapaths, EveryRequestOfThePublisherToEndItIsAnswered) {
  meet();
  const auto link = connect();
  const auto handle = *chat->dataSessions.begin();
  std::vector<std::optional<hopkit::Error>> answers;
  const auto terminate = [&] {
    chat->publisher.terminateDataSession(handle, [&](auto error) { answers.push_back(error); });
  };
  terminate();
  expectNoDatapath();
  terminate();
  simulation.runFor(1s);
  EXPECT_TRUE(answers == (decltype(answers){std::nullopt, hopkit::Error{PeerlinkError::invalidHandle}}));
  EXPECT_EQ(link->ending, hopkit::Error{Reason::userRequested});
}

TEST_F(Datapaths, TellsTheInitiatorThePortThatThePublisherGaveLast) {
  meet({.serviceSpecificInfo = PortInfo{.servicePort = 8080}});
  const auto early = connect();
  const PortInfo moved{.servicePort = 9090, .hostname = "alice"};
  std::vector<std::optional<hopkit::Error>> answers;
  chat->publisher.updateDatapathServiceSpecificInfo(moved, [&](auto error) { answers.push_back(error); });
  simulation.runFor(1s);
  EXPECT_TRUE(answers == decltype(answers){std::nullopt});
  EXPECT_EQ(connect()->peerInfo, moved);
}

TEST_F(Datapaths, PassesEachEndsLinkStatusToItsDriver) {
  using Status = hopkit::WiFiAwareDataSessionLinkStatus;
  using platform::drvbus::morvane80211_nan_dp_link_status, platform::drvbus::Request;
  meet();
  const auto link = connect();
  for (auto* node : {&alice, &bob}) node->radio().recordRequests();
  chat->publisher.updateLinkStatus({7, *link->ownAddress}, Status::idle);  // There is no such session.
  chat->publisher.updateLinkStatus(*chat->dataSessions.begin(), Status::active);
  link->datapath.updateLinkStatus(Status::idle);
  simulation.runFor(1s);

  for (auto* node : {&alice, &bob}) {
    SCOPED_TRACE(node->machine.name);
    const auto records = accepted<morvane80211_nan_dp_link_status>(*node, Request::nanDatapathLinkStatus);
    ASSERT_EQ(records.size(), 1U);
    EXPECT_EQ(records[0].dp_id, link->instanceID);
    EXPECT_EQ(WiFiAddress{records[0].initiator_data_address},
              WiFiAddress{bob.radio().address(standins::radio::Role::nan)});
    EXPECT_EQ(records[0].link_status, node == &alice ? 1U : 0U);
  }
}

TEST_F(Datapaths, WritesIssueReportsToTheDriversLogAtMostOnceInFiveSeconds) {
  using platform::drvbus::morvane80211_debug_info, platform::drvbus::Request, testing::EndsWith;
  meet();
  const auto link = connect();
  for (auto* node : {&alice, &bob}) node->radio().recordRequests();
  for (std::uint64_t packet : {100, 101, 102}) {
    chat->publisher.reportIssue(*chat->dataSessions.begin(), {packet});
    link->datapath.reportIssue({packet});
    simulation.runFor(3s);
  }

  for (auto* node : {&alice, &bob}) {
    std::vector<std::string> lines;
    for (const auto& record : accepted<morvane80211_debug_info>(*node, Request::debugInfo))
      lines.emplace_back(record.command);
    EXPECT_THAT(lines, testing::ElementsAre(EndsWith("Glitch 100"), EndsWith("Glitch 102"))) << node->machine.name;
  }
}

TEST_F(Datapaths, OutlivesThePublishAndTheSubscribe) {
  meet();
  auto link = connect();
  chat->publisher.cancel();
  search->subscriber.cancel();
  simulation.runFor(60s);
  EXPECT_EQ(search->ending, hopkit::Error{Reason::userRequested});
  EXPECT_TRUE(link->isUp());
  link.reset();
  simulation.runFor(1s);
  EXPECT_EQ(alice.census(), NANCensus{});
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_F(Datapaths, EndAtThePeerEvenIfTheDriverRefusesAtFirst) {
  meet();
  auto link = connect();
  bob.radio().refuse({.number = platform::drvbus::Request::nanDatapathTerminate, .times = 2});
  link.reset();
  simulation.runFor(5s);
  EXPECT_EQ(chat->dataSessions.size(), 0U);
}

TEST_F(Datapaths, OneWhoseRequestHasFailedEndsAtBothRadiosEvenIfOnlyTheAnswerWasLost) {
  meet();
  bob.radio().refuse({.number = platform::drvbus::Request::nanDatapathRequest, .times = 1, .isCarriedOut = true});
  const auto link = connect();
  EXPECT_TRUE(link->ending);
  simulation.runFor(3s);
  expectNoDatapath();
}

TEST_F(Datapaths, APublishWhoseCancellationIsRefusedAtFirstLeavesTheAir) {
  meet();
  const Subscription keepsNANOn{{.serviceName = "other"}, alice.client.queue};
  simulation.runFor(1s);
  alice.radio().refuse({.times = 1});
  chat->publisher.cancel();
  simulation.runFor(2s);
  const Subscription late{{.serviceName = "chat"}, bob.client.queue};
  simulation.runFor(3s);
  EXPECT_TRUE(chat->ending);
  EXPECT_TRUE(late.found.empty());
}

TEST_F(Datapaths, WhatIsMeantForAnEndedServiceReachesNoOther) {
  const Offer offer{.securityConfiguration = {{.pmkList = {Secret{ByteString(32, 1)}}}}};
  const Publication keepsNANOn{{.serviceName = "other"}, alice.client.queue};
  meet(offer);
  chat.reset();
  simulation.runFor(1s);
  const Publication game{{.serviceName = "game", .datapathConfiguration = offer}, alice.client.queue};
  simulation.runFor(1s);
  search->subscriber.sendMessage(hopkit::WiFiAwarePeer::of(search->found.back()), asBytes("hello"));
  const auto link = connect({.pmk = Secret{ByteString(32, 1)}});
  EXPECT_FALSE(link->isUp());
  EXPECT_THAT(game.dataSessions, testing::IsEmpty());
  EXPECT_THAT(game.messages, testing::IsEmpty());
}

TEST_F(Datapaths, TheInitiatorBringsItBackWhenTheOtherEndWasResetRightAfterTheStart) {
  meet();
  const auto link = connect();
  alice.radio().reset();
  simulation.runFor(30s);
  EXPECT_TRUE(link->isUp());
  EXPECT_EQ(chat->dataSessions.size(), 1U);
}

TEST_F(Datapaths, ComesBackAfterAResetAlthoughADriverIsBusyOnce) {
  using platform::drvbus::Request;
  const struct {
    Node& resetNode;
    Node& busyNode;
    Request refused;
  } rows[] = {{alice, alice, Request::nanOutOfBandActionFrame},
              {alice, bob, Request::nanDatapathTerminate},
              {alice, alice, Request::nanDatapathResponse},
              {bob, bob, Request::nanDatapathRequest}};
  meet();
  const auto link = connect();
  for (const auto& [resetNode, busyNode, refused] : rows) {
    simulation.runFor(10s);
    busyNode.radio().refuse({.status = platform::errors::busy, .number = refused, .times = 1});
    resetNode.radio().reset();
    simulation.runFor(30s);
    ASSERT_TRUE(link->isUp()) << textOf(refused);
    EXPECT_EQ(chat->dataSessions.size(), 1U) << textOf(refused);
  }
}

TEST_F(Datapaths, APublishThatABusyDriverHasRefusedOnceAfterAResetTurnsNobodyAway) {
  meet();
  alice.radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::nanPublish, .times = 1});
  alice.radio().reset();
  simulation.runFor(1s);
  const auto link = connect();
  EXPECT_TRUE(link->isUp());
}

TEST_F(Datapaths, AnAnswerThatABusyDriverHasRefusedIsGivenAgain) {
  meet();
  alice.radio().refuse(
      {.status = platform::errors::busy, .number = platform::drvbus::Request::nanDatapathResponse, .times = 2});
  const auto link = connect();
  simulation.runFor(4s);
  EXPECT_TRUE(link->isUp());
}

TEST_F(Datapaths, ThePublisherIsToldOfANewInitiatorThatComesInPlaceOfTheFormer) {
  const Publication keepsNANOn{{.serviceName = "other"}, bob.client.queue};
  std::vector<int> ports;
  const hopkit::WiFiAwarePublisher publisher{
      {.serviceName = "chat"}, alice.client.queue, {.dataConfirmed = [&](const auto&, auto, const auto& info) {
        ports.push_back(info.value().servicePort);
      }}};
  for (const std::uint16_t port : {1111, 2222}) {
    const Node::Client program{bob};
    const Subscription chatSearch{{"chat"}, program.queue};
    ASSERT_TRUE(simulation.runUntil([&] { return !chatSearch.found.empty(); }, 15s));
    const DataLink link{{.discoveryResult = chatSearch.found.back(), .serviceSpecificInfo = {{.servicePort = port}}},
                        program.queue};
    simulation.runFor(10s);
    EXPECT_TRUE(link.isUp());
    alice.radio().reset();
    simulation.runFor(600ms);  // Alice now waits for the initiator to come back, but its program ends.
  }
  EXPECT_THAT(ports, testing::ElementsAre(1111, 2222));
}

TEST_F(Datapaths, TheInitiatorBringsItBackAfterAResetAndAfterTheLossOfItsInterface) {
  meet();
  const auto link = connect();
  bob.radio().reset();
  simulation.runFor(30s);
  bob.radio().removeInterface(standins::radio::Role::nan);
  EXPECT_TRUE(connect()->ending);  // There is no interface that this client could be told.
  bob.radio().restoreInterface(standins::radio::Role::nan);
  simulation.runFor(30s);
  EXPECT_TRUE(link->isUp());
  EXPECT_EQ(chat->dataSessions.size(), 1U);
  EXPECT_EQ(bob.neighborCount(), 1U);
  EXPECT_EQ(log.count("datapath established with"), 6U);
}

TEST_F(Datapaths, ALowLatencyOneHasItsInterfaceAgainAfterTheLossDuringAReset) {
  meet({hopkit::WiFiAwareServiceType::lowLatency});
  const auto link = connect({.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  for (auto* node : {&alice, &bob}) {
    node->radio().reset();
    node->radio().removeInterface(standins::radio::Role::nan);
    node->radio().restoreInterface(standins::radio::Role::nan);
    simulation.runFor(30s);
    EXPECT_TRUE(link->isUp());
    EXPECT_EQ(node->neighborCount(), 2U);  // One is on the discovery interface.
  }
}

}  // namespace
}  // namespace peerlink
