/*
 * Checks how the agent turns the state of the Wi-Fi interface into the state of the menu icon, and
 * when clients hear of a change. In the fixture a ScriptedDaemon reports interfaces made by hand,
 * and shown gives the last state posted to the client as text. Many tests move simulated time
 * between reports, because a lost link and a missing address show only after a delay. The final
 * test runs radiantd over a simulated radio instead.
 */
#include <gmock/gmock.h>

#include "testing/ScriptedDaemon.h"

namespace zevovaze {
namespace {

struct MenuIcon : testing::Test {
  // At least one state must have been posted, since back on an empty list is undefined.
  std::string shown() const { return debugDescription(node.client.uiStates.back()); }

  void loseLink(TimeInterval ago = 0s) {
    auto interface = ScriptedDaemon::idle();
    // The argument shifts the reported timestamp, not the moment of the report. A negative value
    // puts the loss into the future.
    interface.linkDownStatus = {.isInvoluntary = true, .timestamp = referenceTime() - ago.fractionalSeconds()};
    daemon.report(interface);
  }

  Simulation simulation;
  AgentNode node{simulation};
  ScriptedDaemon daemon{simulation, node};
};

TEST_F(MenuIcon, ShowsEachStateOfTheInterface) {
  using Change = void (*)(RdInterface&);
  // Each change is applied to a joined interface that shows three bars by itself. The rows also
  // fix that IPv6 alone counts as an address, and that an IPv4 address that is not routable counts
  // only after joining a phone's hotspot.
  const std::pair<Change, std::string_view> table[] = {
      {[](RdInterface&) {}, "3bars"},
      {[](RdInterface& i) { i = {}; }, "no_hw, no_config, off, no_assoc"},
      {[](RdInterface& i) { i.network.reset(), i.isAutoJoinBusy = true; }, "no_assoc, aj"},
      {[](RdInterface& i) { i.network.reset(), i.mode = InterfaceMode::hostAP; }, "no_assoc, hostap"},
      {[](RdInterface& i) { i.network.reset(), i.isMonitorMode = true; }, "no_assoc, monitor"},
      {[](RdInterface& i) { i.network->rssi = 0, i.mode = InterfaceMode::ibss; }, "ibss, 4bars"},
      {[](RdInterface& i) { i.network->rssi = -90, i.isVidcastInProgress = true; }, "vidcast, 1bar"},
      {[](RdInterface& i) { i.ipv4 = {}, i.isAuthenticating8021X = true; }, "no_ip, 1x, 3bars"},
      {[](RdInterface& i) { i.ipv6 = std::exchange(i.ipv4, {}); }, "3bars"},
      {[](RdInterface& i) { i.ipv4.isRoutable = false; }, "no_ip, 3bars"},
      {[](RdInterface& i) { i.ipv4.isRoutable = false, i.isLastJoinedPocketshare = true; }, "3bars, ph"},
  };
  for (const auto& [change, expected] : table) {
    // An idle interface between the rows keeps each one from building on the row before it.
    daemon.report(ScriptedDaemon::idle());
    auto interface = ScriptedDaemon::joined();
    change(interface);
    daemon.report(interface);
    EXPECT_EQ(shown(), expected);
  }
}

TEST_F(MenuIcon, OnlyChangesAreSentAndOnlyToMonitoringClients) {
  auto deaf = node.makeClient();
  deaf.ask<&UIProxyRequests::stopMonitoringEvents>();
  node.client.uiStates.clear();
  daemon.report(ScriptedDaemon::joined());
  // The event finds the interface unchanged, so no second state may follow.
  daemon.send({.event = Event{EventType::link}});
  EXPECT_THAT(node.client.uiStates, testing::ElementsAre(uiState::threeBars));

  auto stricter = ScriptedDaemon::joined();
  stricter.configuration->requireAdministratorForAssociation = true;
  daemon.report(stricter);
  EXPECT_EQ(node.client.configurations.back(), stricter.configuration);
  EXPECT_TRUE(deaf.uiStates.empty() && deaf.configurations.empty());
  // A client that does not monitor is told nothing but still gets the current state when it asks.
  EXPECT_EQ(deaf.uiState(), uiState::threeBars);
}

TEST_F(MenuIcon, TheWaitForAnAddressBeginsAfterAuthenticationAndEndsInNoInternet) {
  auto interface = ScriptedDaemon::joined();
  interface.ipv4 = {};
  interface.isAuthenticating8021X = true;
  daemon.report(interface);
  // These 30 seconds exceed the whole wait for an address, so no_internet would show below if
  // authentication counted towards it.
  simulation.runFor(30s);
  interface.isAuthenticating8021X = false;
  daemon.report(interface);
  simulation.runFor(19s);
  EXPECT_EQ(shown(), "no_ip, 3bars");

  node.client.diagnostics.clear();
  // This completes 20 seconds since authentication ended.
  simulation.runFor(1s);
  EXPECT_EQ(shown(), "no_ip, no_internet, 3bars");
  simulation.runFor(5s);
  ASSERT_EQ(node.client.diagnostics.size(), 1U);
  EXPECT_EQ(node.client.diagnostics[0].at(0).issueType, IssueType::noInternet);

  daemon.report(ScriptedDaemon::joined());
  EXPECT_EQ(shown(), "3bars");
}

TEST_F(MenuIcon, ALinkThatRecoversWithinFourSecondsNeverSeemsLost) {
  daemon.report(ScriptedDaemon::joined());
  node.client.uiStates.clear();
  loseLink();
  simulation.runFor(2s);
  auto returning = ScriptedDaemon::joined();
  returning.ipv4 = {};
  // The link is back after two seconds, but a state with 1x or no_ip must not show either until
  // the address is there, a second later.
  for (const bool isAuthenticating : {true, false}) {
    returning.isAuthenticating8021X = isAuthenticating;
    daemon.report(returning);
    simulation.runFor(500ms);
  }
  daemon.report(ScriptedDaemon::joined());
  simulation.runFor(10s);
  EXPECT_THAT(node.client.uiStates, testing::IsEmpty());
}

TEST_F(MenuIcon, ALostLinkShowsAfterFourSecondsWhateverTheCalendarDoes) {
  // In the second round the timestamp lies an hour ahead. The delay must still be four seconds, so
  // it cannot be reckoned from the timestamp.
  for (const TimeInterval age : {0h, -1h}) {
    daemon.report(ScriptedDaemon::joined());
    loseLink(age);
    simulation.runFor(3900ms);
    EXPECT_EQ(shown(), "3bars");
    simulation.runFor(100ms);
    EXPECT_EQ(shown(), "no_assoc");
  }
}

TEST_F(MenuIcon, TheAverageRateLiftsAWeakSignalUntilTheAccessPointChanges) {
  auto interface = ScriptedDaemon::joined();
  interface.network->rssi = -90;
  interface.transmitRate = 650;
  daemon.report(interface);
  EXPECT_EQ(shown(), "1bar");

  // Of two samples the larger counts, and of three their mean.
  for (const auto& [rate, expected] : {std::pair{150, "4bars"}, {160, "3bars"}, {170, "2bars"}}) {
    // With 650 and 150 the larger, 650, gives four bars. With 160 the mean is (650 + 150 + 160) /
    // 3 = 320, which gives three.
    interface.transmitRate = rate;
    daemon.report(interface);
    EXPECT_EQ(shown(), expected);
  }
  // The samples belong to one access point, so a new BSSID leaves the weak signal to count alone
  // again.
  interface.network->bssid = cafe().bssid;
  daemon.report(interface);
  EXPECT_EQ(shown(), "1bar");
}

TEST(MenuIconOverTheRadio, FollowsAJoinTheSignalThePowerAndTheDaemonsDeath) {
  Simulation simulation;
  AgentNode node{simulation};
  const auto shownASecondLater = [&] {
    simulation.runFor(1s);
    return debugDescription(node.client.uiStates.back());
  };
  ASSERT_EQ(node.join(attic()), std::nullopt);
  // The join flag is gone once the join has ended, so it is looked for among all posted states and
  // not in the last one.
  EXPECT_THAT(node.client.uiStates, testing::Contains(uiState::notAssociated | uiState::join));
  EXPECT_EQ(shownASecondLater(), "4bars");

  auto weak = attic();
  weak.signalStrength = -75;
  node.radio().putNetwork(weak);
  EXPECT_EQ(shownASecondLater(), "2bars");
  node.radiantd().kill();
  EXPECT_EQ(shownASecondLater(), "no_hw, no_config, off, no_assoc");
  node.startRadiantd();
  // The radio keeps its link while the daemon is dead, so the bars return without another join.
  EXPECT_EQ(shownASecondLater(), "2bars");
  node.radio().setPower(false);
  EXPECT_EQ(shownASecondLater(), "off, no_assoc");
}

}  // namespace
}  // namespace zevovaze
