/*
 * Starts, stops and disturbs agents on a simulated machine, and checks that a waiting join gets
 * its answer, that nothing stays on the screen and that no secret is lost. keepUserBusy sets up an
 * open dialog, a pending join and one banner; the test then ends the agent, puts the machine to
 * sleep or switches Wi-Fi off, and expectUserLeftAlone checks that all three are gone. With a
 * ScriptedDaemon the test reports the state of Wi-Fi itself.
 */
#include <gmock/gmock.h>

#include "frameworks/skyshelf/Store.h"
#include "platform/log/Log.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/system/Screen.h"
#include "testing/ScriptedDaemon.h"

namespace zevovaze {
namespace {

struct AgentLife : testing::Test {
  /// Returns a join that waits for the user, beside whose dialog a hotspot is offered.
  UIProgram::Pending<Outcome> keepUserBusy(AgentNode& node, ScriptedDaemon& daemon) {
    daemon.agent->call<&UserAgent::showAutoHotspotNotification>(RdTetherDevice{"phone-1", "Phone"}, false, "en0");
    // A request without a network opens a dialog that stays until it is answered, which keeps the
    // join pending.
    auto join = node.client.join(std::nullopt);
    simulation.settle();
    EXPECT_TRUE(node.presenter.dialog.has_value());
    // Exactly one banner is expected, so a second call in the same test works only after the
    // earlier banner has been withdrawn.
    EXPECT_EQ(node.desktop().banners().size(), 1U);
    return join;
  }

  static void expectUserLeftAlone(AgentNode& node, const UIProgram::Pending<Outcome>& join) {
    // Awaited first, so that the cancellation has come through before the dialog and the banners
    // are looked at.
    EXPECT_EQ(codeOf(node.client.await(join)), errors::cancelled);
    EXPECT_FALSE(node.presenter.dialog.has_value());
    EXPECT_TRUE(node.desktop().banners().empty());
  }

  Simulation simulation;
  const LogCapture log;
};

TEST_F(AgentLife, ItRunsOnlyWhereItsArgumentFitsTheEnvironment) {
  for (const bool isInstaller : {false, true}) {
    for (const bool hasArgument : {false, true}) {
      AgentSetup setup{.files = {{"system.json", {{"FeatureFlags", Dictionary{{"InstallEnvironment", isInstaller}}}}}}};
      if (hasArgument) setup.arguments = {"zevovaze", "-Rescueimage"};
      AgentNode node{simulation, setup};
      // The agent may run with both the installer environment and the argument, or with neither.
      // The two mixed cases must exit with a failure.
      if (isInstaller != hasArgument) {
        EXPECT_EQ(node.agent().exitStatus(), EXIT_FAILURE);
      } else {
        EXPECT_EQ(std::get<1>(node.client.ask<&UIProxyRequests::queryIsSkyshelfRunning>()), !isInstaller);
      }
    }
  }
}

TEST_F(AgentLife, ItStartsWithoutARadioAndScansOnceThereIsOne) {
  AgentNode node{simulation};
  // Unplugged before the agent starts, so the agent never sees a radio at startup. The scan
  // requested meanwhile must take effect after plugging in, without a second request.
  node.radio().unplug();
  simulation.runFor(1s);
  node.startAgent();
  node.client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(10s);
  EXPECT_TRUE(log.contains("No Wi-Fi hardware detected"));
  EXPECT_NE(node.client.uiState() & uiState::noHardware, 0U);

  node.radio().plugIn();
  simulation.runFor(10s);
  EXPECT_EQ(node.client.cachedScanResults().size(), 2U);
}

TEST_F(AgentLife, EachUserHasOneAgentWithSecretsOfItsOwn) {
  AgentNode node{simulation};
  // A second process of the same program for the same user has to give way to the agent already
  // running, whereas another user gets an agent of its own below.
  Process twin{node.machine, {AgentNode::agentProgram, agentUser, agentUser}};
  twin.run([] { launch({}); });
  simulation.settle();
  EXPECT_EQ(twin.exitStatus(), EXIT_FAILURE);
  ASSERT_EQ(node.join(attic()), std::nullopt);

  node.startAgent(otherUser);
  for (const auto userID : {agentUser, otherUser}) {
    auto client = node.makeClient({.program = passwordsProgram, .userID = userID, .userOfAgent = userID});
    const auto [error, secret] = client.ask<&UIProxyRequests::queryUserWiFiCredstorePassword>(ssidOf("Attic"));
    // Both agents report the same signal, since the radio is shared, but only the user who joined
    // has the password.
    EXPECT_EQ(secret.has_value(), userID == agentUser);
    EXPECT_EQ(client.uiState(), uiState::fourBars);
  }
}

TEST_F(AgentLife, ItsEndAnswersTheJoinAndWithdrawsTheBanners) {
  AgentNode node{simulation};
  ScriptedDaemon daemon{simulation, node};
  const auto join = keepUserBusy(node, daemon);
  EXPECT_EQ(node.terminateAgent(), EXIT_SUCCESS);
  expectUserLeftAlone(node, join);
}

TEST_F(AgentLife, ItsEndLosesNothingThatAFullDiskHasRefusedBefore) {
  AgentNode node{simulation};
  const Network office{.ssid = "Office",
                       .bssid = {2, 0, 0, 0, 0, 9},
                       .channel = 11,
                       .security = radioport::Security::wpa2Enterprise,
                       .accounts = {{.userName = "ada", .password = "lovelace"}}};
  node.radio().putNetwork(office);
  const auto row = node.client.find("Office");
  // At rate 1 each file write fails, so the account and the profile cannot reach the disk although
  // both requests succeed.
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
  const Credentials account{.username = "ada", .password = passwordOf("lovelace")};
  EXPECT_EQ(node.client.await(node.client.join(row, {.credentials = account})), std::nullopt);
  EXPECT_EQ(node.client.ask<&UIProxyRequests::addCloudWiFiProfile>(RdNetworkProfile{ssidOf("Cafe")}), std::nullopt);
  simulation.runFor(1s);
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
  // Writing works again, and ending the agent must save what was refused. The stores are read
  // after its exit, so the values cannot come from its memory.
  EXPECT_EQ(node.terminateAgent(), EXIT_SUCCESS);
  node.asUser([&] {
    EXPECT_EQ(wifiCredstore::findAccount(ssidOf("Office")).secret, account);
    EXPECT_TRUE(skyshelf::readEntries(skyshelf::storeFile()).contains("Cafe"));
  });
}

TEST_F(AgentLife, SleepAndPowerOffAnswerTheJoinAndWithdrawTheBanners) {
  AgentNode node{simulation};
  ScriptedDaemon daemon{simulation, node};
  auto join = keepUserBusy(node, daemon);
  node.desktop().sleep();
  simulation.settle();
  EXPECT_TRUE(node.desktop().isAsleep());
  expectUserLeftAlone(node, join);

  // Emptied so that the count after waking includes only what arrives from then on.
  node.client.scanResults.clear();
  node.desktop().wake();
  simulation.settle();
  EXPECT_EQ(node.client.scanResults.size(), 1U);

  join = keepUserBusy(node, daemon);
  auto off = ScriptedDaemon::idle();
  off.isPowerOn = false;
  daemon.report(off);
  expectUserLeftAlone(node, join);
}

TEST_F(AgentLife, AWorkingNetworkPathWithdrawsTheOffer) {
  AgentNode node{simulation};
  ScriptedDaemon daemon{simulation, node};
  auto withoutDNS = ScriptedDaemon::joined();
  // A joined network without DNS leaves the hotspot offer standing, and only the report with a
  // working path withdraws it.
  withoutDNS.hasDNS = false;
  daemon.report(withoutDNS);
  keepUserBusy(node, daemon);
  daemon.report(ScriptedDaemon::joined());
  EXPECT_TRUE(node.desktop().banners().empty());
}

TEST_F(AgentLife, ADisplayThatGoesToSleepTriggersAnAutomaticJoin) {
  AgentNode node{simulation, {.files = {{"radiantd.json", {}}}}};
  ASSERT_EQ(node.join(attic()), std::nullopt);
  node.radio().removeNetwork(attic().bssid);
  // The network returns after a long absence and is not joined within three seconds. A join within
  // three seconds of blanking the screen is therefore owed to the display.
  simulation.runFor(10min);
  node.radio().putNetwork(attic());
  simulation.runFor(3s);
  ASSERT_EQ(node.joinedSSID(), "");

  node.administer([] { setScreenBlanked(true); });
  simulation.runFor(3s);
  EXPECT_EQ(node.joinedSSID(), "Attic");
}

}  // namespace
}  // namespace zevovaze
