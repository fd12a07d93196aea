// Whole daemons on virtual radios, driven by their clients.

#include <deque>
#include <ranges>

#include <gmock/gmock.h>

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "platform/log/Log.h"
#include "standins/radio/Air/Air.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwarePeer;
using standins::radio::Role;
using testing::ElementsAre, testing::IsEmpty;
using Info = hopkit::WiFiAwarePublishServiceSpecificInfo;
using Reason = hopkit::WiFiAwareTerminationReason;
using Sharing = hopkit::WiFiAwareInternetSharingConfiguration;

// Two nodes on the same simulated air, alice mostly publishing and bob searching. Both are built
// on `simulation`, so they are declared after it. `log` gathers what the daemons write, which some
// tests use to tell how a result came about.
struct Discovery : testing::Test {
  // Counts reports and not publishers. An update adds a report, so whoever waits for the next one
  // passes the number so far plus one.
  bool finds(const Subscription& search, std::size_t count = 1) {
    return simulation.runUntil([&] { return search.found.size() >= count; }, 15s);
  }

  /// There and back.
  bool canTalk(Subscription& search, Publication& chat) {
    // Messages of an earlier round would otherwise end the waits at once. At least one publisher
    // must have been found, and the latest report is the one addressed. The answer goes to the
    // sender named in the message, which tests that address too.
    chat.messages.clear();
    search.messages.clear();
    search.subscriber.sendMessage(WiFiAwarePeer::of(search.found.back()), asBytes("ping"));
    if (!simulation.runUntil([&] { return !chat.messages.empty(); }, 17s)) return false;
    chat.publisher.sendMessage(chat.messages[0].sender, asBytes("pong"));
    return simulation.runUntil([&] { return !search.messages.empty(); }, 17s) &&
           asText(chat.messages[0].data) == "ping" && asText(search.messages[0].data) == "pong";
  }

  // The controller is looked up inside the work, because `current()` has to be asked on the
  // daemon's own queue. The NAN interface must exist.
  auto withAlicesNAN(auto work) {
    return alice.daemon().run(nanMain).runAndWait(
        [&] { return work(*P2PMain::current()->controller().nanInterface()); });
  }

  // None means that there is no such interface, so comparing with `false` also proves that the
  // interface is still there.
  static std::optional<bool> isUp(WiFiInterface* interface) {
    if (interface == nullptr) return std::nullopt;
    return interface->driver().linkState() == WiFiInterfaceLinkState::linkUp;
  }
  std::optional<bool> isDataLinkUp() {
    return withAlicesNAN([](NANInterface& nan) { return isUp(nan.secondaryInterfaces().find(NDIKind::sharing)); });
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
};

TEST_F(Discovery, APublisherIsFoundOnceKeptWhileItRunsAndLostAfterwards) {
  std::optional<Publication> chat{std::in_place, hopkit::WiFiAwarePublishConfiguration{"chat", Info{"Alice"}},
                                  alice.client.queue};
  simulation.runFor(10s);  // by now it only answers
  // Spelt differently from the publish, since the case of a service name must not matter.
  std::optional<Subscription> search{std::in_place, hopkit::WiFiAwareSubscribeConfiguration{"CHAT"}, bob.client.queue};
  ASSERT_TRUE(finds(*search));
  const auto result = search->found[0];
  EXPECT_EQ(result.serviceSpecificInfo, Info{"Alice"});
  EXPECT_EQ(result.publisherAddress.data, alice.radio().address(Role::nan));
  EXPECT_EQ(result.datapathCipherSuite, 1);

  // Two minutes of repeated announcements must neither produce a second report nor let the
  // publisher be taken for lost.
  simulation.runFor(120s);
  EXPECT_EQ(search->found.size(), 1U);
  EXPECT_THAT(search->lost, IsEmpty());
  EXPECT_TRUE(canTalk(*search, *chat));
  for (const auto& entry : log.entries()) EXPECT_LT(entry.level, platform::LogLevel::error) << entry.message;

  chat.reset();
  simulation.runFor(20s);
  EXPECT_THAT(search->lost, ElementsAre(WiFiAwarePeer::of(result)));
  search.reset();
  simulation.runFor(1s);
  // Once the clients have let go, both daemons must hold nothing at all.
  EXPECT_EQ(alice.census(), NANCensus{});
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_F(Discovery, NewInformationOfAnyLengthReachesEverySubscriber) {
  Publication chat{{"chat", Info{"short"}}, alice.client.queue};
  Subscription first{{"chat"}, bob.client.queue}, second{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(first) && finds(second));
  // Starts with the report that `finds()` has just seen. The four updates bring it to 5, and the
  // comparison at the end shows that none was reported twice. Both subscribes belong to one
  // daemon, which has to serve each of them.
  std::size_t count = 1;
  for (const auto& info :
       {Info{"other"}, Info{"long", {}, ByteString(200, 1)}, Info{"longer", {}, ByteString(220, 2)}, Info{"short"}}) {
    simulation.runFor(10s);
    chat.publisher.updateServiceSpecificInfo(info);
    ++count;
    for (auto* search : {&first, &second}) {
      ASSERT_TRUE(finds(*search, count)) << textOf(info);
      EXPECT_EQ(search->found.back().serviceSpecificInfo, info);
      EXPECT_TRUE(canTalk(*search, chat));
    }
  }
  EXPECT_EQ(first.found.size(), count);
}

TEST_F(Discovery, AMessageArrivesOrIsRefusedForItsLength) {
  Publication chat{{"chat"}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  std::vector<std::optional<hopkit::Error>> errors;
  // 2041 bytes is the longest message accepted. One byte more, a far longer one and an empty one
  // are refused, so one of the four arrives.
  for (const std::size_t length : {2041, 2042, 70'000, 0}) {
    search.subscriber.sendMessage(hopkit::WiFiAwarePeer::of(search.found[0]), ByteString(length, 'x'),
                                  [&](auto error) { errors.push_back(error); });
  }
  simulation.runFor(1s);
  const hopkit::Error refusal{PeerlinkError::invalidRequest};
  EXPECT_TRUE(errors == (decltype(errors){std::nullopt, refusal, refusal, refusal}));
  EXPECT_EQ(chat.messages.size(), 1U);
}

TEST_F(Discovery, MessagesGetThroughBadAir) {
  Publication chat{{"chat"}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  // A `canTalk()` round allows 17 s for each way, which leaves time for repetitions. The log entry
  // expected at the end shows that the radio's own retries did run out, so the daemon must have
  // sent again.
  standins::radio::SimulatedAir::current().loss = 0.6;
  for (int round = 0; round < 20; ++round) EXPECT_TRUE(canTalk(search, chat)) << round;
  EXPECT_TRUE(log.contains("failed with reason: retriesExceeded"));
}

TEST_F(Discovery, PeersThatHaveLeftDoNotHoldUpMessagesToOthers) {
  Node::Setup singleBand;
  // Without this capability the host cannot serve both bands at once, which makes time spent on
  // absent guests count.
  std::erase(singleBand.radio.capabilities, platform::drvbus::Capability::simultaneousDualBand);
  Node host{simulation, "host", singleBand};
  // A publication uses its guest's queue, and a deque leaves its elements where they are while it
  // grows.
  std::deque<Node> guests;
  std::deque<Publication> chats;
  for (const std::string name : {"a", "b", "c", "d", "e", "f", "g", "h"}) {
    chats.emplace_back(hopkit::WiFiAwarePublishConfiguration{"chat"},
                       guests.emplace_back(simulation, name).client.queue);
  }
  Subscription search{{"chat"}, host.client.queue};
  ASSERT_TRUE(finds(search, chats.size()));
  std::map<platform::MACAddress, std::string> names;  // The daemon holds its messages in this order.
  for (auto& guest : guests) names.emplace(guest.radio().address(standins::radio::Role::nan), guest.machine.name);
  // The first six in the order of sending move to another room, so the two guests that can still
  // hear are the last in line. Their messages must arrive within five seconds nevertheless.
  for (const auto& [address, name] : names | std::views::take(6)) {
    standins::radio::SimulatedAir::current().rooms[name] = 1;
  }
  for (const auto& result : search.found) {
    search.subscriber.sendMessage(WiFiAwarePeer::of(result), asBytes("Who is still here?"));
  }
  simulation.runFor(5s);
  EXPECT_EQ(std::ranges::count_if(chats, [](const auto& chat) { return chat.messages.size() == 1; }), 2);
}

TEST_F(Discovery, AMessageForAServiceThatHasEndedIsGivenUp) {
  // The other publish keeps running, so alice stays on the air and the message fails for want of
  // its service alone.
  const Publication other{{"other"}, alice.client.queue}, chat{{"chat"}, alice.client.queue};
  const Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  chat.publisher.cancel();
  simulation.runFor(1s);
  search.subscriber.sendMessage(WiFiAwarePeer::of(search.found[0]), asBytes("anybody?"));
  simulation.runFor(21s);
  EXPECT_EQ(bob.census().followUps, 0U);
  // The message must have been tried more than once, but an upper bound in 21 s rules out
  // repeating it without a pause.
  EXPECT_THAT(log.count("failed with reason: dropped"), testing::AllOf(testing::Gt(1U), testing::Lt(500U)));
}

TEST_F(Discovery, APublishThatCouldNotStartIsNotOnTheAirEvenIfOnlyTheRadiosAnswerWasLost) {
  const Publication game{{"game"}, alice.client.queue};  // It keeps NAN on.
  simulation.runFor(1s);
  // The radio starts the publish but reports a failure, and then refuses the first attempt to
  // cancel it. The daemon must try again, or the chat stays on the air although its client has
  // been told that it ended.
  alice.radio().refuse({.number = platform::drvbus::Request::nanPublish, .times = 1, .isCarriedOut = true});
  alice.radio().refuse({.number = platform::drvbus::Request::nanCancelPublish, .times = 1});
  const Publication chat{{"chat"}, alice.client.queue};
  simulation.runFor(3s);
  EXPECT_TRUE(chat.ending);
  const Subscription search{{"chat"}, bob.client.queue};
  EXPECT_FALSE(finds(search));
}

TEST_F(Discovery, APublishLeavesTheAirHoweverLongTheRadioIsTooBusyToEndIt) {
  const Publication chat{{"chat"}, alice.client.queue};
  const Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  // Without a number of times the refusal lasts until `stopRefusing()`.
  alice.radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::nanCancelPublish});
  alice.radio().recordRequests();
  chat.publisher.cancel();
  simulation.runFor(10s);
  // The client hears of the end while the radio is still refusing. Fewer than ten requests in ten
  // seconds show that the daemon paces its attempts.
  EXPECT_TRUE(chat.ending);
  EXPECT_LT(alice.radio().requests().size(), 10U);
  alice.radio().stopRefusing();
  simulation.runFor(30s);
  EXPECT_EQ(search.lost.size(), 1U);
}

/// A daemon that was held up may learn of a reset only after the chip has taken the service again.
TEST_F(Discovery, APublishLeavesTheAirThoughItEndsUponTheLateNewsOfAReset) {
  const Publication chat{{"chat"}, alice.client.queue};
  const Publication game{{"game"}, alice.client.queue};  // It keeps NAN on.
  const Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(simulation.runUntil([&] { return !search.found.empty(); }));
  // Only the news of a reset is injected, so the chip still runs the publish while the daemon
  // takes it for gone. Cancelling must reach the chip all the same, or bob would not lose the
  // publisher.
  const platform::drvbus::morvane80211_chip_reset notice{};
  alice.radio().injectEvent(Role::nan, platform::drvbus::Event::resetInterface, platform::bytesOf(notice));
  simulation.settle();
  chat.publisher.cancel();
  simulation.runFor(60s);
  EXPECT_TRUE(chat.ending);
  EXPECT_EQ(search.lost.size(), 1U);
}

TEST_F(Discovery, APublishComesBackAfterAResetHoweverLongTheRadioIsTooBusyToTakeIt) {
  Publication chat{{"chat"}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  for (const auto status : {platform::errors::busy, platform::errors::timedOut}) {
    // Lifts the refusal of the previous round, so that each status is tried by itself. The reset
    // then takes the publish from the chip while new ones are being refused.
    alice.radio().stopRefusing();
    alice.radio().refuse({.status = status, .number = platform::drvbus::Request::nanPublish});
    alice.radio().reset();
    simulation.runFor(10s);
  }
  alice.radio().stopRefusing();
  simulation.runFor(3s);
  EXPECT_TRUE(canTalk(search, chat));
}

TEST_F(Discovery, ServicesStayIfTheRadioIsTooBusyAfterAResetToSayWhetherNANIsOn) {
  Publication chat{{"chat"}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  // Only the question whether NAN is on is refused, while switching it still works. Busy must not
  // be read as off, or the daemon would end services that could go on.
  alice.radio().refuse({.status = platform::errors::busy,
                        .number = platform::drvbus::Request::nanEnable,
                        .direction = platform::radioport::Direction::get});
  alice.radio().reset();
  simulation.runFor(10s);
  alice.radio().stopRefusing();
  EXPECT_TRUE(canTalk(search, chat));
}

TEST_F(Discovery, NANGoesOffHoweverLongTheRadioIsTooBusyToSwitchItOff) {
  std::optional<Publication> chat{std::in_place, hopkit::WiFiAwarePublishConfiguration{"chat"}, alice.client.queue};
  simulation.runFor(1s);
  // The refusal is in place before the last service ends, so the daemon meets it when it first
  // tries to switch NAN off. It has to keep trying for the 30 s until the radio gives way.
  alice.radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::nanEnable});
  chat.reset();
  simulation.runFor(30s);
  alice.radio().stopRefusing();
  simulation.runFor(5s);
  // The driver is asked too, because an empty census alone would not show that the radio is off.
  EXPECT_EQ(withAlicesNAN([](NANInterface& nan) { return nan.driver().isNANEnabled(); }), false);
  EXPECT_EQ(alice.census(), NANCensus{});
}

TEST_F(Discovery, ClientsDoNotNoticeAResetOrAnInterfaceThatComesBack) {
  Publication chat{{"chat"}, alice.client.queue};
  Subscription search{{"chat"}, bob.client.queue};
  ASSERT_TRUE(finds(search));
  for (auto* node : {&alice, &bob}) {
    node->radio().reset();
    simulation.runFor(2s);
    EXPECT_TRUE(canTalk(search, chat)) << node->machine.name;
    // The interface is away for one second, which is short enough for the services to survive.
    node->radio().removeInterface(Role::nan);
    simulation.runFor(1s);
    node->radio().restoreInterface(Role::nan);
    simulation.runFor(2s);
    EXPECT_TRUE(canTalk(search, chat)) << node->machine.name;
  }
  simulation.runFor(60s);
  // One for each node. The resets before them do not re-create an interface.
  EXPECT_EQ(log.count("Driver interface was re-created"), 2U);
  EXPECT_EQ(search.found.size(), 1U);
  EXPECT_THAT(search.lost, IsEmpty());
}

TEST_F(Discovery, ClientsAreToldWhenTheRadioStaysAwayAndNeedNotWaitToEndAService) {
  const Publication chat{{"chat"}, alice.client.queue}, game{{"game"}, alice.client.queue};
  simulation.runFor(1s);
  alice.radio().unplug();
  simulation.runFor(1s);
  // This is one second after unplugging. The client's wish is met at once with its own reason,
  // whereas the chat is held in the hope of the radio's return and has ended by 21 s after
  // unplugging, with chip failure as the reason.
  game.publisher.cancel();
  simulation.runFor(1s);
  EXPECT_EQ(game.ending, hopkit::Error{Reason::userRequested});
  simulation.runFor(19s);
  EXPECT_EQ(chat.ending, hopkit::Error{Reason::chipFailure});
  EXPECT_EQ(alice.census(), NANCensus{});

  alice.radio().plugIn();
  simulation.runFor(2s);
  const Publication again{{"chat"}, alice.client.queue};
  const Subscription search{{"chat"}, bob.client.queue};
  EXPECT_TRUE(finds(search));
}

TEST_F(Discovery, AUserWhoWantsAllPlacesLeavesTheLastQuarterToOthers) {
  struct User {
    explicit User(Node::Client& client) : queue{client.queue} {}

    void askForOneOfEach() {
      publishes.emplace_back(hopkit::WiFiAwarePublishConfiguration{"chat"}, queue);
      searches.emplace_back(hopkit::WiFiAwareSubscribeConfiguration{"news"}, queue);
    }
    void connect() {
      for (const auto& search : searches) {
        if (!search.found.empty()) links.emplace_back(hopkit::WiFiAwareDatapathConfiguration{search.found[0]}, queue);
      }
    }
    // Counts publishes, subscribes and datapaths, in this order, and leaves out those that were
    // refused or have ended.
    std::array<std::ptrdiff_t, 3> places() const {
      return {std::ranges::count_if(publishes, &Publication::isRunning),
              std::ranges::count_if(searches, &Subscription::isRunning), std::ranges::count_if(links, &DataLink::isUp)};
    }

    const SerialQueue& queue;
    std::deque<Publication> publishes;
    std::deque<Subscription> searches;
    std::deque<DataLink> links;
  };
  // Of eight places a user may take three quarters, which is six. The greedy user asks for nine
  // and gets six, leaving two from which the modest one gets its single place.
  alice.radio().configure([](auto& radio) { radio.mostPublishes = radio.mostSubscribes = radio.mostDatapaths = 8; });
  const Publication news{
      {.serviceName = "news", .datapathConfiguration = hopkit::WiFiAwarePublishDatapathConfiguration{}},
      bob.client.queue};
  // The same daemon serves this client, but for another user.
  Node::Client other{alice, Node::Client::entitledProgram, 1001};
  User greedy{alice.client}, modest{other};
  for (int count = 0; count < 9; ++count) greedy.askForOneOfEach();
  simulation.runFor(5s);
  // A round asks for one datapath per successful search. Six running searches give six, which
  // would not reach beyond the limit, so a second round brings the attempts to twelve.
  for (int round = 0; round < 2; ++round) greedy.connect();
  modest.askForOneOfEach();
  simulation.runFor(5s);
  modest.connect();
  simulation.runFor(10s);
  EXPECT_THAT(greedy.places(), ElementsAre(6, 6, 6));
  EXPECT_THAT(modest.places(), ElementsAre(1, 1, 1));
}

TEST_F(Discovery, TheDataLinkIsUpExactlyWhileAPublishProvidesInternet) {
  const hopkit::WiFiAwarePublishConfiguration provider{
      .serviceName = "internet", .internetSharingConfiguration = Sharing::provideInternetToInitiators("en0")};
  // The plain publish keeps NAN on after both providers have ended. The link must go down for want
  // of a provider and not because everything stops.
  const Publication first{provider, alice.client.queue}, second{provider, alice.client.queue},
      plain{{"chat"}, alice.client.queue};
  simulation.runFor(1s);
  EXPECT_EQ(isDataLinkUp(), true);
  const auto infra = WiFiAddress{alice.radio().address(Role::infrastructure)};
  first.publisher.cancel();
  simulation.runFor(1s);
  EXPECT_EQ(isDataLinkUp(), true);
  second.publisher.cancel();
  simulation.runFor(1s);
  EXPECT_EQ(isDataLinkUp(), false);

  // With the last service gone NAN goes off, so the next provider starts it afresh. The data
  // address must then follow from the infrastructure address: a last byte of 0x10 becomes 0x11,
  // and the bit for local administration is set.
  plain.publisher.cancel();
  simulation.runFor(1s);
  const Publication afterRestart{provider, alice.client.queue};
  simulation.runFor(1s);
  EXPECT_EQ(isDataLinkUp(), true);
  EXPECT_EQ(WiFiAddress{alice.radio().address(Role::nanData)}, infra.incrementingLastByte().locallyAdministered());
}

TEST_F(Discovery, ATransactionKeepsTheDataAddress) {
  const WiFiAddress wanted{{2, 0, 0, 0, 0, 7}};
  // Reads the address after NAN has gone on and off again, which is when an address not in use is
  // replaced.
  const auto addressAfterRestart = [](NANInterface& nan) {
    nan.setState(NANState::enabled);
    nan.setState(NANState::disabled);
    return nan.secondaryInterfaces().find(NDIKind::sharing)->driver().macAddress();
  };
  withAlicesNAN([&](NANInterface& nan) {
    const auto first = nan.secondaryInterfaces().ensureNDI(NDIKind::sharing).macAddress.get();
    nan.secondaryInterfaces().find(NDIKind::sharing)->linkState.set(WiFiInterfaceLinkState::linkUp);
    nan.secondaryInterfaces().find(NDIKind::sharing)->macAddress.set(wanted);
    // While the address is in use the restart must leave it alone, since a peer may be relying on
    // it. Once it is free the restart brings back the first one.
    nan.components->nanActivities.setDataAddressInUse(true);
    EXPECT_EQ(addressAfterRestart(nan), wanted);
    nan.components->nanActivities.setDataAddressInUse(false);
    EXPECT_EQ(addressAfterRestart(nan), first);
    // Index 0 stands for no interface, so the data interface must still exist after both restarts.
    EXPECT_NE(nan.secondaryInterfaces().find(NDIKind::sharing)->interfaceIndex(), 0U);
  });
}

TEST_F(Discovery, TheCompanionSharesTheAddressAndComesBackWithTheInterface) {
  const Publication chat{{.serviceName = "chat", .datapathConfiguration = {{hopkit::WiFiAwareServiceType::lowLatency}}},
                         alice.client.queue};
  // Used before and after the interface is taken away, with two seconds to settle. A missing
  // companion gives none from `isUp()`, which fails the comparison just as a link that is down
  // does.
  const auto expectCompanion = [&] {
    simulation.runFor(2s);
    EXPECT_TRUE(chat.isRunning());
    EXPECT_EQ(alice.radio().address(Role::nanCompanion), alice.radio().address(Role::nan));
    EXPECT_EQ(
        withAlicesNAN([](NANInterface& nan) { return isUp(nan.secondaryInterfaces().find(NDIKind::lowLatency)); }),
        true);
  };
  expectCompanion();
  alice.radio().removeInterface(Role::nan);
  simulation.runFor(1s);
  alice.radio().restoreInterface(Role::nan);
  expectCompanion();
}

}  // namespace
}  // namespace peerlink
