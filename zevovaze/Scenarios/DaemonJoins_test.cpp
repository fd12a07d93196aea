#include "testing/JoinScenario.h"
#include "testing/ScriptedDaemon.h"

namespace zevovaze {
namespace {

using wavepanes::RdJoinDialog, wavepanes::RdManualJoinDialog;

/// The radio daemon joins by itself, and turns to the agent for what only the user has.
class DaemonJoins : public testing::Test, protected JoinScenario {
 protected:
  explicit DaemonJoins(const AgentSetup& setup = {}) : JoinScenario{1, setup} {}

  void startAutoJoin(Dictionary settings = {}) {
    node.configure("radiantd.json", settings);
    withDaemon([](RdWiFiClient& wifi) { wifi.performAutoJoin(0); });
  }
  bool comesOnto(std::string_view ssid) {
    return simulation.runUntil([&] { return interface().ipv4.hasAddresses && interface().network->ssid() == ssid; });
  }
  void know(std::string_view ssid) { remember({.ssidData = ssidOf(ssid), .security = Security::wpa2Personal}); }

  wavepanes::ScriptedPresenter& presenter = node.presenter;
};

TEST_F(DaemonJoins, AKnownNetworkWithoutAPasswordIsJoinedThroughTheDialog) {
  know("Attic");
  startAutoJoin();
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
  presenter.perform(accept(typed(atticPassword)));
  EXPECT_TRUE(comesOnto("Attic"));
}

TEST_F(DaemonJoins, TheDaemonsQuestionWaitsUntilTheUserIsDoneWithAnotherJoin) {
  put({.ssid = "Den", .password = "password"});
  node.client.join(rowOf(attic()));
  presenter.awaitDialog<RdJoinDialog>();
  know("Den");
  startAutoJoin();
  simulation.runFor(10min);
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
  presenter.perform({});
  simulation.runFor(10s);
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Den");
}

TEST_F(DaemonJoins, TheUserHasTimeToReadWhyTheirOwnJoinHasFailed) {
  const auto full = put({.ssid = "Full", .password = "password", .deniesAssociation = true});
  know("Attic");
  startAutoJoin();
  node.client.join(rowOf(full), {.credentials = typed("password")});
  presenter.awaitDialog<wavepanes::RdErrorDialog>();
  simulation.runFor(4s);
  EXPECT_TRUE(presenter.displayed<wavepanes::RdErrorDialog>());
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
}

TEST_F(DaemonJoins, TheUserHasTimeToReadWhyAJoinHasFailedThatTheDaemonHasAskedFor) {
  const auto full = put({.ssid = "Full", .password = "password", .deniesAssociation = true});
  know("Full");
  startAutoJoin();
  for (int round = 0; round < 10; ++round) {
    ASSERT_TRUE(simulation.runUntil([&] { return presenter.displayed<RdJoinDialog>() != nullptr; }, 10min));
    simulation.runFor(10s * round);
    presenter.perform(accept(typed("password")));
    presenter.awaitDialog<wavepanes::RdErrorDialog>();
    simulation.runFor(4s);
    EXPECT_TRUE(presenter.displayed<wavepanes::RdErrorDialog>());
  }
}

TEST_F(DaemonJoins, APresenterThatComesLateShowsWhatNobodyCouldBeAsked) {
  presenter.disconnect();
  know("Attic");
  startAutoJoin();
  simulation.runFor(1h);
  EXPECT_EQ(log.count("Join of 'Attic' ended"), 1);
  presenter.connect();
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
}

TEST_F(DaemonJoins, APresenterTakesOverTheQuestionOfOneThatGoes) {
  know("Attic");
  startAutoJoin();
  presenter.awaitDialog<RdJoinDialog>();
  wavepanes::ScriptedPresenter next{simulation, node.machine, agentUser};
  presenter.disconnect();
  EXPECT_EQ(next.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
}

TEST_F(DaemonJoins, AQuestionThatTheUserHasNotAnsweredIsAskedAgain) {
  const auto den = put({.ssid = "Den", .password = "password"});
  know("Attic");
  startAutoJoin();
  const std::pair<std::function<void()>, std::function<void()>> interruptions[] = {
      {[&] { node.desktop().sleep(); }, [&] { node.desktop().wake(); }},
      {[&] { node.radio().setPower(false); }, [&] { node.radio().setPower(true); }},
      {[&] { node.client.join(rowOf(den)); }, [&] { presenter.perform({}); }},
      {[&] {
         presenter.perform(accept(typed(atticPassword)));
         simulation.runUntil([&] { return isDaemonAssociating; });
         withDaemon([&](RdWiFiClient& wifi) { wifi.associate({.network = {.ssidData = ssidOf("Nowhere")}}, {}); });
       },
       [] {}},
      {[&] { node.startRadiantd(); }, [] {}},
  };
  for (const auto& [begin, end] : interruptions) {
    EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
    begin();
    simulation.runFor(1s);
    end();
  }
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
  presenter.perform({});
  simulation.runFor(1min);
  EXPECT_FALSE(presenter.displayed<RdJoinDialog>());
}

TEST_F(DaemonJoins, AQuestionGoesOnceTheMachineIsOnThatNetworkByItself) {
  startAutoJoin();
  ASSERT_EQ(node.client.await(node.client.join(rowOf(attic()), {.credentials = typed(atticPassword)})), std::nullopt);
  auto repeater = attic();
  repeater.bssid[5] ^= 1;
  repeater.password = "former password";
  node.radio().putNetwork(repeater);
  node.radio().removeNetwork(attic().bssid);
  presenter.awaitDialog<RdJoinDialog>();
  node.radio().putNetwork(attic());
  EXPECT_TRUE(comesOnto("Attic"));
  simulation.runFor(1s);
  EXPECT_FALSE(presenter.dialog);
}

/// The daemon has asked the other user for the password of "Attic".
struct QuestionForAnotherUser : DaemonJoins {
  QuestionForAnotherUser() {
    know("Attic");
    node.startAgent(otherUser);
    otherPresenter.connect();
    startAutoJoin();
    otherPresenter.awaitDialog<RdJoinDialog>();
  }
  wavepanes::ScriptedPresenter otherPresenter{simulation, node.machine, otherUser};
};

TEST_F(QuestionForAnotherUser, GoesOnceThisOneHasAnsweredIt) {
  node.desktop().activeUser = agentUser;
  presenter.awaitDialog<RdJoinDialog>();
  presenter.perform(accept(typed(atticPassword)));
  EXPECT_TRUE(comesOnto("Attic"));
  simulation.runFor(1s);
  EXPECT_FALSE(otherPresenter.dialog);
}

TEST_F(QuestionForAnotherUser, ComesToThisOneWhenTheyLogOutWithoutAnAnswer) {
  node.agent(otherUser).kill();
  EXPECT_EQ(presenter.awaitDialog<RdJoinDialog>().scanResult.displayName, "Attic");
}

TEST_F(DaemonJoins, ANamesakeReplacesNoPasswordThroughItsWPSButton) {
  know("Attic");
  storeUserPassword("Attic", atticPassword);
  auto namesake = attic();
  namesake.password = "another password";
  namesake.wps = standins::radio::WPSMode::pushButton;
  node.radio().putNetwork(namesake);
  startAutoJoin();
  simulation.runFor(10s);
  EXPECT_EQ(node.joinedSSID(), "");
  EXPECT_TRUE(presenter.dialog);
  EXPECT_EQ(node.asUser([] { return wifiCredstore::findPassword(ssidOf("Attic")).secret; }), passwordOf(atticPassword));
}

TEST_F(DaemonJoins, TheListIsOfferedWhenNoKnownNetworkIsInRangeAndGoesWhenOneIsJoined) {
  know("Elsewhere");
  startAutoJoin();
  EXPECT_TRUE(presenter.awaitDialog<RdManualJoinDialog>().isAutoJoinPrompt);
  EXPECT_EQ(node.join(cafe()), std::nullopt);
  EXPECT_FALSE(presenter.dialog);
}

TEST_F(DaemonJoins, AJoinFromTheOfferedListIsCancelledLikeAnyOther) {
  know("Elsewhere");
  const auto slow = put({.ssid = "Slow", .associationTime = 3s});
  startAutoJoin();
  presenter.awaitDialog<RdManualJoinDialog>();
  presenter.perform({.kind = Action::Kind::select, .scanResult = rowOf(slow)});
  ASSERT_TRUE(simulation.runUntil([&] { return isDaemonAssociating; }));
  EXPECT_TRUE(node.client.uiState() & uiState::join);
  node.client.ask<&UIProxyRequests::displayWiFiRecommendationUI>();
  simulation.runFor(10s);
  EXPECT_EQ(node.joinedSSID(), "");
}

TEST_F(DaemonJoins, ClosingTheOfferedListLeavesTheJoinOfAnotherProgramAlone) {
  know("Elsewhere");
  const auto slow = put({.ssid = "Slow", .associationTime = 3s});
  startAutoJoin();
  presenter.awaitDialog<RdManualJoinDialog>();
  const auto join = node.client.join(rowOf(slow));
  ASSERT_TRUE(simulation.runUntil([&] { return isDaemonAssociating; }));
  presenter.perform({});
  EXPECT_EQ(node.client.await(join), std::nullopt);
}

TEST_F(DaemonJoins, AJoinThatComesToNothingDropsTheLinkOnlyOnceItAssociatesAndThenLetsTheMachineBack) {
  startAutoJoin();
  const auto router = put({.ssid = "Router", .password = "password", .wps = standins::radio::WPSMode::pin});
  const std::pair<const char*, std::function<void()>> attempts[] = {
      {"Cafe",
       [&] {
         node.client.join(rowOf(attic()));
         presenter.awaitDialog<RdJoinDialog>();
         node.client.join(rowOf(router));
         presenter.awaitDialog<wavepanes::RdWPSDialog>();
         presenter.perform({});
       }},
      {"",
       [&] {
         node.client.join(rowOf(attic()), {.credentials = typed("a wrong password")});
         presenter.awaitDialog<RdJoinDialog>();
         presenter.perform({});
       }},
      {"Router",
       [&] {
         node.client.join(rowOf(router));
         presenter.awaitDialog<wavepanes::RdWPSDialog>();
         simulation.runFor(3s);
         presenter.perform({});
       }},
      {"Router",
       [&] {
         node.client.join(rowOf(router), {.isDelegated = true});
         simulation.runUntil([&] { return !node.client.wpsPins.empty(); });
         simulation.runFor(3s);
         node.client.send<&UIProxyRequests::userDidDismissJoinUI>(node.client.uuid);
       }},
  };
  for (const auto& [joinedMeanwhile, attempt] : attempts) {
    ASSERT_EQ(node.join(cafe()), std::nullopt);
    attempt();
    EXPECT_EQ(node.joinedSSID(), joinedMeanwhile);
    simulation.runFor(3s);
    EXPECT_EQ(node.joinedSSID(), "Cafe");
  }
}

struct ScriptedDaemonJoins : testing::Test {
  Simulation simulation;
  AgentNode node{simulation};
  ScriptedDaemon daemon{simulation, node};
  wavepanes::ScriptedPresenter& presenter = node.presenter;
};

TEST_F(ScriptedDaemonJoins, APendingJoinKeepsTheDaemonsNoticesAndItsJoinAway) {
  const auto join = node.client.join(std::nullopt);
  presenter.awaitDialog<RdManualJoinDialog>();
  daemon.agent->call<&UserAgent::showAvailableWiFiNetworks>();
  daemon.agent->call<&UserAgent::showMICError>(ssidOf("Attic"));
  simulation.settle();

  const RdNetwork open{.ssidData = ssidOf("Cafe"), .securities = {Security::none}};
  EXPECT_EQ(codeOf(daemon.ask<&UserAgent::joinWiFiNetworkWithUserAgent>(open, 0.0)), errors::busy);
  EXPECT_EQ(presenter.shown.size(), 1U);
  EXPECT_FALSE(join->has_value());
}

TEST_F(ScriptedDaemonJoins, AFaultyRequestForUserMode8021XIsRefusedWithoutAQuestion) {
  const auto start = [&](UserMode8021XRequest request) {
    return codeOf(daemon.ask<&UserAgent::startUserMode8021XWithSSID>(AssociationID{}, std::move(request)));
  };
  EXPECT_EQ(start({}), -3900);
  EXPECT_EQ(start({.interfaceName = "en7"}), -3900);
  EXPECT_EQ(start({.interfaceName = "en0", .credentials = {.identity = Password{}}}), -3900);
  EXPECT_EQ(start({.interfaceName = "en0", .ssid = ssidOf("Campus"), .disableUserInteraction = true}), -25300);
  EXPECT_EQ(codeOf(daemon.ask<&UserAgent::startUserMode8021XWithProfile>(AssociationID{}, ssidOf("<plist"),
                                                                         std::string{"en0"})),
            -3900);
}

struct UserMode8021XJoins : DaemonJoins, testing::WithParamInterface<Dictionary> {};
INSTANTIATE_TEST_SUITE_P(Accounts, UserMode8021XJoins,
                         testing::Values(Dictionary{{"SSID", "Campus"}}, Dictionary{{"Domain", "campus.example"}},
                                         Dictionary{{"SSID", "Campus"}, {"ProfileID", "campus"}}));

TEST_P(UserMode8021XJoins, TheUserIsAskedUntilTheAccountIsRightAndOnlyWhileTheAssociationLasts) {
  auto campus = put({.ssid = "Campus",
                     .security = RadioSecurity::wpa2Enterprise,
                     .accounts = {{.userName = "ada", .password = "lovelace"}},
                     .passpoint = standins::radio::Passpoint{.domainNames = {"campus.example"}}});
  node.client.join(rowOf(attic()));
  presenter.awaitDialog<RdJoinDialog>();
  startAutoJoin({{"Accounts", Array{GetParam()}}});
  simulation.runFor(1min);
  EXPECT_TRUE(presenter.questions.empty()) << "The user is busy with another join";
  presenter.perform({});
  ASSERT_TRUE(simulation.runUntil([&] { return !presenter.questions.empty(); }));
  EXPECT_EQ(std::get<wavepanes::AccountQuestion>(presenter.questions.begin()->second).networkName, "Campus");
  node.radio().removeNetwork(campus.bssid);
  simulation.runFor(1s);
  EXPECT_TRUE(presenter.questions.empty());

  node.radio().putNetwork(campus);
  node.startRadiantd();
  presenter.answer(accept(accountOf("ada", "lovelaze")));
  presenter.answer(accept(accountOf("ada", "lovelace")));
  EXPECT_TRUE(comesOnto("Campus"));

  withDaemon([](RdWiFiClient& wifi) { wifi.disassociate(); });
  ASSERT_EQ(node.joinedSSID(), "");
  withDaemon([](RdWiFiClient& wifi) { wifi.performAutoJoin(0); });
  EXPECT_TRUE(comesOnto("Campus"));
  EXPECT_EQ(codeOf(node.client.await(node.client.join(rowOf(campus), {.noUserInteraction = true}))), 0);

  // The network is now known under all its names, and so is the account.
  const auto blink = [&] {
    node.radio().removeNetwork(campus.bssid);
    simulation.runFor(5s);
    node.radio().putNetwork(campus);
  };
  blink();
  EXPECT_TRUE(comesOnto("Campus"));

  campus.accounts[0].password = "byron";
  blink();
  presenter.answer(accept(accountOf("ada", "byron")));
  EXPECT_TRUE(comesOnto("Campus"));
  EXPECT_EQ(codeOf(node.client.await(node.client.join(rowOf(campus), {.noUserInteraction = true}))), 0);
}

TEST_P(UserMode8021XJoins, AnAccountThatTheUserHasGivenInAJoinIsNotAskedForAgain) {
  const auto campus = [&](const char* ssid) {
    return put({.ssid = ssid,
                .security = RadioSecurity::wpa2Enterprise,
                .accounts = {{.userName = "ada", .password = "lovelace"}},
                .passpoint = standins::radio::Passpoint{.domainNames = {"campus.example"}}});
  };
  node.configure("radiantd.json", {{"Accounts", Array{GetParam()}}});
  const auto first = campus("Campus");
  ASSERT_EQ(node.client.await(node.client.join(rowOf(first), {.credentials = accountOf("ada", "lovelace")})),
            std::nullopt);
  node.radio().removeNetwork(first.bssid);
  simulation.runFor(5s);
  const auto* const second = GetParam().contains("Domain") ? "Library" : "Campus";
  campus(second);
  EXPECT_TRUE(comesOnto(second));
}

TEST_F(DaemonJoins, AnAccountThatTheNetworkHasRejectedIsSentAgainAfterSomeMinutes) {
  auto campus = put({.ssid = "Campus",
                     .security = RadioSecurity::wpa2Enterprise,
                     .accounts = {{.userName = "ada", .password = "lovelace"}}});
  startAutoJoin();
  ASSERT_EQ(node.client.await(node.client.join(rowOf(campus), {.credentials = accountOf("ada", "lovelace")})),
            std::nullopt);
  for (const bool canBeAsked : {true, false}) {
    SCOPED_TRACE(canBeAsked);
    if (!canBeAsked) presenter.disconnect();
    const auto before = log.count("Failed to start EAPOL");
    node.radio().removeNetwork(campus.bssid);
    const auto accounts = std::exchange(campus.accounts, {});
    simulation.runFor(1s);
    node.radio().putNetwork(campus);
    simulation.runFor(1min);
    campus.accounts = accounts;
    node.radio().putNetwork(campus);
    simulation.runFor(3min);
    EXPECT_EQ(log.count("Failed to start EAPOL"), before + 1);
    EXPECT_FALSE(interface().ipv4.hasAddresses);
    simulation.runFor(7min);
    EXPECT_TRUE(interface().ipv4.hasAddresses);
  }
}

struct RestrictedDaemonJoins : DaemonJoins {
  RestrictedDaemonJoins() : DaemonJoins{{.isAdministrator = false}} {}
};

TEST_F(RestrictedDaemonJoins, AUserWhoIsNoAdministratorJoinsOnlyWhatTheDaemonAsksFor) {
  node.desktop().activeUser = agentUser;
  know("Elsewhere");
  startAutoJoin();
  presenter.awaitDialog<RdManualJoinDialog>();
  node.configure("radiantd.json", {{"RequireAdministratorForAssociation", true}});
  presenter.perform({.kind = Action::Kind::select, .scanResult = rowOf(cafe())});
  simulation.runFor(3s);
  EXPECT_EQ(node.joinedSSID(), "");
  EXPECT_TRUE(log.contains("Failed authorization for association"));

  know("Attic");
  presenter.awaitDialog<RdJoinDialog>();
  presenter.perform(accept(typed(atticPassword)));
  EXPECT_TRUE(comesOnto("Attic"));
}

}  // namespace
}  // namespace zevovaze
