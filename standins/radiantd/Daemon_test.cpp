/*
 * Runs the daemon against a simulated radio, desktop and clock, and judges it by what its clients
 * and the user's agent get to see. A test changes the air, the settings or the machine, lets
 * simulated time pass, and then checks the joined network (empty for none), the events, the
 * agent's notes or the requests that reached the radio. Nothing happens between steps unless the
 * simulation runs, so the length of each run is part of what is checked. `notesAfter` hands out
 * notes once, which is why some calls merely discard older ones. The last suite replaces the fixed
 * scripts with seeded random steps and injected faults.
 */
#include "WlanCtl/Morvane80211Radiant.h"
#include "platform/desktop/SimulatedDesktop.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/SignalSource.h"
#include "platform/radioport/RadioPort.h"
#include "platform/system/Directories.h"
#include "platform/value/ValueRef.h"
#include "testing/LibraryHandle.h"
#include "testing/RadiantdTest.h"
#include "testing/Seeds.h"

namespace standins::radiantd {
namespace {

// The reply carries just a result code. What was learnt about the operator has to be read from the
// client's cache.
TEST_F(Radiantd, LearnsTheOperatorOfAnAccessPoint) {
  auto cafe = accessPoint("Cafe", Kind::wpa2Enterprise);
  cafe.passpoint = {{.domainNames = {"cafe.example"}}};
  radio.putNetwork(cafe);
  const RdNetwork network{.bssid = cafe.bssid, .channel = {cafe.channel, Band::ghz5}};
  EXPECT_EQ(perform(user, &RdWiFiClient::queryANQPElements, network, TimeInterval{}), 0);
  EXPECT_THAT(user.wifi.cachedANQPElements().at(0).domainNames, ElementsAre("cafe.example"));
}

// Clients queue 20 × 100 = 2000 queries before the daemon has one of its own. The account names a
// domain, not an SSID, so the daemon must ask Cafe for its domain before it can join, and two
// seconds leave no time to work through the crowd first.
TEST_F(Radiantd, AsksAccessPointsForTheirOperatorsForItselfFirstAndNeverForAClientThatHasGone) {
  auto cafe = accessPoint("Cafe", Kind::wpa2Enterprise);
  cafe.passpoint = {{.domainNames = {"cafe.example"}}};
  radio.putNetwork(cafe);
  std::vector<std::unique_ptr<Program>> crowd;
  for (std::uint8_t client = 0; client < 20; ++client) {
    crowd.push_back(std::make_unique<Program>(machine, guest));
    for (std::uint8_t number = 0; number < 100; ++number) {
      // Client and number make each address different, so that no query can share the answer of
      // another.
      const RdNetwork absent{.bssid = MACAddress{2, client, number}, .channel = {cafe.channel, Band::ghz5}};
      crowd.back()->ask(&RdWiFiClient::queryANQPElements, absent, TimeInterval{}, [](const Outcome&) {});
    }
  }
  configure({{"Accounts", Array{Dictionary{{"Domain", "cafe.example"}, {"User", "ada"}, {"Password", "secret"}}}}});
  EXPECT_EQ(joinedAfter(2s), "Cafe");

  // The second before recording lets a request that is already under way come to its end. After
  // it, none of the remaining queries may reach the radio.
  crowd.clear();
  simulation.runFor(1s);
  radio.recordRequests();
  simulation.runFor(1min);
  EXPECT_EQ(std::ranges::count(radio.requests(), drvbus::Request::gasRequest, &radio::ReceivedRequest::number), 0);
}

TEST_F(Radiantd, SendsEventsAtOnceAlsoDuringAScanAndIsSilentWhenIdle) {
  using enum EventType;
  // A pending alarm would wake an idle machine, so there must be none, either before the join or
  // once it has settled.
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
  ASSERT_EQ(join("Attic"), 0);
  EXPECT_THAT(user.events, IsSupersetOf({interfaceAdded, power, scanCacheUpdated, joinDidStart, link, ssid, bssid,
                                         ipStatus, preferences, joinDidComplete}));
  EXPECT_THAT(notesAfter(10s), ElementsAre("add Attic"));
  EXPECT_EQ(simulation.pendingAlarms(), 0U);

  // The scan is still running when the changes below arrive, which shows that events don't wait
  // for its end.
  user.ask(&RdWiFiClient::scan, ScanRequest{}, RdWiFiClient::ScanCompletion{});
  simulation.runFor(100ms);
  user.events.clear();
  auto changed = attic;
  changed.signalStrength = -81;
  changed.dhcpMessage = "Welcome";
  radio.putNetwork(changed);
  simulation.settle();
  radio.injectEvent(radioport::Role::fennel, drvbus::Event::fennelRealtimeModeStart);
  radio.injectEvent(radioport::Role::infrastructure, drvbus::Event::unicastMICFailure);
  simulation.settle();
  // The list is exact: the MIC failure and the DHCP message cause no event for clients. They turn
  // up as notes of the agent instead.
  EXPECT_THAT(user.events, ElementsAre(linkQuality, realTimeModeDidStart));
  EXPECT_EQ(interface().network->rssi, -81);
  user.events.clear();
  radio.removeInterface(radioport::Role::fennel);
  simulation.settle();
  EXPECT_THAT(user.events, ElementsAre(realTimeModeDidEnd));
  SignalSource::send(Signal::user1, *daemon);
  // The message was there before the signal, yet it comes last, because it is shown after a delay.
  EXPECT_THAT(notesAfter(2s), ElementsAre("MIC Attic", "dump", "Welcome"));
  // After a loss of one second the same network brings the same message, which must not be shown
  // twice.
  radio.removeNetwork(changed.bssid), simulation.runFor(1s), radio.putNetwork(changed);
  EXPECT_EQ(joinedAfter(10s), "Attic");
  EXPECT_THAT(notesAfter(0s), Not(Contains("Welcome")));

  EXPECT_EQ(perform(user, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 11), 0);
  EXPECT_EQ(interface().mode, InterfaceMode::ibss);
  // A computer-to-computer network counts as the user's choice, so automatic joining must leave it
  // alone for the whole minute.
  EXPECT_EQ(joinedAfter(1min), "Desk");
}

TEST_F(Radiantd, GoesBackToItsNetworkWheneverAJoinIsCancelled) {
  ASSERT_EQ(join("Attic"), 0);
  radio.putNetwork(accessPoint("Cellar"));
  // In the second round the user has left Attic, so a cancelled join must end with no network
  // rather than with a known one.
  for (const std::string home : {"Attic", ""}) {
    if (home.empty()) user.ask(&RdWiFiClient::disassociate);
    simulation.runFor(1s);
    // Cancels at 10 ms steps up to 190 ms, to hit the different stages of a join. Each pass begins
    // from the state in which the last one ended.
    for (TimeInterval delay; delay < 200ms; delay += 10ms) {
      SCOPED_TRACE(delay.nanoseconds());
      scan();
      const auto association = user.ask(&RdWiFiClient::associate, requestFor("Cellar"), Completion{});
      simulation.runFor(delay);
      user.ask(&RdWiFiClient::cancelAssociation, association);
      EXPECT_EQ(joinedAfter(1min), home);
    }
  }
}

// Three networks follow each other here: Attic, then Desk, then a join with a wrong password. The
// daemon must go back to Attic, not to Desk, and can do so only if the wrong password has not
// displaced the one that works.
TEST_F(Radiantd, GoesBackToItsNetworkWhenAJoinFailsThatHasReplacedAComputerToComputerNetwork) {
  ASSERT_EQ(join("Attic"), 0);
  user.ask(&RdWiFiClient::startIBSSMode, nameOf("Desk"), 11, Completion{});
  EXPECT_NE(join("Attic", withPassword("thirteen lung")), 0);
  EXPECT_EQ(joinedAfter(1min), "Attic");
}

TEST_F(Radiantd, GoesBackToItsNetworkWhenAnotherProgramsJoinFails) {
  ASSERT_EQ(join("Attic"), 0);
  radio.putNetwork(accessPoint("Cellar"));
  Process other{machine, {"/usr/bin/wlanctl"}};
  for (const std::string home : {"Attic", ""}) {
    other.run([] {
      const wlanctl::LibraryHandle handle{"en0"};
      Value cellar = Dictionary{{"SSID", nameOf("Cellar")}};
      // This join goes through the C library from a process of its own, so the daemon's clients
      // have no part in it. It still has to notice the failure and restore what was there before.
      EXPECT_NE(Morvane80211Associate(handle, borrowedRef(cellar), "thirteen lung"), 0);
    });
    EXPECT_EQ(joinedAfter(1min), home);
    // Leaving here makes "no network" the state to go back to in the second round.
    radio.leave();
    simulation.settle();
  }
}

// Leaving on purpose stops automatic joining, while losing the network does not. The test first
// goes through what ends such a pause, then through holds by another process, and last through a
// real loss.
TEST_F(Radiantd, JoinsByItselfOnlyWhenNobodyHasChosenToLeave) {
  ASSERT_EQ(join("Attic"), 0);
  Process other{machine, {"/usr/bin/other"}};
  // The return type `auto&` is needed: without it the lambda would return a copy instead of the
  // port that belongs to the other process.
  auto& port = other.run([]() -> auto& { return radioport::RadioPort::current(); });
  auto& desktop = SimulatedDesktop::of(machine);
  const std::function<void()> triggers[] = {
      [&] { user.ask(&RdWiFiClient::performAutoJoin, 1); },
      [&] { radio.setPower(false), radio.setPower(true); },
      [&] { radio.unplug(), simulation.runFor(1s), radio.plugIn(); },
      [&] { desktop.sleep(), simulation.runFor(1s), desktop.wake(); },
      [&] { startDaemon(); },
  };
  // Each round leaves the network, sees that a request with `displaySleepTrigger` changes nothing
  // for ten minutes, and then expects one trigger to bring Attic back within two seconds.
  for (const auto& trigger : triggers) {
    SCOPED_TRACE(&trigger - triggers);
    radio.leave();
    simulation.settle();
    user.ask(&RdWiFiClient::performAutoJoin, displaySleepTrigger);
    EXPECT_EQ(joinedAfter(10min), "");
    trigger();
    EXPECT_EQ(joinedAfter(2s), "Attic");
  }

  // While another process holds the station off, even an explicit request has to wait. It isn't
  // lost, though: the join follows as soon as the hold ends.
  port.holdStationOff(true);
  port.leave();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(10min), "");
  port.holdStationOff(false);
  EXPECT_EQ(joinedAfter(0s), "Attic");

  port.holdStationOff(true);
  port.leave();
  simulation.settle();
  // This time the user leaves during the hold, so its end must not start a join. A new explicit
  // request is needed.
  user.ask(&RdWiFiClient::disassociate);
  simulation.settle();
  port.holdStationOff(false);
  EXPECT_EQ(joinedAfter(10min), "");
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(2s), "Attic");

  radio.removeNetwork(attic.bssid);
  simulation.settle();
  EXPECT_TRUE(interface().linkDownStatus.isInvoluntary);
  // A network of the same name with weaker security must not get the stored password. Neither the
  // daemon itself nor a join with system credentials may use it there, and the latter reports that
  // no item was found.
  for (const auto weaker : {Kind::open, Kind::wep, Kind::wpaPersonal}) {
    radio.putNetwork(accessPoint("Attic", weaker));
    EXPECT_EQ(joinedAfter(10min), "");
    EXPECT_EQ(join("Attic", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  }
  user.events.clear();
  simulation.runFor(1h);
  // 59 starts in 3600 seconds are about one every 61 seconds, so the search neither stops nor
  // speeds up while a weaker namesake is in range.
  EXPECT_EQ(std::ranges::count(user.events, EventType::autoJoinDidStart), 59);
  // A refused start of such a network must not count as a choice of the user, or the daemon would
  // no longer look for Attic below.
  EXPECT_NE(perform(user, &RdWiFiClient::startIBSSMode, nameOf("Desk"), 200), 0) << "There is no such channel";
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(6min), "Attic");
}

TEST_F(Radiantd, JoinsAfterASleepInWhichTheRadioHasLeftItsNetwork) {
  ASSERT_EQ(join("Attic"), 0);
  auto& desktop = SimulatedDesktop::of(machine);
  desktop.sleep();
  simulation.runFor(1s);
  // One request is refused as busy, so the daemon has to try again after the wake instead of
  // giving up at the first error.
  radio.refuse({.status = errors::busy, .times = 1});
  radio.leave();
  desktop.wake();
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

// The order of the choices decides, not the time on the clock. Each round joins a network under a
// shifted clock, sets the clock right and turns the radio off and on, so that the daemon has to
// choose anew between two known networks in range.
TEST_F(Radiantd, PrefersTheNetworkThatTheUserHasChosenLast) {
  const auto today = wallClock();
  radio.putNetwork(accessPoint("Den"));
  // A date this far in the future must not keep Den in front of whatever the user chooses later.
  const RdNetworkProfile fromCloud{.ssidData = nameOf("Den"), .security = Security::wpa2Personal, .preferredAt = 1e300};
  perform(user, &RdWiFiClient::rememberWiFiProfile, fromCloud, ProfileEvent::addedInCloud);
  // After Attic was chosen with the clock five years ahead, Den must win with today's date.
  // Likewise Den must win when it is chosen 56 years in the past, right after Attic was chosen
  // today.
  const std::pair<std::string, int> choices[] = {{"Attic", 5}, {"Den", 0}, {"Attic", 0}, {"Den", -56}, {"Attic", 0}};
  for (const auto& [chosen, yearsAhead] : choices) {
    simulation.setWallClock(today + std::chrono::years{yearsAhead});
    ASSERT_EQ(join(chosen), 0);
    simulation.setWallClock(today);
    radio.setPower(false), radio.setPower(true);
    EXPECT_EQ(joinedAfter(5s), chosen);
  }
}

TEST_F(Radiantd, PrefersAnAdministratorsNetworkOnceTheUserHasChosenIt) {
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  office.passpoint = {{.domainNames = {"cafe.example"}}};
  const std::tuple<const char*, const char*, Authentication> rows[] = {
      {"SSID", "Office", authentication::System{}},
      {"Domain", "cafe.example", authentication::Passpoint{"cafe.example"}},
  };
  for (const auto& [key, name, authentication] : rows) {
    SCOPED_TRACE(key);
    // The row with an SSID also covers a network that hides its name. For the row with a domain
    // the name is visible, and the match has to come from the operator.
    office.isClosed = std::string_view{key} == "SSID";
    radio.putNetwork(office);
    configure({{"Accounts", Array{Dictionary{{key, name}, {"User", "ada"}, {"Password", "secret"}}}}});
    ASSERT_EQ(join("Attic"), 0);
    ASSERT_EQ(join("Office", authentication), 0);
    // The new daemon knows of the choice only from what the old one has stored.
    startDaemon();
    radio.setPower(false), radio.setPower(true);
    EXPECT_EQ(joinedAfter(5s), "Office");
  }
}

TEST_F(Radiantd, FindsItsOperatorAmongHundredsOfAccessPoints) {
  radio.removeNetwork(attic.bssid);
  radio.configure([](auto& configuration) {
    for (std::uint16_t number = 0; number < 300; ++number) {
      const bool isOurs = number == 150;
      auto one = accessPoint(isOurs ? "Cafe" : fmt::format("Other {}", number), Kind::wpa2Enterprise);
      // The number is split over the last two bytes to keep 300 addresses distinct: 299 becomes 1
      // and 43.
      one.bssid = {2, 0, 0, 1, std::uint8_t(number >> 8), std::uint8_t(number)};
      // The right access point is 20 dB stronger than the others. Asking in order of strength
      // finds it within ten seconds, asking in the order of the list would first go through 150
      // others.
      one.signalStrength = isOurs ? -40 : -60;
      one.passpoint = {{.domainNames = {isOurs ? "cafe.example" : "other.example"}}};
      configuration.networks.push_back(one);
    }
  });
  configure({{"Accounts", Array{Dictionary{{"Domain", "cafe.example"}, {"User", "ada"}, {"Password", "secret"}}}}});
  EXPECT_EQ(joinedAfter(10s), "Cafe");
}

TEST_F(Radiantd, RemembersAndFindsTheLatestNetworkHoweverManyItKnows) {
  Array profiles;
  for (int number = 0; number < 500; ++number) {
    // All 500 may be hidden, so they compete with the hidden Attic for the names that a scan asks
    // for.
    profiles.emplace_back(
        Dictionary{{"ssidData", fmt::format("Old {}", number)}, {"security", 4}, {"isPossiblyHidden", true}});
  }
  administer([&] {
    const auto list = jsonText(Dictionary{{"profiles", std::move(profiles)}});
    Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(list));
  });
  startDaemon();
  auto hidden = attic;
  hidden.isClosed = true;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  // The count stays at 500 although Attic is new, so an older network has made room for it.
  EXPECT_EQ(user.wifi.allNetworkProfiles().size(), 500U);
  radio.setPower(false), simulation.runFor(1s), radio.setPower(true);
  EXPECT_EQ(joinedAfter(5s), "Attic");
}

TEST_F(Radiantd, BacksOffFromAnAccessPointThatKeepsDroppingTheLink) {
  ASSERT_EQ(join("Attic"), 0);
  int links = 0;
  // Every two seconds the link is cut if there is one, and the access point is back at once.
  // Without growing pauses this could give up to 300 links in the 600 seconds.
  for (const auto end = now() + 10min; now() < end; simulation.runFor(2s)) {
    if (!radio.network()) continue;
    ++links;
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
  }
  EXPECT_LE(links, 10);
  EXPECT_EQ(joinedAfter(7min), "Attic");
  auto& desktop = SimulatedDesktop::of(machine);
  // A link that has held for 20 seconds isn't a sign of a bad access point. Losing it day after
  // day, also through sleep, must not add up to a pause, so Attic is back within three seconds
  // each time.
  for (int day = 0; day < 5; ++day) {
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
    EXPECT_EQ(joinedAfter(3s), "Attic") << "after " << day << " days";
    simulation.runFor(20s);
    desktop.sleep(), radio.leave(), simulation.runFor(1s), desktop.wake();
    EXPECT_EQ(joinedAfter(5s), "Attic");
  }
  simulation.runFor(20s);
  // The same holds for losses in quick succession without any sleep between them, as long as each
  // link has lasted 20 seconds.
  for (int lostAtTheEdgeOfItsRange = 0; lostAtTheEdgeOfItsRange < 5; ++lostAtTheEdgeOfItsRange) {
    radio.removeNetwork(attic.bssid);
    radio.putNetwork(attic);
    EXPECT_EQ(joinedAfter(3s), "Attic");
    simulation.runFor(20s);
  }
}

// Attic has two access points, the second 10 dB weaker. When one drops the link early, the other
// is to be preferred in spite of its signal, and also before Den, which is known as well. The
// second pass shows that this works in the other direction too.
TEST_F(Radiantd, GoesToAnotherAccessPointOfTheNetworkIfOneDropsItSoon) {
  auto steady = attic;
  steady.bssid[2] = 1;
  steady.signalStrength -= 10;
  radio.putNetwork(steady);
  radio.putNetwork(accessPoint("Den"));
  ASSERT_EQ(join("Den"), 0);
  ASSERT_EQ(join("Attic"), 0);
  for (const auto& expected : {steady, attic}) {
    const auto lost = radio.network().value();
    radio.removeNetwork(lost.bssid);
    radio.putNetwork(lost);
    EXPECT_EQ(joinedAfter(20s), "Attic");
    EXPECT_EQ(radio.network()->bssid, expected.bssid);
  }
}

// A failed join by a program must not restart the daemon's own wait. Otherwise an attempt every
// three seconds would keep Attic out for good.
TEST_F(Radiantd, JoinsByItselfHoweverOftenAProgramTriesToJoinInVain) {
  ASSERT_EQ(join("Attic"), 0);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(1min);
  radio.putNetwork(attic);
  const auto end = now() + 1min;
  while (now() < end && !radio.network()) {
    EXPECT_NE(join("Nowhere"), 0);
    user.ask(&RdWiFiClient::userAgentDidEndJoin);
    simulation.runFor(3s);
  }
  EXPECT_EQ(joinedAfter(0s), "Attic");
}

TEST_F(Radiantd, TriesANewPasswordSoonAlsoIfItComesWhileTheOldOneIsTried) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  // An hour of failures with the old password makes the daemon wait long between attempts, so a
  // join within one minute below can't be mere chance.
  simulation.runFor(1h);
  user.events.clear();
  // Waits for the start of an attempt with the old password. Its failure comes after the new
  // password was stored and must not be held against the new one.
  ASSERT_TRUE(simulation.runUntil([&] { return std::ranges::count(user.events, EventType::joinDidStart) > 0; }, 10min));
  user.ask(&RdWiFiClient::setWiFiPasswordInSystemCredstore, nameOf("Attic"), secret("a new password"), Completion{});
  EXPECT_EQ(joinedAfter(1min), "Attic");
}

TEST_F(Radiantd, AnswersTheLibrarysCommandsAsUnknown) {
  Value command = "anything";
  MorvaneValueRef reply = nullptr;
  // The call itself succeeds, and the refusal stands in the reply. `adoptRef` takes over the
  // reference that the call has handed out, so that it is released.
  EXPECT_EQ(user.process.run([&] { return radiantd_send_command(borrowedRef(command), nullptr, &reply); }), 0);
  EXPECT_EQ(adoptRef(reply), Value{posixError(errors::notSupported)});
}

TEST_F(Radiantd, OutlastsADriverThatRefusesRequests) {
  ASSERT_EQ(join("Attic"), 0);
  radio.unplug();
  // Without a number or a limit, each request is refused until `stopRefusing`. The daemon gets an
  // interface that it can't even question, and must recover once the driver answers.
  radio.refuse({.status = errors::inputOutput});
  radio.plugIn();
  simulation.runFor(10s);
  radio.stopRefusing();
  EXPECT_EQ(joinedAfter(5s), "Attic");

  radio.refuse({.status = errors::busy});
  radio.removeNetwork(attic.bssid);
  simulation.runFor(10s);
  radio.stopRefusing();
  radio.putNetwork(attic);
  radio.reset();
  EXPECT_EQ(joinedAfter(1min), "Attic");

  radio.removeNetwork(attic.bssid);
  simulation.runFor(1h);
  simulation.runUntil([&] { return interface().isAutoJoinBusy; }, 10min);
  simulation.runFor(1s);  // The next search is five minutes away.
  // Just the next scan fails. The daemon must repeat it soon, because six minutes cover the
  // five-minute pause but not a second one.
  radio.refuse({.status = errors::inputOutput, .number = drvbus::Request::scanRequest, .times = 1});
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(6min), "Attic");
}

// At each start one capability request is refused, first the first, then the second, up to the
// fourth. Whichever it is, the answer has to be complete a second later.
TEST_F(Radiantd, KnowsWhatTheRadioCanDoWhicheverQuestionIsRefused) {
  for (std::size_t question = 1; question <= 4; ++question) {
    radio.refuse({.number = drvbus::Request::cardCapabilities, .every = question, .times = 1});
    startDaemon();
    simulation.runFor(1s);
    EXPECT_TRUE(interface().has(Capability::wpa3)) << question;
  }
}

TEST_F(Radiantd, CountsAsGoneIfItHangs) {
  daemon.emplace(machine, Process::Identity{"/usr/libexec/radiantd"});
  daemon->run([&] {
    // This listener takes the daemon's service name, but its queue isn't resumed, so connections
    // are opened and nobody answers. The process has to keep it, or the name would be free again.
    daemon->keep(std::make_shared<msgport::Listener>(
        msgport::Listener::named(daemonServiceName, SerialQueue{"never resumed"}, [](const auto&) { return true; })));
  });
  simulation.settle();
  const auto began = now();
  EXPECT_EQ(join("Attic"), errors::notConnected);
  EXPECT_LT(now() - began, TimeInterval{30s});
  startDaemon();
  EXPECT_EQ(join("Attic"), 0);
}

TEST_F(Radiantd, LetsAClientInAsSoonAsThereIsRoom) {
  Process crowd{machine, {"/usr/bin/crowd", guest, guest}};
  crowd.run([] {
    const SerialQueue queue{"crowd"};
    // Takes up every connection that the listener allows. The visitor must keep trying while it is
    // shut out, for nothing tells it when the crowd has gone.
    for (std::size_t count = 0; count < msgport::Listener::mostConnections; ++count) {
      Process::current().keep(msgport::Connection::open({std::string{daemonServiceName}}, queue));
    }
  });
  simulation.settle();
  Program visitor{machine, guest};
  simulation.runFor(1min);
  EXPECT_FALSE(visitor.wifi.interface().isDeviceAttached);
  crowd.kill();
  simulation.runFor(2s);
  EXPECT_TRUE(visitor.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, LosesTheConnectionOfAClientThatIsDestroyed) {
  Program menu{machine, guest};
  // Each pass destroys its client. If the daemon kept those connections, the limit would be
  // reached and the visitor below would be turned away.
  for (std::size_t count = 0; count < msgport::Listener::mostConnections; ++count) {
    const auto wifi = menu.process.run([] { return RdWiFiClient{SerialQueue{"menu"}, {}}; });
    simulation.settle();
  }
  const Program visitor{machine, guest};
  simulation.settle();
  EXPECT_TRUE(visitor.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, SendsNothingMoreToAClientThatItsOwnHandlerHasDestroyed) {
  // Counter and client are declared before the process, so they outlive the handler that refers to
  // them. The handler destroys its own client during the first event, and events that are already
  // on their way must not reach it.
  int events = 0;
  std::unique_ptr<RdWiFiClient> wifi;
  Process menu{machine, {"/usr/bin/menu"}};
  menu.run([&] {
    wifi = std::make_unique<RdWiFiClient>(SerialQueue{"menu"}, [&](const Event&) {
      ++events;
      wifi.reset();
    });
  });
  simulation.settle();
  EXPECT_EQ(events, 1);
}

TEST_F(Radiantd, IsFoundAgainByAClientThatCannotAwaitItsStart) {
  const auto notices = runtimeDirectory() / "notices";
  Files::current().remove(notices);
  // With an empty file at this path the client can't be told of the daemon's start. It has to look
  // again by itself, and must find a new daemon within two seconds.
  Files::current().replace(notices, {});
  Program late{machine, guest};
  simulation.settle();
  EXPECT_TRUE(late.wifi.interface().isDeviceAttached);
  daemon->kill();
  simulation.runFor(1min);
  EXPECT_FALSE(late.wifi.interface().isDeviceAttached);
  startDaemon();
  simulation.runFor(2s);
  EXPECT_TRUE(late.wifi.interface().isDeviceAttached);
}

TEST_F(Radiantd, AsksForAPasswordUntilTheUserHasDeclined) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  // An attempt lasts a second, which leaves time to answer the agent's question while the old
  // password is being tried.
  changed.associationTime = 1s;
  radio.putNetwork(changed);
  // An unreachable network isn't the user's decision, so the second round asks again. Cancelling
  // is one, and ends the questions.
  for (const auto failure : {errors::networkUnreachable, errors::cancelled}) {
    EXPECT_THAT(notesAfter(6min), Contains("join Attic").Times(1));
    simulation.runFor(1h);
    user.events.clear();  // The answer comes just as the old password is tried again.
    simulation.runUntil([&] { return std::ranges::count(user.events, EventType::joinDidStart) > 0; }, 10min);
    user.agent->held(posixError(failure));
  }
  EXPECT_THAT(notesAfter(5s), ElementsAre("browse")) << "However late a refusal is, the machine goes on at once";
  EXPECT_THAT(notesAfter(10min), Not(Contains("join Attic")));
}

TEST_F(Radiantd, AsksTheNextUserAtTheMachineWhateverTheOneBeforeHasDone) {
  ASSERT_EQ(join("Attic"), 0);
  auto changed = attic;
  changed.password = "a new password";
  radio.putNetwork(changed);
  // Whether the administrator ignores the question or dismisses it, the guest is asked once on
  // taking over the machine. The administrator, on coming back, isn't asked a second time.
  for (const bool isDismissed : {false, true}) {
    SCOPED_TRACE(isDismissed);
    startDaemon();
    SimulatedDesktop::of(machine).activeUser = administrator;
    EXPECT_THAT(notesAfter(1min), Contains("join Attic"));
    if (isDismissed) user.agent->held(posixError(errors::cancelled));
    Program visitor{machine, guest};
    simulation.runFor(1min);
    SimulatedDesktop::of(machine).activeUser = guest;
    simulation.runFor(10min);
    EXPECT_THAT(visitor.agent->notes, Contains("join Attic").Times(1));
    SimulatedDesktop::of(machine).activeUser = administrator;
    EXPECT_THAT(notesAfter(10min), Not(Contains("join Attic")));
  }
}

TEST_F(Radiantd, Uses8021XAccountsOfTheMachineOrElseOfTheUser) {
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  office.passpoint = {{.domainNames = {"cafe.example"}}};
  radio.putNetwork(office);
  Program visitor{machine, guest, "/usr/bin/other"};
  // An account with user and password is used without asking anyone, hence the empty request. If
  // these are missing, the user's agent is asked, and the note tells whether SSID, domain or
  // profile has matched.
  const std::pair<Dictionary, std::string> rows[] = {
      {{{"SSID", "Office"}, {"User", "ada"}, {"Password", "secret"}}, ""},
      {{{"Domain", "cafe.example"}, {"User", "ada"}, {"Password", "secret"}}, ""},
      {{{"SSID", "Office"}}, "802.1X"},
      {{{"Domain", "cafe.example"}}, "802.1X cafe.example"},
      {{{"SSID", "Office"}, {"ProfileID", "office"}}, "802.1X profile"},
  };
  for (const auto& [account, request] : rows) {
    SCOPED_TRACE(account.description());
    user.ask(&RdWiFiClient::disassociate);
    configure({{"Accounts", Array{Value{account}}}});
    user.ask(&RdWiFiClient::performAutoJoin, 1);
    simulation.runFor(3s);
    if (!request.empty()) {
      EXPECT_THAT(notesAfter(0s), Contains(request));
      // An answer must name the current association and come from the program that was asked. An
      // outdated number and another program are both turned away, while a wrong password leaves
      // the association open for another try.
      const AssociationID former{rawValue(user.agent->association) - 1};
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, former, ada()), errors::notConnected);
      EXPECT_EQ(perform(visitor, &RdWiFiClient::startEAPOL, user.agent->association, ada()), errors::notConnected);
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada("guess")), errors::accessDenied);
      EXPECT_TRUE(interface().isAuthenticating8021X);
      EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada()), 0);
    }
    EXPECT_TRUE(interface().ipv4.hasAddresses && !interface().isAutoJoinBusy);
  }

  startDaemon();
  radio.leave();
  simulation.settle();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  // Office counts as joined while the question is still open. Declining it then makes the daemon
  // leave.
  EXPECT_EQ(joinedAfter(3s), "Office");
  user.agent->held(posixError(errors::cancelled));
  EXPECT_EQ(joinedAfter(1min), "");
}

TEST_F(Radiantd, SendsARejectedAccountAgainAfterLongerAndLongerPauses) {
  const auto office = accessPoint("Office", Kind::wpa2Enterprise);
  // The impostor has the same address and name but knows no accounts, so it rejects a correct
  // password.
  auto impostor = office;
  impostor.accounts.clear();
  radio.putNetwork(impostor);
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}, {"User", "ada"}, {"Password", "secret"}}}}});
  simulation.runFor(12s);
  radio.putNetwork(office);
  EXPECT_EQ(joinedAfter(10min), "Office");

  radio.removeNetwork(office.bssid);
  radio.putNetwork(impostor);
  radio.recordRequests();
  simulation.runFor(8h);
  const auto tries = std::ranges::count(radio.requests(), drvbus::Request::associate, &radio::ReceivedRequest::number);
  // 8 to 11 tries in 480 minutes are one every 44 to 60 minutes on average. Fixed short pauses
  // would give far more.
  EXPECT_TRUE(8 <= tries && tries <= 11) << tries;

  // The monotonic clock stands still while the machine sleeps.
  SimulatedDesktop::of(machine).sleep();
  simulation.runFor(1s);
  // The 14 hours pass on the wall clock alone, so the daemon has to measure its pause there to try
  // again right after the wake.
  simulation.setWallClock(wallClock() + 14h);
  radio.putNetwork(office);
  SimulatedDesktop::of(machine).wake();
  EXPECT_EQ(joinedAfter(10s), "Office");
}

TEST_F(Radiantd, TriesTheAccountOfAUserWhoLogsInAfterAnotherNetworkHasBeenPreferred) {
  radio.putNetwork(accessPoint("Office", Kind::wpa2Enterprise));
  ASSERT_EQ(join("Attic"), 0);
  ASSERT_EQ(join("Office", authentication::Enterprise{ada()}), 0);
  // The account goes with its user, so the daemon falls back to Attic although Office was chosen
  // last.
  user.process.kill();
  radio.setPower(false), radio.setPower(true);
  simulation.runFor(10s);
  ASSERT_EQ(radio.network()->ssid, "Attic");
  // Tries 15 moments from 700 to 980 ms after the radio was turned on, so that the login falls
  // before, during and after the choice of Attic. The new user's agent must be asked for a stored
  // account exactly once in each case.
  for (TimeInterval login = 700ms; login < 1s; login += 20ms) {
    radio.setPower(false), radio.setPower(true);
    simulation.runFor(login);
    Program newUser{machine, administrator};
    newUser.ask(&RdWiFiClient::userAgentCanShowDialogs);
    simulation.runFor(10s);
    EXPECT_THAT(newUser.agent->notes, Contains("stored 802.1X").Times(1)) << login.nanoseconds();
    EXPECT_EQ(radio.network()->ssid, "Attic") << "This user has no account";
  }
}

TEST_F(Radiantd, AsksForAnAccountUntilTheUserHasAnswered) {
  const auto office = accessPoint("Office", Kind::wpa2Enterprise);
  auto full = office;
  full.bssid[2] = 1;
  full.signalStrength = office.signalStrength + 10;
  full.deniesAssociation = true;
  // Four ways in which a question stays open: a stronger access point refuses the association, the
  // network vanishes for a second, the agent drops the reply, or nobody reacts for three minutes.
  // None is an answer, so the daemon asks again.
  const std::function<void()> silences[] = {
      [&] { radio.putNetwork(full), radio.putNetwork(office); },
      [&] { radio.removeNetwork(office.bssid), simulation.runFor(1s), radio.putNetwork(office); },
      [&] { user.agent->held = {}; },
      [&] { simulation.runFor(3min); },
  };
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  for (const auto& silence : silences) {
    SCOPED_TRACE(&silence - silences);
    silence();
    EXPECT_THAT(notesAfter(1min), Contains("802.1X"));
  }
  user.agent->held(posixError(errors::cancelled));
  EXPECT_THAT(notesAfter(1h), Not(Contains("802.1X")));
}

TEST_F(Radiantd, AsksForNoOtherNetworksAccountWhileALostOneMayOnlyBlink) {
  ASSERT_EQ(join("Attic"), 0);
  const auto office = accessPoint("Office", Kind::wpa2Enterprise);
  radio.putNetwork(office);
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  // Discards the notes so far, so that the checks below see new questions only.
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  simulation.runFor(2s);
  // Attic is back after two seconds. Asking for Office's account in the meantime would bother the
  // user for nothing.
  radio.putNetwork(attic);
  EXPECT_THAT(notesAfter(10s), Not(Contains("802.1X")));
  EXPECT_EQ(joinedAfter(0s), "Attic");

  radio.removeNetwork(attic.bssid);
  EXPECT_THAT(notesAfter(10s), Contains("802.1X"));
  EXPECT_EQ(perform(user, &RdWiFiClient::startEAPOL, user.agent->association, ada()), 0);
  // A second access point of Office. Losing the first one moves the daemon there, and since that
  // network is already in use, it asks at once instead of waiting for the old link.
  auto nextRoom = office;
  nextRoom.bssid[2] = 1;
  radio.putNetwork(nextRoom);
  notesAfter(1min);
  radio.removeNetwork(office.bssid);
  EXPECT_THAT(notesAfter(2s), Contains("802.1X")) << "The account may have expired";
}

TEST_F(Radiantd, TriesAnAccountAndAsksForItAtOneAccessPointOfTheNetworkOnly) {
  ASSERT_EQ(join("Attic"), 0);
  auto office = accessPoint("Office", Kind::wpa2Enterprise);
  // `number` refers to the address byte itself, so each pass puts another access point of the same
  // network on the air.
  for (auto& number = office.bssid[2]; number < 3; ++number) radio.putNetwork(office);
  configure({{"Accounts", Array{Dictionary{{"SSID", "Office"}}}}});
  notesAfter(1min);
  radio.removeNetwork(attic.bssid);
  // The agent is asked once for a stored account, not once per access point. Only then does the
  // question to the user follow.
  EXPECT_THAT(notesAfter(3s), Contains("stored 802.1X").Times(1));
  EXPECT_THAT(notesAfter(7s), Contains("802.1X"));
  radio.putNetwork(attic);
  EXPECT_EQ(joinedAfter(200s), "Attic") << "Nobody has answered";
}

// The parameter is the seed, so a failing run can be repeated exactly.
struct RadiantdUnderFaults : Radiantd, testing::WithParamInterface<std::uint64_t> {
  RadiantdUnderFaults() : Radiantd{GetParam()} {}

  static void setFaultRate(std::uint32_t opportunities) {
    using enum EdgeFault;
    for (const auto fault : {fileWriteFails, driverRequestIsRefused, driverRequestIsLate, connectionIsDropped}) {
      EdgeFaults::current().setRate(fault, opportunities);
    }
  }
};

// Plays 100 random steps under faults, then takes the faults away and expects a joined, idle
// daemon. Each association must be answered exactly once, also if it was cancelled, overtaken by
// another or cut off by a new daemon.
TEST_P(RadiantdUnderFaults, AnswersEachAssociationOnceAndComesToRest) {
  const Network networks[] = {attic, accessPoint("Cellar", Kind::open), accessPoint("Office", Kind::wpa2Enterprise)};
  const Authentication authentications[] = {authentication::Personal{},        withPassword(),
                                            withPassword("thirteen lung"),     authentication::System{},
                                            authentication::Enterprise{ada()}, authentication::WPS{}};
  std::vector<Codes> answers;
  AssociationID last{};
  const auto associate = [&] {
    last = user.ask(&RdWiFiClient::associate, requestFor(anyOf(networks).ssid, anyOf(authentications)),
                    answers.emplace_back().handler());
  };
  // `associate` stands here three times, which makes it a quarter of the twelve entries. The
  // cancelled number may belong to an association that has long ended.
  const std::function<void()> steps[] = {
      associate,
      associate,
      associate,
      [&] { user.ask(&RdWiFiClient::cancelAssociation, last); },
      [&] { user.ask(&RdWiFiClient::disassociate); },
      [&] { user.ask(&RdWiFiClient::performAutoJoin, 1); },
      [&] { radio.putNetwork(anyOf(networks)); },
      [&] { radio.removeNetwork(anyOf(networks).bssid); },
      [&] { radio.setPower(randomBelow(4) != 0); },
      [&] { radio.unplug(), radio.plugIn(); },
      [&] { radio.reset(); },
      [&] { startDaemon(); },
  };
  for (const auto& network : networks) radio.putNetwork(network);
  ASSERT_EQ(join("Cellar", {}), 0);
  setFaultRate(60);
  for (int step = 0; step < 100; ++step) {
    anyOf(steps)();
    // Half of the pauses are below 100 ms, so that steps overlap, and half are below three
    // seconds, so that some work can finish.
    simulation.runFor(1ms * randomBelow(randomBelow(2) == 0 ? 100 : 3000));
  }
  setFaultRate(0);

  // The random steps may have removed the networks, turned the radio off or left on purpose. All
  // of this is undone first, since any of it could rightly keep the daemon without a network.
  for (const auto& network : networks) radio.putNetwork(network);
  simulation.runFor(1min);
  radio.setPower(true);
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_NE(joinedAfter(10min), "");
  EXPECT_TRUE(interface().ipv4.hasAddresses && !interface().isAutoJoinBusy);
  EXPECT_EQ(simulation.pendingAlarms(), 0U);
  for (const auto& codes : answers) EXPECT_EQ(codes.all->size(), 1U);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RadiantdUnderFaults, seeds(4));

}  // namespace
}  // namespace standins::radiantd
