/*
 * Runs simulated machines, each with a daemon and a radio, and checks which record events reach
 * the browsing client. The parameterized tests run once over Fennel and once over NAN. A test
 * changes something through a client or a radio and then calls news(), which lets 45 s of
 * simulated time pass and takes the events, so an expectation covers what has come since the last
 * call. Where the result of news() is unused, the call only lets things settle and clears the
 * list. The last two tests build a simulation with a single node of their own.
 */
#include <gmock/gmock.h>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/SonarOffload/OffloadedServices.h"
#include "platform/drvbus/DriverCodes.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/Log.h"
#include "platform/queue/Condition.h"
#include "platform/queue/EdgeFaults.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using DNSRecords::AAAA, DNSRecords::Browse, DNSRecords::BrowseHost, DNSRecords::RecordType;
using standins::radio::Role;
using testing::ElementsAre, testing::IsEmpty;

/// Each test runs over both links. Bob browses for what Alice advertises.
struct Offload : testing::TestWithParam<SonarService::Link> {
  // The browse stands before any service is advertised. A test that replaces the browser has to
  // start it again by itself.
  Offload() { browser->start(printer.ptr.identifier); }

  bool isNAN() const { return GetParam() == SonarService::Link::wiFiAware; }
  AAAA addressOfAlice() {
    return AAAA::forPeer(printer.srv.hostname, {alice.radio().address(isNAN() ? Role::nan : Role::fennel)});
  }

  /// Waits long enough for NAN to age a publisher out. Only Fennel reports lost peers, so those events are left out.
  std::vector<std::string> news() {
    simulation.runFor(45s);
    auto events = browser->takeEvents();
    std::erase_if(events, [](const std::string& event) { return event.starts_with("lostPeer"); });
    return events;
  }

  /// The driver keeps the link on for as long as it holds a question or a record.
  static bool isFennelOn(Node& node) {
    return node.daemon().run([] {
      return fennelMain().runAndWait(
          [] { return P2PMain::current()->controller().fennelInterface()->driver().isSyncEnabled().value(); });
    });
  }

  // Leaves Bob with a standing resolve, a connection to Alice and an empty list of events. A
  // failed assertion returns only from this helper, so the calling test would run on.
  void findAndResolve() {
    advertiser->advertise(printer);
    // The order is part of the check: a service comes as PTR and then TXT, and goes as TXT and
    // then PTR.
    ASSERT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
    browser->resolve(printer.ptr);
    ASSERT_THAT(news(), ElementsAre(added(printer.srv), added(addressOfAlice())));
  }

  // Members are destroyed in reverse order, so the clients end before their nodes, and the nodes
  // before the simulation they run in.
  platform::Simulation simulation;
  const Node::Setup migrating{.preferences = {{"enableUserspaceP2POptions", 8}}};
  Node alice{simulation, "alice", migrating}, bob{simulation, "bob", migrating};
  // These are optional so that a test can end a client with reset() or put a new one in its place
  // with emplace().
  std::optional<SonarService> advertiser{std::in_place, alice, GetParam()}, browser{std::in_place, bob, GetParam()};
  SonarInstance printer{"Laser"};
};

INSTANTIATE_TEST_SUITE_P(Links, Offload, testing::Values(SonarService::Link::fennel, SonarService::Link::wiFiAware),
                         [](const auto& info) { return info.param == SonarService::Link::fennel ? "Fennel" : "NAN"; });

TEST_P(Offload, RemovesEveryRecordOfAPeerThatHasLeft) {
  findAndResolve();
  const auto address = addressOfAlice();
  // Alice stops nothing herself, so Bob's side has to notice the loss. The records of the browse
  // and those of the resolve may then go in any order.
  alice.radio().configure([](auto& radio) { radio.isInRange = false; });
  EXPECT_THAT(news(), testing::UnorderedElementsAre(removed(printer.txt), removed(printer.ptr), removed(printer.srv),
                                                    removed(address)));
}

TEST_P(Offload, AdvertisesWhileAllThreeRecordsAreThereInWhateverOrderTheyCome) {
  const std::array<SonarService::Record, 3> records{printer.ptr, printer.txt, printer.srv};
  // The indices start sorted, so next_permutation() passes through all six orders and reports
  // false when it wraps around to this one.
  std::array order{0, 1, 2};
  do {
    for (const auto index : order) {
      // Checked before each record is added: in the order 0, 1, 2, neither the PTR alone nor the
      // PTR with the TXT may be announced. The first check of a pass also shows that the former
      // pass left nothing behind.
      EXPECT_THAT(news(), IsEmpty());
      advertiser->start(records[index]);
    }
    EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
    // Each kind of record comes first in two of the six orders, so each is shown to end the
    // service when it alone is stopped.
    advertiser->stop(records[order[0]]);
    EXPECT_THAT(news(), ElementsAre(removed(printer.txt), removed(printer.ptr)));
    advertiser->stop(printer.ptr);  // This drops the records that wait.
  } while (std::ranges::next_permutation(order).found);
}

TEST_P(Offload, KeepsTheServiceWhenTheClientReplacesARecordAndThenStopsTheOldOne) {
  advertiser->advertise(printer);
  news();
  const DNSRecords::TXT newText{printer.ptr, {1, 'b'}};
  advertiser->start(newText);
  // This stop names the old text when the new one has already taken its place, so it must not end
  // the service.
  advertiser->stop(printer.txt);
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(newText)));

  const DNSRecords::SRV moved{printer.ptr, 9100, printer.srv.hostname};
  advertiser->start(moved);
  advertiser->stop(printer.srv);
  news();
  // The question is first asked after the move, so its answer must have port 9100.
  browser->start(Browse{RecordType::SRV, printer.ptr});
  EXPECT_THAT(news(), ElementsAre(added(moved), added(addressOfAlice())));
}

TEST_P(Offload, FollowsAServiceToItsNewPortAndKeepsTheAddressForTheOtherServiceOfItsHost) {
  findAndResolve();
  const SonarInstance inkjet{"Inkjet"};
  advertiser->advertise(inkjet);
  news();
  browser->resolve(inkjet.ptr);
  // The address is sent again for the second service, though the client has it from the first.
  EXPECT_THAT(news(), ElementsAre(added(inkjet.srv), added(addressOfAlice())));

  const DNSRecords::SRV moved{printer.ptr, 9100, printer.srv.hostname};
  advertiser->start(moved);
  advertiser->stop(printer.srv);
  auto events = news();
  EXPECT_THAT(events, testing::Contains(added(moved)));  // The resolve still stands.
  // The old SRV record may be withdrawn before or after this question, so the events of both waits
  // are gathered before they are checked.
  browser->start(Browse{RecordType::SRV, printer.ptr});
  std::ranges::copy(news(), std::back_inserter(events));
  EXPECT_THAT(events, testing::IsSupersetOf({removed(printer.srv), added(moved)}));
  // The inkjet is still resolved on the same host, so the end of the printer must not withdraw the
  // address.
  advertiser->stop(printer.ptr);
  std::ranges::copy(news(), std::back_inserter(events));
  EXPECT_THAT(events, testing::Not(testing::Contains(removed(addressOfAlice()))));
}

TEST_P(Offload, KeepsAConnectionThroughANewBrowseUntilTheServiceMoves) {
  findAndResolve();
  browser->start(printer.ptr.identifier);
  news();
  browser->start(Browse{RecordType::SRV, printer.ptr});
  // The SRV record comes without the address, because the connection has outlived the replaced
  // browse. A first resolve would give both.
  EXPECT_THAT(news(), ElementsAre(added(printer.srv)));
  const DNSRecords::SRV moved{printer.ptr, 9100, printer.srv.hostname};
  advertiser->start(moved);
  advertiser->stop(printer.srv);
  EXPECT_THAT(news(), testing::IsSupersetOf({removed(printer.srv), added(moved)}));
}

TEST_P(Offload, KeepsTheConnectionToAServiceWhoseTextChanges) {
  findAndResolve();
  const DNSRecords::TXT newText{printer.ptr, {1, 'b'}};
  advertiser->start(newText);
  // The match is exact, so a removal or renewal of the SRV record would fail here.
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(newText)));
  browser->start(Browse{RecordType::SRV, printer.ptr});
  EXPECT_THAT(news(), ElementsAre(added(printer.srv)));
}

TEST_P(Offload, AnswersAStandingQuestionAsSoonAsTheServiceCanBeReached) {
  const Browse question{RecordType::SRV, printer.ptr};
  // The question is asked before the service exists. It is a request of its own and must survive
  // the end of the resolve for the same instance.
  browser->start(question);
  browser->resolve(printer.ptr);
  browser->stopResolve(printer.ptr);  // Another program has given up.
  news();
  advertiser->advertise(printer);
  EXPECT_THAT(news(), testing::Contains(added(printer.srv)));
  browser->stop(question);

  const SonarInstance inkjet{"Inkjet"};
  advertiser->advertise(inkjet);
  news();
  const DNSRecords::SRV moved{inkjet.ptr, 9100, inkjet.srv.hostname};
  advertiser->start(moved);
  advertiser->stop(inkjet.srv);
  // Here the order is turned round: the port has already changed when the first question for this
  // service comes.
  browser->start(Browse{RecordType::SRV, inkjet.ptr});
  EXPECT_THAT(news(), testing::Contains(added(moved)));
}

TEST_P(Offload, ResolvesToTheNamesakeOfAMachineThatDoesNotAnswer) {
  Node carol{simulation, "carol", migrating};
  const SonarService namesake{carol, GetParam()};
  advertiser->advertise(printer);
  // Carol advertises 5 s after Alice, which makes hers the newest result and so the one to be
  // tried first.
  simulation.runFor(5s);
  namesake.advertise(SonarInstance{"Laser", "cellar"});
  news();
  // The sleep of 1000 s far outlasts the 45 s of news(), so Carol's NAN queue does no work for the
  // rest of the test. The second that follows lets the sleep begin before Bob asks.
  carol.daemon().run([] { nanMain().async([] { platform::sleepFor(1000s); }); });
  simulation.runFor(1s);
  browser->start(Browse{RecordType::SRV, printer.ptr});
  // Only the kind of record is checked, which leaves open the machine it names.
  EXPECT_THAT(news(), testing::Contains(testing::StartsWith("add SRV")));
}

TEST_P(Offload, GivesAllRecordsOfAServiceFromOneMachineAndThenFromItsNamesake) {
  Node carol{simulation, "carol", migrating};
  const SonarService other{carol, GetParam()};
  findAndResolve();
  SonarInstance namesake{"Laser", "cellar"};
  namesake.txt.userInfo = {1, 'b'};
  other.advertise(namesake);
  // The instance is announced again, but with Alice's text and not Carol's {1, 'b'}, because the
  // client's connection leads to Alice.
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
  for (int times = 0; times < 5; ++times) {  // A new browse finds the two machines in any order.
    browser->start(printer.ptr.identifier);
    EXPECT_THAT(news(), testing::Not(testing::Contains(removed(printer.srv))));
  }
  advertiser->stop(printer.ptr);
  // Alice stays in range under another instance name, so Bob loses her service but not the
  // machine. Text and SRV record must then both change to Carol's.
  advertiser->advertise(SonarInstance{"Laser (2)"});
  EXPECT_THAT(news(), testing::IsSupersetOf(
                          {removed(printer.txt), added(namesake.txt), removed(printer.srv), added(namesake.srv)}));

  advertiser->advertise(printer);
  news();
  other.stop(namesake.ptr);
  browser->start(printer.ptr.identifier);  // The new browse does not find the machine in use.
  EXPECT_THAT(news(), testing::IsSupersetOf({added(printer.txt), removed(namesake.srv), added(printer.srv)}));
}

TEST_P(Offload, TellsMachinesOfOneHostNameApart) {
  Node carol{simulation, "carol", migrating};
  const SonarService other{carol, GetParam()};
  browser->start(DNSRecords::ARPA{"own", {}});
  findAndResolve();
  // The first host name differs from Alice's only in its upper case, which DNS ignores, and the
  // second is the one Bob has announced for himself. Both therefore count as taken.
  for (const auto& service : {SonarInstance{"Copier", "Attic"}, SonarInstance{"Scanner", "own"}}) {
    other.advertise(service);
    news();
    browser->resolve(service.ptr);
    const WiFiAddress address{carol.radio().address(isNAN() ? Role::nan : Role::fennel)};
    // In place of a taken name the client gets the hex digits of Carol's link-local address. SRV
    // and AAAA must carry the same text, or the client could not get from one to the other.
    const auto hostname = hexString(address.ipv6LinkLocalAddress().address);
    EXPECT_THAT(news(), ElementsAre(added(DNSRecords::SRV{service.ptr, service.srv.portNumber, hostname}),
                                    added(AAAA::forPeer(hostname, address))));
  }
}

TEST_P(Offload, TellsAServiceFromAFormerOneWithItsInstanceID) {
  findAndResolve();
  for (const auto& record : std::vector<SonarService::Record>{printer.srv, printer.txt, printer.ptr}) {
    advertiser->stop(record);
  }
  // One second is far less than the wait that news() allows for aging, so Bob may still hold the
  // former service when the next one comes.
  simulation.runFor(1s);
  const SonarInstance inkjet{"Inkjet", "attic", 9100};
  advertiser->advertise(inkjet);
  news();
  browser->resolve(inkjet.ptr);
  EXPECT_THAT(news(), testing::Contains(added(inkjet.srv)));
}

TEST_P(Offload, ResolvesThoughServicesThatHaveGoneFillTheLink) {
  bob.radio().configure([](auto& radio) { radio.mostDatapaths = 2; });
  // The new daemon ends the connection of the old client, so the browser is made again and its
  // question is asked again.
  bob.startDaemon();
  browser.emplace(bob, GetParam());
  browser->start(printer.ptr.identifier);
  for (const auto* name : {"Laser", "Inkjet", "Plotter", "Copier"}) {
    const SonarInstance next{name};
    advertiser->advertise(next);
    news();
    browser->resolve(next.ptr);
    simulation.runFor(1s);
    // With room for two datapaths, the third and fourth services can be resolved only if those of
    // ended services give way. This has to happen within 1 s, not the 45 s of news().
    EXPECT_THAT(browser->takeEvents(), testing::Contains(added(next.srv)));
    browser->stopResolve(next.ptr);
    advertiser->stop(next.ptr);
  }
}

TEST_P(Offload, KeepsAConnectionWhileItsMachineHasNoRoomForAnother) {
  findAndResolve();
  // The limit is set once the printer's connection exists, so that this one fills it and the
  // scanner finds no room.
  alice.radio().configure([](auto& radio) { radio.mostDatapaths = 1; });
  const DNSRecords::PTR scanner{"Scanner", {"_scan"}};
  browser->start(scanner.identifier);
  browser->stopResolve(printer.ptr);
  advertiser->stop(printer.ptr);  // The service takes no further connections.
  advertiser->start(scanner);
  advertiser->start(DNSRecords::TXT{scanner, {0}});
  advertiser->start(DNSRecords::SRV{scanner, 9100, "attic"});
  news();
  browser->resolve(scanner);
  // The printer is neither resolved nor advertised any more, yet a failed attempt to reach the
  // scanner must not cost the client its SRV record.
  EXPECT_THAT(news(), testing::Not(testing::Contains(removed(printer.srv))));
}

TEST_P(Offload, KeepsAServiceWhoseNewNameDiffersOnlyInUpperCase) {
  advertiser->advertise(printer);
  advertiser->advertise(SonarInstance{"LASER"});
  // All three stops use the old spelling after the new one has been advertised, so they must leave
  // the service alone.
  for (const auto& record : std::vector<SonarService::Record>{printer.srv, printer.txt, printer.ptr}) {
    advertiser->stop(record);
  }
  simulation.runFor(45s);
  browser->takeEvents();
  // Earlier events are thrown away and the browse is started anew, so the result shows what is on
  // offer now.
  browser->start(printer.ptr.identifier);
  EXPECT_THAT(news(), testing::Contains(added(SonarInstance{"LASER"}.ptr)));
}

TEST_P(Offload, AsksAgainForWhatTheLinkRefusesForTheMoment) {
  using platform::drvbus::Request;
  // Over NAN the named request is refused. Over Fennel one request number stands in for all three.
  // A single refusal lets the repeated request through.
  const auto beBusyOnce = [this](Node& node, Request request) {
    node.radio().refuse({.status = platform::errors::busy,
                         .number = isNAN() ? request : Request::fennelPeerServiceRequest,
                         .times = 1});
  };
  // Only 20 ms pass, so the next request follows closely on the reset.
  const auto reset = [this](Node& node, Request) {
    node.radio().reset();
    simulation.runFor(20ms);
  };
  for (const auto& cause : std::vector<std::function<void(Node&, Request)>>{beBusyOnce, reset}) {
    // Each cause starts with new clients, and the wait lets the services of the former round age
    // out. Otherwise their removals would mix with the events expected below.
    advertiser.emplace(alice, GetParam());
    browser.emplace(bob, GetParam());
    simulation.runFor(45s);
    cause(alice, Request::nanPublish);
    advertiser->advertise(printer);
    cause(bob, Request::nanSubscribe);
    browser->start(printer.ptr.identifier);
    EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));

    const DNSRecords::TXT newText{printer.ptr, {1, 'b'}};
    cause(alice, Request::nanPublish);
    advertiser->start(newText);
    EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(newText)));

    cause(bob, Request::nanDatapathRequest);
    browser->resolve(printer.ptr);
    EXPECT_THAT(news(), ElementsAre(added(printer.srv), added(addressOfAlice())));
  }
}

TEST_P(Offload, StartsAServiceWhoseRequestsWereWaitingWhenTheInterfaceWent) {
  const auto role = isNAN() ? Role::nan : Role::fennel;
  // This browse of Alice's own has her link in use before its interface goes.
  advertiser->start(DNSRecords::Identifier::vidcast);
  news();
  // The queue of the link is held for 10 ms without waiting for it, so the requests of advertise()
  // line up behind the sleep and the interface is removed before they run.
  alice.daemon().run([this] { (isNAN() ? nanMain() : fennelMain()).async([] { platform::sleepFor(10ms); }); });
  simulation.settle();
  advertiser->advertise(printer);
  simulation.settle();
  alice.radio().removeInterface(role);
  simulation.runFor(1s);
  alice.radio().restoreInterface(role);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
}

TEST_P(Offload, EndsWithADaemonThatIsKilledWhileTheDriverWorksOnANewText) {
  advertiser->advertise(printer);
  news();
  // A rate of 1 delays each driver request, so the new text is still under way when the daemon is
  // replaced. The rate goes back to 0 first, to spare the new daemon.
  platform::EdgeFaults::current().setRate(platform::EdgeFault::driverRequestIsLate, 1);
  advertiser->start(DNSRecords::TXT{printer.ptr, {1, 'b'}});
  simulation.settle();
  platform::EdgeFaults::current().setRate(platform::EdgeFault::driverRequestIsLate, 0);
  alice.startDaemon();
  EXPECT_TRUE(advertiser->hasEnded());
}

TEST_P(Offload, StartsServicesAgainThatRepeatedResetsHaveEnded) {
  findAndResolve();
  for (auto* node : {&alice, &bob}) {
    // The second reset comes 500 ms after the first, so services must survive more than a single
    // restart.
    for (int times = 0; times < 2; ++times) {
      node->radio().reset();
      simulation.runFor(500ms);
    }
  }
  news();
  browser->resolve(printer.ptr);
  news();
  // A change of text that reaches Bob shows that Alice's client still controls the service after
  // the resets.
  advertiser->start(DNSRecords::TXT{printer.ptr, {0}});
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(DNSRecords::TXT{printer.ptr, {0}})));
}

TEST_P(Offload, GivesThePortToWhoeverAsksWhileABusyDriverHasYetToTakeTheServiceAfterAReset) {
  advertiser->advertise(printer);
  news();
  alice.radio().refuse({.status = platform::errors::busy, .number = platform::drvbus::Request::nanPublish, .times = 3});
  alice.radio().reset();
  // The three refusals hold back the publish over NAN. Bob knows the service from before the reset
  // and asks for its port in that gap.
  simulation.runFor(600ms);
  browser->resolve(printer.ptr);
  EXPECT_THAT(news(), testing::Contains(added(printer.srv)));
}

TEST_P(Offload, AnswersQuestionsFromTheResolverUntilTheLastBrowseStops) {
  findAndResolve();
  const Browse question{RecordType::SRV, printer.ptr};
  browser->stopResolve(printer.ptr);
  browser->stop(question);
  browser->resolve(printer.ptr);
  browser->start(Browse{RecordType::TXT, printer.ptr});
  browser->start(BrowseHost{RecordType::AAAA, "Attic"});
  // Neither the renewed resolve, nor the TXT question, nor the host name with an upper-case letter
  // brings an event. The exact questions that follow are answered, though the client was sent both
  // records before.
  EXPECT_THAT(news(), IsEmpty());
  browser->start(question);
  browser->start(BrowseHost{RecordType::AAAA, "attic"});
  EXPECT_THAT(news(), ElementsAre(added(printer.srv), added(addressOfAlice())));

  // A record that was offered and taken back must not count as a service that keeps the datapath.
  browser->start(printer.txt);
  browser->stop(printer.txt);
  browser->stop(printer.ptr.identifier);
  // This question comes after the last browse has stopped, so no address may appear among the
  // events below.
  browser->start(BrowseHost{RecordType::AAAA, "attic"});
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), removed(printer.ptr)));
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_P(Offload, EndsTheDatapathsWithTheLastServiceInWhateverOrderTheyStop) {
  findAndResolve();
  const auto address = addressOfAlice();
  const SonarInstance own{"Own", "cellar"};
  // Bob's own service also keeps his datapaths. When his browse stops, only TXT and PTR go, and
  // the resolved records stay until this service ends as well.
  browser->advertise(own);
  browser->stop(printer.ptr.identifier);
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), removed(printer.ptr)));
  browser->stop(own.ptr);
  browser->stop(own.ptr);  // This drops the records that wait.
  EXPECT_THAT(news(), ElementsAre(removed(printer.srv), removed(address)));
  EXPECT_EQ(bob.census(), NANCensus{});
}

TEST_P(Offload, ReplacesABrowseThatIsStartedAgainAndLeavesNothingOfAClient) {
  findAndResolve();
  browser->start(printer.ptr.identifier);
  // To the client, a replaced browse looks like a loss followed by a new discovery. The SRV record
  // and the address are not touched.
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), removed(printer.ptr), added(printer.ptr), added(printer.txt)));
  // Neither client stops its requests first, so the daemons have to clear up because the
  // connections have ended.
  browser.reset();
  advertiser.reset();
  simulation.runFor(45s);
  for (auto* node : {&alice, &bob}) {
    EXPECT_EQ(node->census(), NANCensus{});
    EXPECT_FALSE(isFennelOn(*node));
  }
}

TEST_P(Offload, ResolvesALowLatencyServiceOverNANToTheCompanionInterface) {
  const DNSRecords::PTR screen{"Living Room", DNSRecords::Identifier::vidcast};
  const DNSRecords::SRV srv{screen, 7000, "attic"};
  advertiser->start(screen);
  advertiser->start(DNSRecords::TXT{screen, {0}});
  advertiser->start(srv);
  browser->start(screen.identifier);
  news();
  browser->resolve(screen);
  // The helper addressOfAlice() would give the NAN interface. This service is reached over NAN by
  // the companion interface, and over Fennel by the usual one.
  const WiFiAddress peer{alice.radio().address(isNAN() ? Role::nanCompanion : Role::fennel)};
  EXPECT_THAT(news(), ElementsAre(added(srv), added(AAAA::forPeer("attic", peer))));
}

TEST_P(Offload, AcceptsAndLogsRequestsThatMakeNoSense) {
  const platform::LogCapture log;
  // The outer optional tells whether a reply has come, and the inner one holds its error. An outer
  // value with nothing inside therefore means success.
  std::optional<std::optional<hopkit::Error>> answer;
  browser->discovery.start({{0x3F}, ByteString{0xAB}}, [&](auto error) { answer = error; });
  browser->start(Browse{RecordType::MX, printer.ptr});
  // Nothing is advertised in this test, so this question and the resolve below concern an instance
  // that was never discovered.
  browser->start(Browse{RecordType::SRV, printer.ptr});
  browser->resolve(printer.srv);
  browser->stop(DNSRecords::Identifier{"_other"});
  EXPECT_THAT(news(), IsEmpty());
  EXPECT_THAT(answer, testing::Optional(std::nullopt));
  for (const auto* text : {"Failed to parse DNS record from key: 3F value: AB because", "Failed to start browsing for",
                           "Cannot resolve Laser because peer not discovered with _ipp._tcp.local",
                           "['Service record[33]']", "Cannot find browse for _other._tcp.local when attempting"}) {
    EXPECT_TRUE(log.contains(text)) << text;
  }
}

TEST_P(Offload, TakesNoFurtherServiceFromAClientAtItsLimit) {
  const auto filler = [](std::size_t number) { return SonarInstance{std::to_string(number)}.ptr; };
  for (std::size_t number = 0; number < SonarClient::mostEntries; ++number) {
    // A PTR alone is not announced but still takes up an entry, so 1024 of them fill the table
    // without any event for Bob.
    advertiser->start(filler(number));
    simulation.settle();
  }
  advertiser->advertise(printer);
  EXPECT_THAT(news(), IsEmpty());
  advertiser->stop(filler(0));
  // The service has to be advertised again, because the refused request was ignored and not kept
  // for later. The stop has brought the table down to 1023 entries, which leaves room for one.
  advertiser->advertise(printer);
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
}

TEST(EmptyOffload, AcceptsRequestsForALinkThatIsNotAvailable) {
  platform::Simulation simulation;
  Node node{simulation, "alice", {.preferences = {{"fennel", false}}}};
  for (const auto link : {SonarService::Link::fennel, SonarService::Link::wiFiAware}) {
    const SonarService service{node, link};
    std::optional<std::optional<hopkit::Error>> answer;
    service.discovery.start({keyData(DNSRecords::Identifier::vidcast)}, [&](auto error) { answer = error; });
    simulation.runFor(1s);
    // The client is told of success although no link takes the request, and the empty census shows
    // that nothing was started.
    EXPECT_THAT(answer, testing::Optional(std::nullopt));
    EXPECT_EQ(node.census(), NANCensus{});
  }
}

/// The DNS-SD service connects again after a refusal. An empty offload would swallow its requests for good.
TEST(EmptyOffload, IsNotGivenToAClientBecauseTheChipIsResetting) {
  platform::Simulation simulation;
  Node node{simulation, "alice", {.preferences = {{"enableUserspaceP2POptions", 8}}}};
  // The publication puts NAN in use before the reset, so the next daemon finds something to switch
  // off.
  const Publication chat{{.serviceName = "chat"}, node.client.queue};
  simulation.runFor(1s);
  node.radio().reset();
  node.startDaemon();  // It has to switch NAN off, which the chip refuses.
  const SonarService early{node, SonarService::Link::wiFiAware};
  simulation.runFor(1s);
  EXPECT_TRUE(early.hasEnded());
  const SonarService late{node, SonarService::Link::wiFiAware};
  // The wait gives a refusal time to arrive. Without it the next check would hold even for a
  // client about to be turned away.
  simulation.runFor(1s);
  EXPECT_FALSE(late.hasEnded());
}

}  // namespace
}  // namespace peerlink
