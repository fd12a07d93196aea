/*
 * Checks which networks and phones the agent lists for its clients, and when it scans, lights the
 * indicator and posts a new list. The tests switch scanning on and off through clients, let
 * simulated time pass, and compare the names in posted or cached lists. The scan requests counted
 * at the simulated radio show the rhythm of the passes, and a configuration file supplies the
 * phones nearby. Where the daemon's side has to be controlled, a ScriptedDaemon speaks for it.
 */
#include <gmock/gmock.h>

#include "WlanCtl/Morvane80211Status.h"
#include "testing/ScriptedDaemon.h"

namespace zevovaze {
namespace {

struct NetworkListing : testing::Test {
  static std::vector<std::string> names(const DisplayedScanResults& rows) {
    std::vector<std::string> names;
    for (const auto& row : rows) names.push_back(row.displayName);
    return names;
  }

  std::ptrdiff_t scansWithin(TimeInterval interval) {
    // Each call starts a new record, so requests from before the interval do not count.
    node.radio().recordRequests();
    simulation.runFor(interval);
    return std::ranges::count(node.radio().requests(), drvbus::Request::scanRequest,
                              &standins::radio::ReceivedRequest::number);
  }

  // A silent phone can be found but does not answer when its hotspot is wanted. A second call
  // replaces the phone of the first, since it writes the whole list again.
  void bringPhoneNear(bool isSilent = false) {
    const Dictionary hotspot{{"SSID", "Pocket"}, {"Password", "sesame 123"}, {"Channel", 6}};
    const Dictionary phone{{"Identifier", "phone-1"}, {"Name", "Phone"}, {"Hotspot", hotspot}, {"Silent", isSilent}};
    node.configure("nearby.json", {{"Phones", Array{phone}}});
  }

  Simulation simulation;
  AgentNode node{simulation};
  UIProgram& client = node.client;
};

TEST_F(NetworkListing, OnlyAnEntitledClientSeesBSSIDs) {
  auto ordinary = node.makeClient({.program = ordinaryProgram});
  ordinary.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(3s);

  ASSERT_THAT(names(client.scanResults.back()), testing::ElementsAre("Attic", "Cafe"));
  EXPECT_EQ(client.scanResults.back()[0].network->bssid, attic().bssid);
  // The cached list joins the posted ones, so the loop below checks both ways by which a client
  // gets rows.
  ordinary.scanResults.push_back(ordinary.cachedScanResults());
  EXPECT_EQ(names(ordinary.scanResults.back()), names(client.scanResults.back()));
  for (const auto& posting : ordinary.scanResults) {
    for (const auto& row : posting) EXPECT_EQ(row.network->bssid, std::nullopt);
  }
}

TEST_F(NetworkListing, AWhitelistNarrowsTheListAndKnownHiddenNetworksAreInIt) {
  auto hidden = attic();
  ASSERT_EQ(node.join(hidden), std::nullopt);
  node.radio().leave();
  hidden.isClosed = true;
  node.radio().putNetwork(hidden);
  node.startRadiantd();
  client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(10s);
  // "Attic" was joined while it was visible, so nothing marks the stored network as hidden, and it
  // is missing from the list.
  EXPECT_THAT(names(client.cachedScanResults()), testing::ElementsAre("Cafe"));

  // Joining by name with isHidden set is what makes the daemon look for the network after its
  // restart.
  const RdDisplayedScanResult named{
      .profile = RdNetworkProfile{.ssidData = ssidOf("Attic"), .security = Security::wpa2Personal, .isHidden = true}};
  ASSERT_EQ(client.await(client.join(named)), std::nullopt);
  simulation.settle();  // The daemon stores the network after its answer.
  node.radio().leave();
  node.startRadiantd();
  simulation.runFor(10s);
  EXPECT_THAT(names(client.cachedScanResults()), testing::ElementsAre("Attic", "Cafe"));

  // The entry 7 is not a name and is passed over. The whitelist works on the cached list at once,
  // without another scan.
  node.setUserDefault("morvanesys.wifi.scan_whitelist", Array{"Cafe", 7});
  EXPECT_THAT(names(client.cachedScanResults()), testing::ElementsAre("Cafe"));
}

TEST_F(NetworkListing, ScansRunWhileAClientWantsThemAndOnceMoreAndThenNoTimerIsLeft) {
  simulation.runFor(10min);
  // The idle time before this lets start-up timers run out, so the number can serve as the measure
  // for the end of the test.
  const auto alarmsAtRest = simulation.pendingAlarms();
  {
    auto other = node.makeClient();
    other.ask<&UIProxyRequests::startScanning>();
    client.ask<&UIProxyRequests::startScanning>();
    simulation.runFor(2s);
    client.ask<&UIProxyRequests::stopScanning>();
    // The other client still wants scans, so they go on at one every six seconds, which makes ten
    // in a minute.
    EXPECT_EQ(scansWithin(60s), 10);
  }
  // The other client went with its scope, and nobody wants scans any more. One last pass follows.
  EXPECT_EQ(scansWithin(60s), 1);
  simulation.runFor(10min);
  EXPECT_EQ(simulation.pendingAlarms(), alarmsAtRest);
  EXPECT_THAT(client.scanResults.back(), testing::IsEmpty());
}

TEST_F(NetworkListing, ScanningThatIsSwitchedOnDuringTheLastPassGoesOn) {
  client.ask<&UIProxyRequests::startScanning>();
  // After 100 ms the first pass is still under way, so the stop and the start both fall into it.
  simulation.runFor(100ms);
  client.ask<&UIProxyRequests::stopScanning>();
  client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(2s);
  EXPECT_EQ(scansWithin(60s), 10);

  // Between two passes the user closes the menu and opens it again.
  client.ask<&UIProxyRequests::stopScanning>();
  client.ask<&UIProxyRequests::startScanning>();
  // Reopening the menu starts a pass at once and does not wait for the rest of the six seconds.
  EXPECT_EQ(scansWithin(1s), 1);
}

TEST_F(NetworkListing, TheIndicatorBlinksOnlyWhileTheRadioCanScan) {
  const auto isLitAfter = [&](TimeInterval interval) {
    simulation.runFor(interval);
    return (client.uiState() & uiState::scan) != 0;
  };
  client.ask<&UIProxyRequests::startScanning>();
  // Counted from the start, the indicator is dark at 0.1 s, lit at 0.3 s, dark at 3.3 s and lit
  // again at 6.3 s, in step with the passes.
  EXPECT_FALSE(isLitAfter(100ms));
  EXPECT_TRUE(isLitAfter(200ms));
  EXPECT_FALSE(isLitAfter(3s));
  EXPECT_TRUE(isLitAfter(3s));

  node.radio().setPower(false);
  EXPECT_FALSE(isLitAfter(100ms));
  EXPECT_FALSE(isLitAfter(6s));
  node.radio().setPower(true);
  EXPECT_TRUE(isLitAfter(1s));
  EXPECT_GE(scansWithin(30s), 5);
}

TEST_F(NetworkListing, ABurstOfCacheUpdatesIsPostedOnceTenSecondsAfterItBegan) {
  ScriptedDaemon daemon{simulation, node};
  simulation.runFor(10min);
  client.scanResults.clear();
  for (int second = 0; second < 10; ++second) {
    // The check comes before each update, the last time nine seconds after the first one. The
    // tenth second then brings the single posting.
    EXPECT_THAT(client.scanResults, testing::IsEmpty());
    daemon.send({.event = Event{EventType::scanCacheUpdated}});
    simulation.runFor(1s);
  }
  EXPECT_EQ(client.scanResults.size(), 1U);
  simulation.runFor(1h);
  // The rest of the burst leads to one more list within the hour, not to one per update.
  EXPECT_EQ(client.scanResults.size(), 2U);
}

TEST_F(NetworkListing, PhonesStayListedForAsLongAsTheListIsOpen) {
  bringPhoneNear();
  client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(3s);
  // A client that comes and goes must not end the search for phones that this client still needs.
  node.makeClient().disconnect();
  simulation.runFor(10s);
  EXPECT_THAT(names(client.scanResults.back()), testing::ElementsAre("Phone", "Attic", "Cafe"));

  client.ask<&UIProxyRequests::stopScanning>();
  client.ask<&UIProxyRequests::startScanning>();
  // Stopping forgets the phones that were found, and the new search has had no time to find them
  // again.
  EXPECT_THAT(names(client.cachedScanResults()), testing::ElementsAre("Attic", "Cafe"));
}

TEST_F(NetworkListing, TheDaemonCanEnableOnlyAPhoneThatWasFoundAndThatAnswers) {
  ScriptedDaemon daemon{simulation, node};
  const auto enable = [&] { return daemon.ask<&UserAgent::enableTetherDevice>(RdTetherDevice{"phone-1"}); };
  bringPhoneNear();
  // The phone is near, but nobody has searched for it yet, so its identifier is unknown to the
  // agent.
  EXPECT_EQ(codeOf(std::get<0>(enable())), kM11ParamErr);

  daemon.ask<&UserAgent::startBrowsingForTetherDevices>();
  simulation.runFor(3s);
  const auto hotspot = std::get<1>(enable()).value();
  EXPECT_TRUE(hotspot.name == "Pocket" && hotspot.password == passwordOf("sesame 123") && hotspot.channel == 6);

  bringPhoneNear(true);
  const auto start = now();
  EXPECT_EQ(codeOf(std::get<0>(enable())), kM11TimeoutErr);
  // The agent gives up on a silent phone after 80 seconds of simulated time.
  EXPECT_EQ(now() - start, 80s);

  EXPECT_THAT(names(client.cachedScanResults()), testing::ElementsAre("Phone"));
  // The search was started for the daemon, so its death ends the search and takes the phone off
  // the list.
  daemon.process.kill();
  node.startRadiantd();
  simulation.runFor(3s);
  EXPECT_THAT(names(client.cachedScanResults()), testing::Not(testing::Contains("Phone")));
}

TEST_F(NetworkListing, APasspointNetworkOfAKnownOperatorIsListedAsKnown) {
  auto lounge = cafe();
  lounge.security = radioport::Security::wpa2Enterprise;
  lounge.passpoint = {{.domainNames = {"operator.example"}}};
  node.radio().putNetwork(lounge);
  // The account's domain matches the operator's, which makes the network known although it was
  // never joined.
  node.configure("radiantd.json",
                 {{"AutoJoin", false}, {"Accounts", Array{Dictionary{{"Domain", "operator.example"}}}}});
  client.ask<&UIProxyRequests::startScanning>();
  simulation.runFor(3s);
  EXPECT_EQ(client.find("Cafe").groupTag, GroupTag::known);
}

}  // namespace
}  // namespace zevovaze
