// Whole daemons on virtual radios. Bob has the internet, and Alice and Carol would like some.

#include <gmock/gmock.h>

#include "platform/drvbus/NANEventRecords.h"
#include "platform/drvbus/NANRequestRecords.h"
#include "platform/log/Log.h"
#include "platform/net/Stack.h"
#include "platform/sharing/SharingBroker.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "standins/credsync/CredentialSync.h"
#include "testing/AwaitResult.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

using platform::SharingBroker, platform::drvbus::Request, standins::radio::Role;
using Sharing = hopkit::WiFiAwareInternetSharingConfiguration;

// Tests step simulated time by hand and then look at what the daemons and radios hold. The usual
// course is to open a parent datapath with openParent, let the internet datapath follow it while
// time runs, check both ends, and finish with expectNothingLeft. In the relay the roles are
// reversed: the machine that publishes the screen asks for internet, and the one that connects to
// it provides.
struct SharedInternet : testing::Test {
  static Node::Setup setup(std::string option) { return {.preferences = {{"internetSharingOptions", option}}}; }

  // The channel is also the last byte of the BSSID, so each channel stands for a different access
  // point: joining 149 and then 52 is a roam, not just a change of frequency. The assertion leaves
  // this function only, so a test goes on after a failed join.
  static void join(Node& node, std::uint8_t channel) {
    const auto ssid = fmt::format("Channel {}", channel);
    node.radio().putNetwork({.ssid = ssid, .bssid = {2, 0, 0, 0, 0, channel}, .channel = channel});
    ASSERT_EQ(node.radio().join(ssid), 0);
  }

  // Alice and Bob start on different channels, 36 and 149, which is enough for Alice to want
  // internet from Bob under the default policy. valuesSent reads the requests recorded from here
  // on, so the joins above are not among them.
  void SetUp() override {
    join(bob, 149);
    join(alice, 36);
    for (auto* node : {&alice, &bob}) node->radio().recordRequests();
  }

  // The publisher of this offer is the one that asks for internet, and it asks the machines that
  // connect to it. Nothing is shared unless the other side connects with the matching wish, as
  // watchScreen does.
  static hopkit::WiFiAwarePublishConfiguration screenOffer(
      hopkit::WiFiAwareServiceType type = hopkit::WiFiAwareServiceType::lowLatency) {
    return {.serviceName = "screen",
            .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{.serviceType = type},
            .internetSharingConfiguration = Sharing::automaticallyRequestInternetFromInitiators()};
  }

  /// The requester offers a screen, and the provider opens the low-latency datapath to it on which both policies act.
  void openParent(Node& requester, Node& provider,
                  hopkit::WiFiAwareServiceType type = hopkit::WiFiAwareServiceType::lowLatency) {
    // The offer has to be in place before watchScreen looks for it. An earlier publication held in
    // screen is ended by the emplace.
    screen.emplace(screenOffer(type), requester.client.queue);
    parent = watchScreen(provider, type);
  }

  // Kept apart from openParent so that a test can add a second provider to the same offer and own
  // its link itself. expectNothingLeft ends only parent and screen, so such a link has to be reset
  // before it is called.
  std::unique_ptr<DataLink> watchScreen(Node& provider,
                                        hopkit::WiFiAwareServiceType type = hopkit::WiFiAwareServiceType::lowLatency) {
    return connect(
        provider, "screen",
        {.serviceType = type, .internetSharingConfiguration = Sharing::automaticallyProvideInternetToResponder()});
  }

  // The link comes back whether or not it was established, because several tests expect it to
  // fail. Callers that need it check isUp or ending themselves.
  std::unique_ptr<DataLink> connect(Node& node, std::string service, hopkit::WiFiAwareDatapathConfiguration wish) {
    const Subscription search{{.serviceName = std::move(service)}, node.client.queue};
    // The outcome of the wait is not examined here. If nothing was found within 15 seconds, at(0)
    // below throws and the test fails there.
    simulation.runUntil([&] { return !search.found.empty(); }, 15s);
    wish.discoveryResult = search.found.at(0);
    auto link = std::make_unique<DataLink>(std::move(wish), node.client.queue);
    // These three seconds cover the datapath itself and what the policies do right after it.
    // ThePreferenceOverridesTheChannels relies on this when it counts two datapaths as soon as
    // openParent returns.
    simulation.runFor(3s);
    return link;
  }

  // The lookup runs inside the node's daemon because the broker is reached through current(),
  // which has to answer for that machine and not for the test.
  static std::size_t bridgeCount(Node& node) {
    return node.daemon().run([] { return SharingBroker::current().runningServices().size(); });
  }

  static bool isDataLinkUp(Node& node) {
    return node.daemon().run([] { return platform::net::Stack::current().isUp("nandata0"); });
  }

  /// Gives the values of a switch that the radio has accepted, in their order.
  template <class Record>
  static std::vector<bool> valuesSent(Node& node, Request number, auto Record::* field) {
    std::vector<bool> values;
    for (const auto& request : node.radio().requests()) {
      // Refused requests are left out, so the list shows what the radio holds and not what was
      // tried. If on is accepted, one off is refused and the next off is accepted, the result is
      // true, false.
      if (request.number != number || request.status != 0) continue;
      values.push_back(platform::loadPrefix<Record>(request.data).value().*field != 0);
    }
    return values;
  }
  static std::vector<bool> powerSaveLimits(Node& node) {
    return valuesSent(node, Request::nanPowerSaveRestriction,
                      &platform::drvbus::morvane80211_nan_ps_restriction::enable);
  }
  static std::vector<bool> relayStatuses(Node& node) {
    return valuesSent(node, Request::nanInfraRelayStatus, &platform::drvbus::morvane80211_nan_ir_status::status);
  }

  // The statistics belong to the daemon's NAN queue, so the read goes into the daemon first and
  // then waits for a turn on that queue. The result is empty when no sharing is being counted,
  // which expectNothingLeft relies on.
  static std::optional<NANInternetSharingStatistics> statisticsOf(Node& node) {
    return node.daemon().run([] {
      return nanMain().runAndWait(
          [] { return P2PMain::current()->controller().nanInterface()->internetSharingStatistics; });
    });
  }

  /// Gives the count of served requesters in Bob's report, and the relay status in Alice's.
  std::pair<std::int64_t, bool> reportedRelay() {
    // No report gives a count of -1, so a reply that fails to arrive matches neither of the pairs
    // that the tests expect, (0, false) and (1, true).
    std::pair<std::int64_t, bool> relay{-1, false};
    parent->datapath.generateStatisticsReport(
        [&](const auto& result) { relay.first = result.value().infraRelayRequestersCount.value(); });
    // Alice's half is read from the first data session of the screen, so the parent must have been
    // established before this is called.
    screen->publisher.generateStatisticsReport(*screen->dataSessions.begin(), [&](const auto& result) {
      relay.second = result.value().infraRelayOperationStatus.value();
    });
    // Both replies are written into the local pair while this runs, so the time has to pass before
    // the pair is returned.
    simulation.runFor(100ms);
    return relay;
  }

  // Ends the parent and then checks that each given node has undone all that sharing had set up.
  // Tests that never filled parent or screen can call it too, as resetting an empty one does
  // nothing.
  void expectNothingLeft(std::initializer_list<Node*> nodes) {
    parent.reset();
    screen.reset();
    // Long enough for a refused request to be repeated and for a daemon that has just started to
    // finish clearing up.
    simulation.runFor(20s);
    for (auto* node : nodes) {
      SCOPED_TRACE(node->machine.name);
      // A default census is all zeros: no publish, subscribe or datapath may be left.
      EXPECT_EQ(node->census(), NANCensus{});
      EXPECT_EQ(bridgeCount(*node), 0U);
      EXPECT_FALSE(isDataLinkUp(*node));
      EXPECT_FALSE(statisticsOf(*node));
      // A switch may never have been touched, but if it was, the last value that the radio
      // accepted must be off. So an empty list and true, false pass, while true alone fails.
      for (const auto& values : {powerSaveLimits(*node), relayStatuses(*node)}) {
        EXPECT_TRUE(values.empty() || !values.back());
      }
    }
  }

  // The order of these members matters, as they are destroyed in reverse: the parent and the
  // screen go while their nodes still exist, and the nodes go before the simulation they run in.
  // The log capture comes before the nodes so that it also sees their daemons start.
  platform::Simulation simulation;
  platform::LogCapture log;
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
  std::optional<Publication> screen;
  std::unique_ptr<DataLink> parent;
};

TEST_F(SharedInternet, ThePoliciesShareForAsLongAsTheParentLasts) {
  // Channel 100 is one that requires radar detection, which is why Bob's statistics give
  // dfsChannel as the policy state below.
  join(alice, 100);
  openParent(alice, bob);
  simulation.runFor(30s);
  ASSERT_TRUE(parent->isUp());
  EXPECT_EQ(bridgeCount(bob), 1U);
  // While she is served, Alice has left her own network, and her search has ended because she has
  // found a provider. Other tests use the missing network alone as the sign that a requester is
  // being served.
  EXPECT_FALSE(alice.radio().network());
  EXPECT_EQ(alice.census().subscribes, 0U);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  const auto statistics = statisticsOf(bob).value();
  ASSERT_EQ(statistics.requesters.size(), 1U);
  EXPECT_EQ(statistics.requesters.begin()->second.policy, InternetSharingPolicyChannelState::dfsChannel);
  // A successful run must not log errors, apart from the one message that is skipped here.
  for (const auto& entry : log.entries()) {
    // The infrastructure manager reports it as an error that Alice has left her network.
    if (entry.message.starts_with("Not a valid infra channel: 0[")) continue;
    EXPECT_LT(entry.level, platform::LogLevel::error) << entry.message;
  }

  // The first attempt to switch the relay status off will be refused. The check of relayStatuses
  // at the end can then pass only if the daemon sends it again.
  alice.radio().refuse({.status = platform::errors::busy, .number = Request::nanInfraRelayStatus, .times = 1});
  expectNothingLeft({&alice, &bob});
  EXPECT_EQ(alice.radio().network().value().channel, 100);
  // Exactly one on and one off at each end: the limit is neither repeated while sharing runs nor
  // left behind.
  EXPECT_THAT(powerSaveLimits(alice), testing::ElementsAre(true, false));
  EXPECT_THAT(powerSaveLimits(bob), testing::ElementsAre(true, false));
  EXPECT_THAT(relayStatuses(alice), testing::ElementsAre(true, false));
}

TEST_F(SharedInternet, ARequesterAsksAgainAfterAFailure) {
  const auto offerLeases = [&](bool offers) {
    bob.radio().configure([=](auto& radio) { radio.offersLeases = offers; });
  };
  // Without a lease Alice gets no address, so her first attempts come to nothing although the
  // datapath itself can be made. The parent has to survive that, since the later success is
  // reported through it.
  offerLeases(false);
  openParent(alice, bob);
  simulation.runFor(20s);
  offerLeases(true);
  simulation.runFor(20s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ProvidersThatCannotShareAreAskedInTurn) {
  Node carol{simulation, "carol"};
  join(carol, 149);
  // Neither provider can hand out an address, so Alice keeps moving from one to the other for the
  // whole two minutes.
  for (auto* node : {&bob, &carol}) node->radio().configure([](auto& radio) { radio.offersLeases = false; });
  openParent(alice, bob);
  auto second = watchScreen(carol);
  simulation.runFor(120s);
  std::vector<platform::MACAddress> asked;
  // Alice is the responder of both parents, so the datapath requests that her own radio sends are
  // those for internet.
  for (const auto& request : alice.radio().requests()) {
    if (request.number != Request::nanDatapathRequest) continue;
    using Record = platform::drvbus::morvane80211_nan_dp_request;
    asked.push_back(platform::loadPrefix<Record>(request.data).value().responder_nan_addr);
  }
  EXPECT_THAT(asked, testing::SizeIs(testing::Ge(4U)));
  // No provider may be asked twice in a row. Bob, Carol, Bob, Carol passes and Bob, Bob, Carol
  // fails. Together with the minimum of four requests this means that each of the two was asked at
  // least twice.
  EXPECT_EQ(std::ranges::adjacent_find(asked), asked.end());
  second.reset();
  expectNothingLeft({&alice, &bob, &carol});
}

TEST_F(SharedInternet, ANewProviderIsAskedAtOnceHoweverOftenAnotherHasFailed) {
  bob.radio().configure([](auto& radio) { radio.offersLeases = false; });
  openParent(alice, bob);
  // Ten minutes of failures let the wait before Bob is asked again grow long. Carol must not
  // inherit that wait.
  simulation.runFor(600s);
  Node carol{simulation, "carol"};
  join(carol, 149);
  auto second = watchScreen(carol);
  simulation.runFor(5s);
  // Carol has had eight seconds, three of them in watchScreen. That Alice is off her network shows
  // that she is already served.
  EXPECT_FALSE(alice.radio().network());
  second.reset();
  expectNothingLeft({&alice, &bob, &carol});
}

TEST_F(SharedInternet, OneOfTwoMachinesThatAskEachOtherIsServed) {
  // Each side both offers a screen and connects to the other's, so each is requester and provider
  // at once. The members are made in their order here: the offer is out before the search starts,
  // and the link is added later by connect.
  struct Side {
    explicit Side(Node& node) : node{node} {}
    void connect() {
      link.emplace(hopkit::WiFiAwareDatapathConfiguration{.discoveryResult = search.found.at(0),
                                                          .serviceType = hopkit::WiFiAwareServiceType::lowLatency,
                                                          .internetSharingConfiguration =
                                                              Sharing::automaticallyProvideInternetToResponder()},
                   node.client.queue);
    }
    Node& node;
    Publication own{screenOffer(), node.client.queue};
    Subscription search{{.serviceName = "screen"}, node.client.queue};
    std::optional<DataLink> link;
  } sides[] = {Side{alice}, Side{bob}};
  // Both searches must have found something before either side connects, or at(0) in connect
  // throws. Connecting one right after the other makes the two requests cross.
  simulation.runFor(3s);
  for (auto& side : sides) side.connect();
  simulation.runFor(60s);
  // The sum is checked because either side may win. Two bridges would mean that each gets its
  // internet from the other, and none that both gave way.
  EXPECT_EQ(bridgeCount(alice) + bridgeCount(bob), 1U);
}

TEST_F(SharedInternet, ARequesterAsksWhenItsNetworkChanges) {
  // On Bob's own channel Alice has no need to leave her network, so at first she does not ask and
  // the report is (0, false). It is the later move to channel 40 that has to start the request,
  // since the parent stays as it was.
  join(alice, 149);
  openParent(alice, bob);
  EXPECT_EQ(reportedRelay(), std::pair(0L, false));
  join(alice, 40);
  simulation.runFor(3s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, AGuestReturnsToItsNetworkWhenTheHotspotEnds) {
  // Three ways for a hotspot to end: its program cancels it, its program dies, or the driver ends
  // the publish. The guest has to notice each of them and go back to its network.
  const std::function<void(Node::Client&, Publication&)> endings[] = {
      [](auto&, auto& hotspot) { hotspot.publisher.cancel(); }, [](auto& program, auto&) { program.process.kill(); },
      [&](auto&, auto& hotspot) {  // After the first end the daemon gives the publish to the driver again.
        const platform::drvbus::morvane80211_nan_publish_terminated_event_data end{*hotspot.instanceID, {}};
        for (int i = 0; i < 2; ++i) {
          bob.radio().injectEvent(Role::nan, platform::drvbus::Event::nanPublishTerminated, platform::bytesOf(end));
        }
      }};
  for (const auto& end : endings) {
    // Each round has its own client, because the second ending kills the process.
    Node::Client program{bob};
    Publication hotspot{
        {.serviceName = "hotspot", .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")},
        program.queue};
    // This guest asks for internet explicitly, with no parent and no policy involved. It must have
    // left its network by now, or the check after the ending would prove nothing.
    const auto guest =
        connect(alice, "hotspot", {.internetSharingConfiguration = Sharing::requestInternetFromResponder()});
    ASSERT_FALSE(alice.radio().network());
    end(program, hotspot);
    simulation.runFor(5s);
    EXPECT_TRUE(guest->ending);
    EXPECT_TRUE(alice.radio().network());
  }
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, AProviderThatKeepsFailingIsAskedLessAndLessOften) {
  // Bob's one sharing session is taken by Carol, so he accepts Alice's datapath and then gives it up.
  Node carol{simulation, "carol"};
  std::optional<Publication> hotspot;
  hotspot.emplace(
      hopkit::WiFiAwarePublishConfiguration{
          .serviceName = "hotspot", .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")},
      bob.client.queue);
  // Carol is served first and so holds the session before Alice's policy asks for one.
  auto guest = connect(carol, "hotspot", {.internetSharingConfiguration = Sharing::requestInternetFromResponder()});
  openParent(alice, bob);
  simulation.runFor(60s);
  ASSERT_TRUE(parent->isUp());
  // In about a minute three to six attempts are allowed. Fewer would mean that Alice gives up, and
  // more that the wait between attempts does not grow.
  EXPECT_THAT(log.count("Starting internet sharing requester"), testing::AllOf(testing::Ge(3U), testing::Le(6U)));
  EXPECT_TRUE(alice.radio().network());

  // With the session free again, the wait that has built up must still be short enough for Alice
  // to be served within a minute.
  guest.reset();
  hotspot.reset();
  simulation.runFor(60s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  expectNothingLeft({&alice, &bob, &carol});
}

TEST_F(SharedInternet, AMachineStaysOnTheNetworkThatItsUserHasJoinedSinceItLookedForInternet) {
  Node::Setup singleBand;
  // The capability has to be taken away before the nodes are made from this setup. Such a radio
  // cannot serve two bands at the same time.
  std::erase(singleBand.radio.capabilities, platform::drvbus::Capability::simultaneousDualBand);
  Node carol{simulation, "carol", singleBand}, dana{simulation, "dana", singleBand};
  screen.emplace(screenOffer(), carol.client.queue);
  // Dana has joined no network, so she is a provider with nothing to share. Carol has none either
  // and spends the next minute looking for internet in vain.
  auto withoutInternet = watchScreen(dana);
  simulation.runFor(1min);
  // Now Carol has a network of her own, and only then does a provider with internet appear. The
  // earlier search must not take her off the network that she has since joined.
  join(carol, 149);
  parent = watchScreen(bob);
  simulation.runFor(30s);
  EXPECT_TRUE(carol.radio().network());
  withoutInternet.reset();
  expectNothingLeft({&carol, &bob, &dana});
}

TEST_F(SharedInternet, AMachineWithoutANetworkHasInternetSoonAfterItsProviderCanShareAgain) {
  Node::Setup singleBand;
  std::erase(singleBand.radio.capabilities, platform::drvbus::Capability::simultaneousDualBand);
  Node carol{simulation, "carol", singleBand};
  std::optional<Publication> game{
      std::in_place,
      hopkit::WiFiAwarePublishConfiguration{.serviceName = "game",
                                            .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}},
      carol.client.queue};
  auto player = connect(alice, "game", {});  // Carol now has peers on two channels.
  bob.radio().configure([](auto& radio) { radio.offersLeases = false; });
  openParent(carol, bob);
  // Ten minutes of failures, as in the test of the new provider, but here the same provider
  // recovers. Carol has no network to fall back on, so a long wait would leave her offline: she
  // must be served within a minute.
  simulation.runFor(600s);
  bob.radio().configure([](auto& radio) { radio.offersLeases = true; });
  simulation.runFor(60s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  player.reset();
  game.reset();
  expectNothingLeft({&carol, &bob});
}

TEST_F(SharedInternet, OnlyADatapathThatRequestsItIsDescribedAsANetwork) {
  // The record arrives through a callback, so the simulation is run until it has come. A datapath
  // that is no network gives an error, which counts as false in the first check.
  const auto recordOf = [&](const DataLink& link) {
    return platform::awaitResult<hopkit::Result<platform::Dictionary>>(
        simulation, [&](auto done) { link.datapath.generateCurrentNetworkRecord(done); });
  };
  const Publication chat{{.serviceName = "chat"}, bob.client.queue};
  const auto plain = connect(alice, "chat", {});
  ASSERT_TRUE(plain->isUp());
  EXPECT_FALSE(recordOf(*plain));

  const Publication hotspot{
      {.serviceName = "hotspot", .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")},
      bob.client.queue};
  const auto guest =
      connect(alice, "hotspot", {.internetSharingConfiguration = Sharing::requestInternetFromResponder()});
  const auto record = recordOf(*guest).value();
  // The hotspot is described as if it were an access point: the service name is the SSID, the
  // provider's data address is the BSSID, and the channel is that of Bob's network.
  EXPECT_EQ(record["SSID_STR"], "hotspot");
  EXPECT_EQ(record["BSSID"], platform::Value{bob.radio().address(Role::nanData)});
  EXPECT_EQ(record["CHANNEL"], 149);
}

TEST_F(SharedInternet, ThePreferenceOverridesTheChannels) {
  // Channel 36 differs from Bob's 149 and would make Carol ask, but off prevents it. On 149 the
  // policy sees no need to ask, and debug makes her ask all the same.
  const struct {
    const char* option;
    std::uint8_t channel;
    bool asks;
  } rows[] = {{"off", 36, false}, {"policyBased", 149, false}, {"debug", 149, true}};
  for (const auto& [option, channel, asks] : rows) {
    SCOPED_TRACE(option);
    Node carol{simulation, "carol", setup(option)};
    join(carol, channel);
    openParent(carol, bob);
    EXPECT_TRUE(parent->isUp());
    EXPECT_EQ(carol.census().subscribes, 0U);
    // The second datapath is the one for internet. The subscribe count is zero in each row, since
    // a search that has led to a datapath is over.
    EXPECT_EQ(carol.census().datapaths, asks ? 2U : 1U);
    expectNothingLeft({&carol, &bob});
  }
}

TEST_F(SharedInternet, OnlyLowLatencyServicesAreGivenAPolicy) {
  // The channels are those on which a low-latency service would share, so the service type alone
  // makes the difference.
  openParent(alice, bob, hopkit::WiFiAwareServiceType::realtime);
  EXPECT_TRUE(parent->isUp());
  EXPECT_EQ(alice.census().subscribes, 0U);
  EXPECT_EQ(bob.census().publishes, 0U);
}

TEST_F(SharedInternet, ASingleBandRequesterOn2_4GHzThatGetsNoAddressLosesTheParentToo) {
  Node::Setup singleBand;
  std::erase(singleBand.radio.capabilities, platform::drvbus::Capability::simultaneousDualBand);
  Node carol{simulation, "carol", singleBand};
  for (auto* node : {&carol, &bob}) node->radio().configure([](auto& radio) { radio.offersLeases = false; });
  join(carol, 6);
  openParent(carol, bob);
  // The parent is up at first and falls only when no address has come within the next 15 seconds.
  // Alice, whose radio has both bands, keeps her parent through the same failure in the other
  // tests.
  EXPECT_TRUE(parent->isUp());
  simulation.runFor(15s);
  EXPECT_EQ(parent->ending, hopkit::Error{hopkit::WiFiAwareTerminationReason::internetSharingFailure});
  EXPECT_TRUE(carol.radio().network());
  expectNothingLeft({&carol, &bob});
}

TEST_F(SharedInternet, TheParentOutlivesAMoveToAnotherAccessPointIfInternetCanBeHadThere) {
  for (const bool offersLeases : {true, false}) {
    // Bob has to go back to 149 in the second round because the first left him on 52. Leases are
    // changed only after sharing has begun, so both rounds start alike.
    join(bob, 149);
    openParent(alice, bob);
    simulation.runFor(30s);
    ASSERT_EQ(bridgeCount(bob), 1U);
    bob.radio().configure([=](auto& radio) { radio.offersLeases = offersLeases; });
    join(bob, 52);
    simulation.runFor(10s);
    // Ten seconds after the move the parent stands in both rounds, as the provider's policy lets
    // it outlive a roam and Alice asks again. Only when the new access point proves to have no
    // address for her does the parent end, within the next 20 seconds.
    EXPECT_TRUE(parent->isUp());
    EXPECT_EQ(bridgeCount(bob), 1U);
    simulation.runFor(20s);
    EXPECT_EQ(parent->isUp(), offersLeases);
    expectNothingLeft({&alice, &bob});
  }
}

TEST_F(SharedInternet, AProviderThatCannotPublishEndsTheParent) {
  // The refusal is set before the parent opens, so the policy fails in startProviding, which
  // reports the parent as unsatisfiable. The logged text contains the reason given there.
  bob.radio().refuse({.status = platform::errors::busy, .number = Request::nanPublish});
  openParent(alice, bob);
  EXPECT_TRUE(parent->ending);
  EXPECT_TRUE(log.contains("will terminate because failed to start internet sharing provider"));
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ARequesterThatCannotSubscribeOrConnectEndsTheParent) {
  for (const auto refused : {Request::nanSubscribe, Request::nanDatapathRequest}) {
    // Alice publishes the screen and answers the parent's datapath, so her first subscribe and her
    // first datapath request both belong to the search for internet. One refusal is enough to end
    // the parent.
    alice.radio().refuse({.status = platform::errors::busy, .number = refused, .times = 1});
    openParent(alice, bob);
    EXPECT_TRUE(parent->ending);
    expectNothingLeft({&alice, &bob});
  }
}

TEST_F(SharedInternet, ASubscribeThatTheDriverEndsIsReplaced) {
  // With debug Carol asks without regard to channels, and with off Dave never publishes. Her
  // search therefore stays open and can be observed.
  Node carol{simulation, "carol", setup("debug")}, dave{simulation, "dave", setup("off")};
  openParent(carol, dave);
  EXPECT_EQ(dave.census().publishes, 0U);
  ASSERT_EQ(carol.census().subscribes, 1U);
  // Set before the reset, so that it meets the subscribe with which the daemon tries to restore
  // the search. At 600 ms there is none, and five seconds later a new one has taken its place.
  carol.radio().refuse(
      {.status = platform::errors::operationNotSupported, .number = Request::nanSubscribe, .times = 1});
  carol.radio().reset();
  simulation.runFor(600ms);
  EXPECT_EQ(carol.census().subscribes, 0U);
  simulation.runFor(5s);
  EXPECT_EQ(carol.census().subscribes, 1U);
  expectNothingLeft({&carol, &dave});
}

TEST_F(SharedInternet, SurvivesAResetAtEitherEndAndEndsWithALostInterface) {
  openParent(alice, bob);
  for (auto* node : {&alice, &bob}) {
    simulation.runFor(10s);
    // The reset takes away what the radio held at one end. Within 30 seconds sharing must be back
    // under the same parent, first with Alice reset and then with Bob.
    node->radio().reset();
    simulation.runFor(30s);
    ASSERT_TRUE(parent->isUp()) << node->machine.name;
    EXPECT_EQ(reportedRelay(), std::pair(1L, true)) << node->machine.name;
  }
  alice.radio().removeInterface(Role::nan);
  simulation.runFor(30s);
  alice.radio().restoreInterface(Role::nan);
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ThePowerSaveLimitIsLiftedWhenTheInterfaceReturnsDuringAReset) {
  openParent(alice, bob);
  alice.radio().reset();
  // The interface goes at the same moment as the reset starts and returns 100 ms later. The limit
  // that was set before has to be lifted nevertheless, which expectNothingLeft checks in Alice's
  // requests.
  alice.radio().removeInterface(Role::nan);
  simulation.runFor(100ms);
  alice.radio().restoreInterface(Role::nan);
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ANewDaemonLiftsThePowerSaveLimitOfOneThatWasKilled) {
  openParent(alice, bob);
  bob.startDaemon();
  // No time has passed since the new daemon started, so it lifts the limit as part of its start.
  // The true in the list comes from the daemon before it.
  EXPECT_THAT(powerSaveLimits(bob), testing::ElementsAre(true, false));
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ADaemonThatStartsWithoutTheDiscoveryInterfaceClearsUpAfterAKilledOne) {
  openParent(alice, bob);
  // The new daemon finds no discovery interface to work through, and it is not restored before the
  // checks.
  bob.radio().removeInterface(Role::nan);
  bob.startDaemon();
  expectNothingLeft({&alice, &bob});
}

TEST_F(SharedInternet, ADaemonThatStartsDuringAResetClearsUpAfterIt) {
  // Both assertions make sure that there is something to clear up: neighbor entries and a
  // power-save limit that is on. The reset comes just before the start, so that the new daemon
  // meets a chip that is not ready.
  const auto expectClearsUp = [&] {
    ASSERT_THAT(bob.neighborCount(), testing::Gt(0U));
    ASSERT_TRUE(powerSaveLimits(bob).back());
    bob.radio().reset();
    bob.startDaemon();
    expectNothingLeft({&alice, &bob});
    EXPECT_EQ(bob.neighborCount(), 0U);
  };
  // The resetting chip refuses to switch NAN off, so each daemon's first attempt fails.
  const Publication hotspot{
      {.serviceName = "hotspot", .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")},
      bob.client.queue};
  parent = connect(alice, "hotspot", {.internetSharingConfiguration = Sharing::requestInternetFromResponder()});
  expectClearsUp();

  // The second round leaves the sharing to the policies instead of an explicit hotspot. The
  // message counted below must have come once from each round.
  openParent(alice, bob);
  expectClearsUp();
  EXPECT_EQ(log.count("Failed to adopt the secondary NAN interfaces"), 2U);
}

TEST_F(SharedInternet, ADaemonClearsUpWhatTheOneBeforeItHadNoTimeFor) {
  openParent(alice, bob);
  bob.radio().reset();
  bob.startDaemon();
  // By now the second daemon has started but has not cleared up everything. The third one has to
  // find and remove what is left, including the neighbor entries.
  simulation.runFor(600ms);
  {
    const Publication brief{{.serviceName = "brief"}, bob.client.queue};
  }  // With its end, NAN is off.
  simulation.runFor(100ms);
  bob.startDaemon();
  expectNothingLeft({&alice, &bob});
  EXPECT_EQ(bob.neighborCount(), 0U);
}

TEST_F(SharedInternet, AParentThatCameAndWentLeavesTheFirstOneInCharge) {
  openParent(alice, bob);
  const Publication other{{.serviceName = "sound"}, alice.client.queue};
  auto second = connect(bob, "sound",
                        {.serviceType = hopkit::WiFiAwareServiceType::lowLatency,
                         .internetSharingConfiguration = Sharing::automaticallyProvideInternetToResponder()});
  // Two parents between the same machines still count as one requester, because the provider files
  // them under the requester's address.
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  // Ending the second parent must not end the sharing that the first one still needs.
  second.reset();
  simulation.runFor(10s);
  const auto heir = connect(bob, "sound", {.serviceType = hopkit::WiFiAwareServiceType::lowLatency});

  alice.radio().reset();  // The internet datapath is requested again, with the key of the first parent.
  simulation.runFor(30s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));

  // After the reset Bob can no longer publish his internet service, so the policy has to end the
  // parent that depends on it.
  bob.radio().refuse({.status = platform::errors::operationNotSupported, .number = Request::nanPublish});
  bob.radio().reset();
  simulation.runFor(30s);
  EXPECT_TRUE(parent->ending);
  EXPECT_TRUE(heir->isUp());  // It has the identifier of the second parent, and nothing to do with sharing.
}

TEST_F(SharedInternet, AParentThatSharesNothingIsNoObstacle) {
  openParent(alice, bob);
  auto soundOffer = screenOffer();
  soundOffer.serviceName = "sound";
  const Publication sound{soundOffer, alice.client.queue};
  // Alice's offer asks for internet here too, but Bob connects without providing any. This second
  // parent must not get in the way when sharing has to start again.
  const auto second = connect(bob, "sound", {.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  ASSERT_TRUE(second->isUp());
  join(bob, 44);  // This ends the bridge.
  simulation.runFor(30s);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
}

TEST_F(SharedInternet, EachOfTwoProvidersIsAskedWithEveryKeyThatItMayExpect) {
  Node carol{simulation, "carol"};
  join(carol, 149);
  for (auto* node : {&bob, &carol}) node->radio().configure([](auto& radio) { radio.offersLeases = false; });
  auto soundOffer = screenOffer();
  soundOffer.serviceName = "sound";
  const Publication sound{soundOffer, alice.client.queue};
  const auto listen = [&](Node& node) {
    return connect(node, "sound", {.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  };
  openParent(alice, bob);
  // The links are made from left to right. Bob's sharing parent is older than his plain one, and
  // Carol's is younger than hers, so always taking the first or always the last parent's key would
  // fail with one of them.
  const auto bobsSound = listen(bob), carolsSound = listen(carol), second = watchScreen(carol);
  simulation.runFor(60s);
  for (auto* node : {&bob, &carol}) node->radio().configure([](auto& radio) { radio.offersLeases = true; });
  // The minute of failures has made the waits longer, and several keys may have to be tried with
  // each provider, hence the long run.
  simulation.runFor(1200s);
  EXPECT_FALSE(alice.radio().network());
}

TEST_F(SharedInternet, AClientSharesItAlthoughAnotherHasConnectedWithoutSharing) {
  screen.emplace(screenOffer(), alice.client.queue);
  // The first connection shares nothing. The screen must still accept sharing from the second one,
  // although both come from the same machine.
  const auto first = connect(bob, "screen", {.serviceType = hopkit::WiFiAwareServiceType::lowLatency});
  parent = watchScreen(bob);
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
}

TEST_F(SharedInternet, APairedProviderWhoseProgramStartsAgainDuringAResetIsAskedWithItsNewKey) {
  constexpr auto pairing = hopkit::WiFiAwareAuthenticationType::credstore;
  // Keeps Bob's NAN running between the rounds, when his other programs have gone.
  const Publication keepsNANOn{{.serviceName = "other"}, bob.client.queue};
  auto offer = screenOffer();
  offer.authenticationType = pairing;
  screen.emplace(offer, alice.client.queue);
  {
    // This brief search is there for its side effect: Bob's identity must exist before the
    // credentials are synchronized, or Alice could not recognize him.
    const Subscription makesAnIdentity{{"screen", {}, {}, pairing}, bob.client.queue};
  }
  simulation.runFor(1s);
  ASSERT_EQ(credsync::synchronize(std::array{&alice.daemon(), &bob.daemon()}), platform::CredentialStatus::success);
  for (int round = 0; round < 2; ++round) {
    const Node::Client program{bob};
    const Subscription search{{"screen", {}, {}, pairing}, program.queue};
    ASSERT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }, 30s));
    // Takes the latest result and not the first, as Bob may have been found more than once.
    const DataLink link{{.discoveryResult = search.found.back(),
                         .serviceType = hopkit::WiFiAwareServiceType::lowLatency,
                         .internetSharingConfiguration = Sharing::automaticallyProvideInternetToResponder()},
                        program.queue};
    simulation.runFor(30s);
    EXPECT_FALSE(alice.radio().network()) << round;
    // The program and its link end with this round, 600 ms into the reset. The program of the
    // second round therefore starts while Alice is still recovering, and she has to use the key
    // that belongs to it.
    alice.radio().reset();
    simulation.runFor(600ms);
  }
}

TEST_F(SharedInternet, TheKeyOfTheParentIsUsedThoughTheProviderDoesNotInsistOnEncryption) {
  Node dave{simulation, "dave", {.preferences = {{"automaticallyUseEncryption", false}}}};
  // The setting must be written before the daemon starts again below, so that the new daemon runs
  // with it from its beginning.
  dave.daemon().run([] {
    platform::writeConfigurationFile(platform::configurationDirectory() / "system.json",
                                     {{"AllowsSecuritySensitivePreferences", true}});
  });
  dave.startDaemon();
  join(dave, 149);
  screen.emplace(
      hopkit::WiFiAwarePublishConfiguration{
          .serviceName = "screen",
          .datapathConfiguration =
              hopkit::WiFiAwarePublishDatapathConfiguration{
                  .serviceType = hopkit::WiFiAwareServiceType::lowLatency,
                  .securityConfiguration = {{.pmkList = {platform::crypto::SecretBytes{ByteString(32, 7)}}}}},
          .internetSharingConfiguration = Sharing::automaticallyRequestInternetFromInitiators()},
      alice.client.queue);
  // Both sides give the same key for the parent. The internet datapath must be made with it too,
  // although Dave's own preference does not ask for encryption.
  parent = connect(dave, "screen",
                   {.serviceType = hopkit::WiFiAwareServiceType::lowLatency,
                    .pmk = platform::crypto::SecretBytes{ByteString(32, 7)},
                    .internetSharingConfiguration = Sharing::automaticallyProvideInternetToResponder()});
  ASSERT_TRUE(parent->isUp());
  EXPECT_EQ(reportedRelay(), std::pair(1L, true));
  expectNothingLeft({&alice, &dave});
}

TEST_F(SharedInternet, OneBridgeServesAllRequestersOfAPublishAndARefusedSecondPublishLeavesItAlone) {
  Node carol{simulation, "carol"};
  const auto provide = [&](std::string name) {
    return std::make_unique<Publication>(
        hopkit::WiFiAwarePublishConfiguration{
            .serviceName = name, .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")},
        bob.client.queue);
  };
  const hopkit::WiFiAwareDatapathConfiguration request{.internetSharingConfiguration =
                                                           Sharing::requestInternetFromResponder()};
  // The hotspot is made first and the rival second, but it is Alice's connection that opens the
  // bridge. Carol's attempt on the rival then ends at once, and it must leave the bridge as it is.
  auto hotspot = provide("hotspot"), rival = provide("rival");
  auto first = connect(alice, "hotspot", request);
  EXPECT_TRUE(connect(carol, "rival", request)->ending);
  rival.reset();
  auto second = connect(carol, "hotspot", request);
  first.reset();
  // With Alice gone, the bridge has to stay for Carol. The single true in Bob's power-save values
  // shows that the limit was not lifted and set again in between.
  simulation.runFor(30s);
  EXPECT_TRUE(second->isUp());
  EXPECT_TRUE(isDataLinkUp(bob));
  EXPECT_EQ(bridgeCount(bob), 1U);
  EXPECT_THAT(powerSaveLimits(bob), testing::ElementsAre(true));

  join(bob, 36);  // A bridge does not survive a change of its network.
  simulation.runFor(1s);
  EXPECT_TRUE(second->ending);
  // Only the datapath ends with the bridge. The publish goes on and could serve new guests.
  EXPECT_TRUE(hotspot->isRunning());
  hotspot.reset();
  expectNothingLeft({&alice, &bob, &carol});
}

}  // namespace
}  // namespace peerlink
