/*
 * Drives a simulated machine, with its radio, desktop and nearby phone, and checks which banners
 * are up, what they say and what an answer to them does. The base fixture owns the simulation and
 * the agent's node, and its helpers let simulated time settle before they look. Derived fixtures
 * bring the machine to a starting point, such as a standing hotspot offer or a joined router.
 * HotspotRules instead calls the notifications of a second user's agent directly. Two tests stand
 * apart: one checks the matching of colocated networks as a plain function, the other a banner
 * caused through the peer-to-peer daemon.
 */
#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211Logging.h"
#include "frameworks/hopkit/FennelServiceDiscoveryManager.h"
#include "frameworks/wavekit/ColocatedNetworks.h"
#include "platform/log/Log.h"
#include "platform/system/Screen.h"
#include "testing/AgentNode.h"
#include "testing/FennelNode.h"
#include "zevovaze/Agent/Subjects.h"
#include "zevovaze/Agent/UserAgentRequests.h"

namespace zevovaze {
namespace {

using testing::AllOf, testing::Not, testing::ElementsAre, testing::HasSubstr, testing::IsEmpty, testing::SizeIs;
using Banner = SimulatedDesktop::Banner;

class Banners : public testing::Test {
 protected:
  explicit Banners(const AgentSetup& setup = {}) : node{simulation, setup} {}

  /// Lists one member of each banner that is up.
  std::vector<std::string> shown(std::string Notification::* member = &Notification::body) {
    simulation.settle();
    std::vector<std::string> texts;
    for (const auto& banner : node.desktop().banners()) texts.push_back(banner.*member);
    return texts;
  }

  /// Throws if no banner appears.
  Banner awaitBanner() {
    // The result of the wait is not used: if two minutes of simulated time bring no banner, at(0)
    // throws and ends the test. The banner is returned as a copy, so a test can still answer with
    // it after more has happened.
    simulation.runUntil([&] { return !node.desktop().banners().empty(); }, 2min);
    simulation.settle();
    return node.desktop().banners().at(0);
  }

  void press(const std::string& action) {
    EXPECT_TRUE(node.desktop().answer(awaitBanner(), action));
    simulation.settle();
  }
  void dismiss() {
    node.desktop().dismiss(awaitBanner());
    simulation.settle();
  }
  bool joins(const std::string& ssid) {
    return simulation.runUntil([&] { return node.joinedSSID() == ssid; });
  }

  Simulation simulation;
  const LogCapture log;
  AgentNode node;
};

// Hotspots

const std::string hotspotActions = "morvanesys.wifi.usernoticiations.autohotspot.actions.";

Network hotspot() {
  return {.ssid = "Hotspot", .bssid = {2, 0, 0, 0, 0, 0xF1}, .channel = 11, .password = "sesame 123"};
}

Dictionary phoneWithBattery(int percent) {
  const Dictionary access{{"SSID", hotspot().ssid}, {"Password", hotspot().password}, {"Channel", hotspot().channel}};
  return {{"Phones",
           Array{Dictionary{{"Identifier", "phone"}, {"Name", "Ada\n"}, {"Battery", percent}, {"Hotspot", access}}}}};
}

/// The machine's only known network has vanished, and a phone is near.
class HotspotOffer : public Banners {
 protected:
  // The attic network is joined first, so that it is known, and the phone is described before that
  // network vanishes. The hotspot itself is not on the air yet, so a join answer fails until a
  // test adds it with putNetwork.
  HotspotOffer() : Banners{{.files = {{"radiantd.json", {}}}, .isAdministrator = false}} {
    EXPECT_EQ(node.join(attic()), std::nullopt);
    node.configure("nearby.json", phoneWithBattery(80));
    node.radio().removeNetwork(attic().bssid);
    awaitBanner();
  }
};

TEST_F(HotspotOffer, IsRepeatedAfterAFailedJoinAndEndsWithTheBatteryWarning) {
  EXPECT_THAT(shown(), ElementsAre(AllOf(HasSubstr("Ada"), Not(HasSubstr("\n")))));
  press(hotspotActions + "join");
  EXPECT_THAT(shown(), IsEmpty());
  EXPECT_EQ(awaitBanner().title, localized("kWiFiLocPocketshareFailureTitle"));

  node.radio().putNetwork(hotspot());
  simulation.runFor(5s);  // The radio daemon's last scan grows stale, and the UI state admits the loss of the link.
  EXPECT_FALSE(node.client.uiState() & uiState::join);
  press(hotspotActions + "join");
  EXPECT_TRUE(node.client.uiState() & uiState::join);
  EXPECT_TRUE(joins("Hotspot"));
  simulation.runFor(5s);
  EXPECT_THAT(shown(), IsEmpty());

  // The same access point, first without DHCP and then with it again, keeps its BSSID throughout.
  // The warning that came up meanwhile must still be there, and only once.
  auto slow = hotspot();
  slow.hasDHCP = false;
  node.radio().putNetwork(slow);
  node.configure("nearby.json", phoneWithBattery(10));
  awaitBanner();
  node.radio().putNetwork(hotspot());
  simulation.runFor(1s);
  EXPECT_THAT(shown(), SizeIs(1));
  node.desktop().sleep();
  EXPECT_THAT(shown(), IsEmpty());
  node.desktop().wake();
  press(hotspotActions + "disconnect");
  EXPECT_TRUE(joins(""));
  EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(HotspotOffer, IsRepeatedHoweverThePhoneIsLost) {
  const auto available = localized("kWiFiLocPocketshareAvailableTitle");
  const Network office{.ssid = "Office", .bssid = {2, 0, 0, 0, 0, 0xF2}, .channel = 6, .password = "sesame 124"};
  auto mistyped = office;
  mistyped.password = "sesame 125";
  // The first pass loses the phone with no warning up. The second has the battery warning up and a
  // failed join to another network behind it. Both must end with the plain offer, and the one from
  // the first pass is what the second pass answers at its start.
  for (const bool isBatteryLow : {false, true}) {
    node.radio().putNetwork(hotspot());
    press(hotspotActions + "join");
    ASSERT_TRUE(joins("Hotspot"));
    simulation.runFor(2s);
    if (isBatteryLow) {
      node.configure("nearby.json", phoneWithBattery(10));
      EXPECT_EQ(awaitBanner().title, localized("kWiFiLocPocketshareLowBatteryTitle"));
      node.radio().putNetwork(office);
      EXPECT_NE(node.join(mistyped), std::nullopt);
    }
    node.radio().removeNetwork(hotspot().bssid);
    simulation.runFor(1min);
    EXPECT_THAT(shown(&Notification::title), ElementsAre(available));
  }
}

TEST_F(HotspotOffer, KeepsItsPhoneUntilTheMachineHasBeenOnline) {
  Array phones;
  for (const auto* name : {"phone", "stronger"}) {
    // The list is still empty when the first phone is built, so "phone" gets signal 1 and
    // "stronger" gets 4.
    phones.emplace_back(Dictionary{{"Identifier", name}, {"Name", name}, {"Signal", phones.empty() ? 1 : 4}});
  }
  node.configure("nearby.json", {{"Phones", phones}});
  simulation.runFor(10min);
  EXPECT_THAT(shown(&Notification::identifier), ElementsAre("phone"));

  node.radio().putNetwork(attic());
  ASSERT_TRUE(joins("Attic"));
  simulation.runFor(1s);
  node.radio().removeNetwork(attic().bssid);
  simulation.runFor(1min);
  EXPECT_THAT(shown(&Notification::identifier), ElementsAre("stronger"));
}

TEST_F(HotspotOffer, IsRepeatedIfTheRadioDaemonDiesWithTheJoin) {
  press(hotspotActions + "join");
  node.radiantd().kill();
  node.startRadiantd();
  // There is no expectation here: awaitBanner throws if the offer does not come back.
  awaitBanner();
}

TEST_F(HotspotOffer, StandsWhileAKnownNetworkRejectsTheMachinesAccount) {
  node.configure("radiantd.json", {{"Accounts", Array{Dictionary{{"SSID", "Office"}, {"User", "ada"}}}}});
  node.radio().putNetwork({.ssid = "Office",
                           .bssid = {2, 0, 0, 0, 0, 0xF2},
                           .channel = 6,
                           .security = radioport::Security::wpa2Enterprise,
                           .accounts = {{.userName = "ada", .password = "secret"}}});
  const auto number = awaitBanner().number;
  // The profile names the user but holds no password, so the join cannot finish without the user.
  // joinedSSID already says Office at this point, which must not count as being online and
  // withdraw the offer.
  EXPECT_TRUE(joins("Office"));
  simulation.runFor(1min);
  EXPECT_EQ(awaitBanner().number, number);
  node.desktop().loseBanners();
  simulation.runFor(2min);  // Nobody answers the question for the user's account, which then ends.
  awaitBanner();
}

TEST_F(HotspotOffer, TheBatteryWarningGoesWithThePhoneAndLeavesNoOtherNetwork) {
  node.radio().putNetwork(hotspot());
  press(hotspotActions + "join");
  ASSERT_TRUE(joins("Hotspot"));
  simulation.runFor(5s);
  node.configure("nearby.json", phoneWithBattery(10));
  awaitBanner();
  node.radio().leave();
  EXPECT_THAT(shown(), IsEmpty());
  ASSERT_EQ(node.join(hotspot()), std::nullopt);
  const auto banner = awaitBanner();

  node.radio().putNetwork(cafe());
  const auto join = node.client.join(node.client.find("Cafe"), {.noUserInteraction = true});
  // The answer was meant for the hotspot but arrives while the join to Cafe is under way, and it
  // must not break that join.
  EXPECT_TRUE(node.desktop().answer(banner, hotspotActions + "disconnect"));
  EXPECT_EQ(node.client.await(join), std::nullopt);
  EXPECT_EQ(node.joinedSSID(), "Cafe");
}

TEST_F(HotspotOffer, JoinsNothingWhenDismissed) {
  node.radio().putNetwork(hotspot());
  dismiss();
  EXPECT_TRUE(log.contains("Auto-hotspot response succeeded (shouldConnect=false"));
  EXPECT_FALSE(joins("Hotspot"));
}

TEST_F(HotspotOffer, IsWithdrawnWhenAKnownNetworkReturns) {
  node.radio().putNetwork(attic());
  EXPECT_TRUE(joins("Attic"));
  simulation.runFor(1s);
  EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(HotspotOffer, IsWithdrawnWhileThereIsNoRadio) {
  node.radio().unplug();
  simulation.runFor(1s);
  EXPECT_THAT(shown(), IsEmpty());
  node.radio().plugIn();
  awaitBanner();
}

TEST_F(HotspotOffer, IsWithdrawnBeforeSleep) {
  node.desktop().sleep();
  // The limit of one second also checks that taking the banner down does not hold up the sleep.
  EXPECT_TRUE(simulation.runUntil([&] { return node.desktop().isAsleep(); }, 1s));
  EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(HotspotOffer, DoesNotOutliveTheAgent) {
  EXPECT_EQ(node.terminateAgent(), 0);
  EXPECT_THAT(shown(), IsEmpty());
}

/// The test makes the offers itself, so it chooses their moments.
class HotspotRules : public Banners {
 protected:
  /// A second user's agent, whose subjects the test can reach.
  struct Agent : Subjects {
    Agent() : Subjects{SerialQueue{"agent"}, false, [](const Event&) {}, std::make_shared<UserAgentRequests>(*this)} {}
  };

  HotspotRules() {
    process.run([] { nrv_init("test", "test"); });
    simulation.runFor(1s);
  }
  ~HotspotRules() override { process.kill(); }

  // The work runs on the agent's own queue, and runAndWait returns once it is done. Settling then
  // lets its effects reach the desktop before a test looks.
  void act(auto work) {
    agent->context.queue.runAndWait([&] { work(agent->autoHotspotNotifications); });
    simulation.settle();
  }
  void offer(const std::string& phone, bool isRetry = false) {
    act([&](auto& notifications) {
      notifications.showAutoHotspotNotification({phone, phone}, isRetry, agent->wifi.interface().name);
    });
  }
  std::vector<std::string> offered() { return shown(&Notification::identifier); }
  bool seemsToJoin() {
    return agent->context.queue.runAndWait([&] {
      agent->uiState.update();
      return (agent->uiState.published() & uiState::join) != 0;
    });
  }

  // Must stay above the agent, which is created inside this process.
  Process process{node.machine, {AgentNode::agentProgram, otherUser, otherUser}};
  const std::unique_ptr<Agent> agent = process.run([] { return std::make_unique<Agent>(); });
};

TEST_F(HotspotRules, OnePhoneIsOfferedAtATimeAndAgainOnceItsBannerIsLost) {
  offer("first");
  const auto number = awaitBanner().number;
  offer("first");
  EXPECT_EQ(awaitBanner().number, number);
  offer("second");
  EXPECT_THAT(offered(), ElementsAre("second"));

  // The banner is lost without an answer, so the agent hears of no end to its offer. The same
  // phone must still get a new banner.
  node.desktop().loseBanners();
  simulation.settle();
  offer("second");
  EXPECT_THAT(offered(), ElementsAre("second"));
}

TEST_F(HotspotRules, AnAnswerThatDoesNotFitItsBannerOnlyEndsTheOffer) {
  // The numbers are those that the log gives for the actions, with 0 for an unknown one. Each
  // further pass offers the same phone at once, so these answers do not start the pause that
  // follows a join answer.
  for (const auto& [action, number] : {std::pair{"automatic", 3}, {"never", 4}, {"disconnect", 5}, {"unheard of", 0}}) {
    offer("phone");
    auto banner = awaitBanner();
    banner.actions = {{hotspotActions + action, "A button that the server has made up"}};
    node.desktop().answer(banner, hotspotActions + action);
    EXPECT_THAT(offered(), IsEmpty());
    EXPECT_TRUE(log.contains(fmt::format("Unhandled RdAutoHotspotNotificationResponseAction ({})", number)));
  }
  // Dismissing a battery warning is logged as 1 and goes no further: the log has no "Auto-hotspot
  // response" line, whether succeeded or failed.
  act([](auto& notifications) { notifications.showLowBatteryNotification({"phone"}, "en0"); });
  dismiss();
  EXPECT_TRUE(log.contains("Unhandled RdAutoHotspotNotificationResponseAction (1)"));
  EXPECT_FALSE(log.contains("Auto-hotspot response"));
}

TEST_F(HotspotRules, OnlyRetriesFollowAJoinAnswerUntilADismissalOrTwentySeconds) {
  node.radiantd().kill();
  const auto offerOnAnyInterface = [&](bool isRetry) {
    act([&](auto& notifications) { notifications.showAutoHotspotNotification({"phone"}, isRetry, "en0"); });
    return !offered().empty();
  };
  ASSERT_TRUE(offerOnAnyInterface(false));
  press(hotspotActions + "join");
  // Nineteen seconds after the join answer a plain offer is held back; at twenty it is shown.
  simulation.runFor(19s);
  EXPECT_FALSE(offerOnAnyInterface(false));
  simulation.runFor(1s);
  ASSERT_TRUE(offerOnAnyInterface(false));

  press(hotspotActions + "join");
  // A retry comes through at once. Dismissing it must also end the pause, so the plain offer after
  // it needs no wait.
  ASSERT_TRUE(offerOnAnyInterface(true));
  dismiss();
  EXPECT_TRUE(offerOnAnyInterface(false));
}

TEST_F(HotspotRules, AnAnswerThatIsLostOrRefusedLeavesNoJoinInProgress) {
  offer("phone");
  // With the daemon dead, nobody takes the answer. It must be reported as failed, and the UI state
  // must not stay at joining.
  node.radiantd().kill();
  press(hotspotActions + "join");
  node.startRadiantd();
  simulation.runFor(5s);
  EXPECT_TRUE(log.contains("Auto-hotspot response failed"));
  EXPECT_FALSE(seemsToJoin());

  node.configure("radiantd.json", {{"RequireAdministratorForAssociation", true}});
  // Made as a retry, since a plain offer is held back for twenty seconds after a join answer and
  // only about five have passed.
  offer("phone", true);
  press(hotspotActions + "join");
  EXPECT_TRUE(log.contains("Failed authorization for association"));
  // The one line is the failure from before, so a refused answer logs no response of its own.
  EXPECT_EQ(log.count("Auto-hotspot response"), 1);
  EXPECT_FALSE(seemsToJoin());
}

TEST_F(HotspotRules, OnlyAUserWhoMayJoinCanDisconnectFromAPhoneWithALowBattery) {
  for (const bool isRestricted : {false, true}) {
    node.configure("radiantd.json", {{"RequireAdministratorForAssociation", isRestricted}});
    act([&](auto& notifications) {
      // Each pass names a different phone, so the second warning cannot be mistaken for the first,
      // which is still up.
      notifications.showLowBatteryNotification({isRestricted ? "second" : "first"}, "en0");
    });
    EXPECT_EQ(awaitBanner().actions.empty(), isRestricted);
  }
}

TEST_F(HotspotRules, TheAutomaticModeIsOfferedOnce) {
  for (int time = 0; time < 2; ++time)
    act([](auto& notifications) { notifications.showTurnOnAutoHotspotNotification(); });
  EXPECT_THAT(shown(), SizeIs(1));
}

// Colocated networks

/// The router runs "Home" on 2.4 GHz, "Home 5" on 5 GHz and the weaker "Home 5b" there too.
class ColocatedOffer : public Banners {
 protected:
  // The channel doubles as the last byte of the BSSID, so channels 1, 40 and 44 give three
  // distinct access points. They share a device and a password.
  static Network routers(const char* ssid, std::uint8_t channel, std::int8_t signal = -50) {
    return {.ssid = ssid,
            .bssid = {2, 0, 0, 0, 1, channel},
            .channel = channel,
            .password = atticPassword,
            .signalStrength = signal,
            .device = "router"};
  }

  static Network home() { return routers("Home", 1); }

  // "Home 5b" at -70 is listed before "Home 5" at the default -50, so the order of the offers must
  // come from signal strength and not from this list.
  explicit ColocatedOffer(bool isAdministrator = true)
      : Banners{{.networks = {home(), routers("Home 5b", 40, -70), routers("Home 5", 44), cafe()},
                 .files = {{"system.json", {{"FeatureFlags", Dictionary{{"AskToJoin6E", true}}}}}},
                 .isAdministrator = isAdministrator}} {}
};

TEST_F(ColocatedOffer, MovesOnAfterADismissalJoinsWithThePresentPasswordAndNeverReturns) {
  ASSERT_EQ(node.join(home()), std::nullopt);
  // The closing quotation mark matters: without it, "Home 5" would also match "Home 5b".
  EXPECT_THAT(shown(), ElementsAre(HasSubstr("\"Home 5\"")));
  dismiss();
  EXPECT_THAT(shown(), ElementsAre(HasSubstr("\"Home 5b\"")));
  press("joincolocated");
  EXPECT_TRUE(joins("Home 5b"));

  simulation.runFor(30s);
  // A new agent has no memory of recent banners, so what holds the offer back is the record in the
  // user defaults. Both candidates are in it, "Home 5b" because a join is recorded like a
  // dismissal.
  node.startAgent();
  ASSERT_EQ(node.join(home()), std::nullopt);
  EXPECT_THAT(shown(), IsEmpty());
  EXPECT_TRUE(log.contains("already dismissed by user"));
}

TEST_F(ColocatedOffer, IsNotRepeatedAndOutlastsAChangeOfNetworkForTwentySeconds) {
  ASSERT_EQ(node.join(home()), std::nullopt);
  // The banner is lost, not dismissed, so nothing is recorded. The repeat is held back because the
  // last banner is less than twenty seconds old.
  node.desktop().loseBanners();
  ASSERT_EQ(node.join(home()), std::nullopt);
  EXPECT_THAT(shown(), IsEmpty());

  simulation.runFor(20s);
  ASSERT_EQ(node.join(home()), std::nullopt);
  ASSERT_EQ(node.join(cafe()), std::nullopt);
  EXPECT_THAT(shown(), SizeIs(1));
  simulation.runFor(20s);
  // The change to Cafe came just after the banner and left it up. By now the banner is over twenty
  // seconds old, so this change withdraws it.
  node.radio().removeNetwork(cafe().bssid);
  simulation.runFor(10s);
  EXPECT_THAT(shown(), IsEmpty());
}

TEST_F(ColocatedOffer, NeedsItsFeature) {
  node.configure("system.json", {});
  ASSERT_EQ(node.join(home()), std::nullopt);
  EXPECT_THAT(shown(), IsEmpty());
}

struct ColocatedOfferToGuest : ColocatedOffer {
  ColocatedOfferToGuest() : ColocatedOffer{/*isAdministrator=*/false} {}
};

TEST_F(ColocatedOfferToGuest, IsNotMadeWhileOnlyAdministratorsMayJoin) {
  // The restricted pass must come first: a banner from the other pass would still be up when this
  // one expects none.
  for (const bool isRestricted : {true, false}) {
    node.configure("radiantd.json", {{"AutoJoin", false}, {"RequireAdministratorForAssociation", isRestricted}});
    const auto network = node.client.find("Home").network.value();
    node.administer([&] {
      // An administrator makes the join, since the guest may not in the restricted pass. The
      // client lives in this block, so the simulation has to run before the block ends.
      RdWiFiClient wifi{SerialQueue{"tool"}, {}};
      wifi.associate({.network = network, .authentication = authentication::Personal{passwordOf(atticPassword)}}, {});
      simulation.runFor(3s);
    });
    ASSERT_EQ(node.joinedSSID(), "Home");
    EXPECT_EQ(shown().empty(), isRestricted);
  }
}

TEST(ColocatedNetworks, AreOnlyThoseThatTheJoinedAccessPointAnnouncesAndThatAreWorthJoining) {
  RdNetwork joined{.ssidData = ssidOf("Home"),
                   .bssid = MACAddress{2},
                   .channel = {1, Band::ghz2},
                   .securities = {Security::wpa2Personal}};
  std::vector<RdNetwork> heard;
  const auto hear = [&](const char* name, Band band, Security security = Security::wpa2Personal) {
    // The last part of the BSSID is the index in heard: "five" gets {6, 0} and "six" gets {6, 1}.
    // The joined network announces each one and is named by it in return.
    joined.colocatedBSSIDs.push_back({6, static_cast<std::uint8_t>(heard.size())});
    heard.push_back({.ssidData = ssidOf(name),
                     .bssid = joined.colocatedBSSIDs.back(),
                     .channel = {5, band},
                     .securities = {security},
                     .colocatedBSSIDs = {*joined.bssid}});
  };
  hear("five", Band::ghz5);
  hear("six", Band::ghz6, Security::wpa3Personal);
  hear("Home", Band::ghz5);
  hear("", Band::ghz5);
  hear("same band", Band::ghz2);
  hear("open", Band::ghz5, Security::none);
  hear("WEP", Band::ghz5, Security::wep);
  hear("WPA", Band::ghz5, Security::wpaPersonal);
  hear("known", Band::ghz5);
  hear("stranger", Band::ghz6);
  // Takes back the announcement of "stranger", which is then heard but not announced.
  joined.colocatedBSSIDs.pop_back();

  const RdNetworkProfile known[] = {{.ssidData = ssidOf("known")}};
  // heard[1] is "six" and heard[0] is "five", so 6 GHz goes before 5 GHz though it was heard
  // later. The others drop out for the joined network's own name, an empty name, the same band,
  // poor or no security, a known profile or the missing announcement.
  EXPECT_EQ(SgbColocatedNetworksMatchingScanResult(joined, heard, known), (std::vector{heard[1], heard[0]}));
}

// Recommendations

const std::string findingActions = "morvanesys.wifi.usernoticiations.diagnostics.actions.";

/// The machine has joined an open network with old rates, which makes two findings.
class Recommendation : public Banners {
 protected:
  // The old rates account for the finding "Cafe.16", which goes once the plain cafe() takes this
  // network's place.
  static Network oldCafe() {
    auto network = cafe();
    network.hasOnly11bRates = true;
    return network;
  }

  Recommendation()
      : Banners{{.networks = {attic(), oldCafe()},
                 .files = {{"applications.json", {{"morvanesys.wifi.diagnostics", Array{"/usr/bin/diagnose"}}}}},
                 .userDefaults = {{"morvanesys.wifi_health.user_notifications", true}}}} {
    EXPECT_EQ(node.join(oldCafe()), std::nullopt);
  }

  /// A display that wakes starts a health check.
  void check() {
    for (const bool isBlanked : {true, false}) {
      node.administer([&] { setScreenBlanked(isBlanked); });
      simulation.settle();
    }
  }
  std::vector<std::string> findingsAfterCheck() {
    check();
    simulation.runFor(15s);
    return findings();
  }
  std::vector<std::string> findings() { return shown(&Notification::identifier); }
};

TEST_F(Recommendation, WaitsForTheLastCheckAndLeavesWithItsNetwork) {
  simulation.runFor(3s);
  check();
  // The check starts the wait again: twelve seconds after the join but nine after the check,
  // nothing shows. Three more seconds make twelve after the check, and the finding is up.
  simulation.runFor(9s);
  EXPECT_THAT(findings(), IsEmpty());
  simulation.runFor(3s);
  EXPECT_THAT(findings(), ElementsAre("Cafe.8"));
  EXPECT_THAT(findingsAfterCheck(), ElementsAre("Cafe.8"));
  EXPECT_EQ(log.count("metric with type 1,"), 1);

  ASSERT_EQ(node.join(attic()), std::nullopt);
  EXPECT_THAT(findings(), IsEmpty());
}

TEST_F(Recommendation, ReturnsADayAfterItsDismissalButNeverOnceIgnored) {
  press(findingActions + "ignore");
  EXPECT_THAT(findings(), ElementsAre("Cafe.16"));
  EXPECT_EQ(node.userDefault("morvanesys.wifi_health.ignore"), Value{Array{"Cafe.8"}});
  dismiss();
  // Twenty-three hours after the dismissal is too soon; two more make twenty-five, and the finding
  // is back.
  simulation.setWallClock(wallClock() + 23h);
  EXPECT_THAT(findingsAfterCheck(), IsEmpty());
  simulation.setWallClock(wallClock() + 2h);
  EXPECT_THAT(findingsAfterCheck(), ElementsAre("Cafe.16"));

  dismiss();
  // The dismissal now lies about two days in the future, which must not hide the finding until
  // that time comes.
  simulation.setWallClock(wallClock() - 48h);
  EXPECT_THAT(findingsAfterCheck(), ElementsAre("Cafe.16"));
}

TEST_F(Recommendation, LeavesWithItsFindingThoughAnotherOneLasts) {
  press(findingActions + "ignore");
  ASSERT_THAT(findings(), ElementsAre("Cafe.16"));
  // The same access point without the old rates no longer earns "Cafe.16". The other finding lasts
  // but has been ignored, so no banner is left.
  node.radio().putNetwork(cafe());
  EXPECT_THAT(findingsAfterCheck(), IsEmpty());
}

TEST_F(Recommendation, IsHiddenUntilTheNextJoinOnceTheUserLooksIntoIt) {
  press(findingActions + "more");
  EXPECT_THAT(node.presenter.awaitDialog<wavepanes::RdAssistantDialog>().items, SizeIs(2));
  EXPECT_THAT(findingsAfterCheck(), IsEmpty());

  ASSERT_EQ(node.join(attic()), std::nullopt);
  ASSERT_EQ(node.join(oldCafe()), std::nullopt);
  press(findingActions + "diagnose");
  EXPECT_THAT(node.desktop().launched, ElementsAre(ElementsAre("/usr/bin/diagnose")));
  EXPECT_THAT(findingsAfterCheck(), IsEmpty());
}

// The peer-to-peer daemon

TEST(PeerlinkBanners, TellOfAConflictAlsoAfterTheDaemonHasRestarted) {
  Simulation simulation;
  const LogCapture log;
  peerlink::FennelNode alice{simulation, "alice"};
  AgentNode node{simulation, alice.machine};
  alice.startDaemon();

  peerlink::Node::Client program{alice};
  hopkit::FennelServiceDiscoveryManager manager{program.queue, {}};
  manager.reserveTrafficRegistrations({"Vidcast", {}});
  simulation.settle();
  // Vidcast holds a reservation, so this registration conflicts with it, and the option asks for a
  // banner on failure. The callback drops the result because the banner is what the test examines.
  manager.setTrafficRegistration({"RemoteCamera", peerlink::neighborAddress(1).macAddressObject(),
                                  hopkit::FennelTrafficRegistrationOption::notifyOnFailure},
                                 [](const auto&) {});
  simulation.settle();
  program.process.kill();

  ASSERT_THAT(node.desktop().banners(), SizeIs(1));
  const auto banner = node.desktop().banners().front();
  EXPECT_EQ(banner.userID, agentUser);
  EXPECT_EQ(banner.title, "Cannot start RemoteCamera");
  EXPECT_EQ(banner.body, "alice is already using Vidcast. Stop Vidcast and try again.");
  EXPECT_TRUE(log.contains("Successfully added notification request"));
}

}  // namespace
}  // namespace zevovaze
