/*
 * Tests scans from the client's call to the simulated radio: which networks the passes find, how
 * long the cache keeps one that has gone, and how queued scans of many clients share the radio.
 */
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

TEST_F(Radiantd, ScansForHiddenAndColocatedNetworksAndCountsMisses) {
  auto hidden = accessPoint("Hidden"), high = accessPoint("High", Kind::wpa3Personal);
  hidden.isClosed = high.is6GHz = true;
  high.channel = 5;
  high.bssid[2] = 6;
  hidden.device = high.device = "router";
  radio.putNetwork(hidden);
  radio.putNetwork(high);
  EXPECT_EQ(scan().size(), 2U);
  // The hidden network turns up only when the scan asks for its name.
  EXPECT_EQ(scan({.ssids = {nameOf("Hidden")}}).size(), 3U);
  EXPECT_THAT(scan({.channel = RdChannel{5, Band::ghz6}}).at(0).colocatedBSSIDs, ElementsAre(hidden.bssid));
  ASSERT_EQ(join("High"), 0);
  EXPECT_TRUE(user.wifi.allNetworkProfiles().at(0).isStandalone6G);

  radio.removeNetwork(attic.bssid);
  // Answers leave out the network that has gone at once, but the cache drops it only at the second
  // miss: 3 entries after the first scan, 2 after the second.
  for (const auto cached : {3U, 2U}) {
    EXPECT_EQ(scan().size(), 2U);
    EXPECT_EQ(user.wifi.cachedNetworks({}).size(), cached);
  }
}

TEST_F(Radiantd, TakesTurnsBetweenUsersScansAndMakesNoneForAClientThatHasGone) {
  auto hidden = attic;
  hidden.isClosed = true;
  radio.putNetwork(hidden);
  ASSERT_EQ(join("Attic"), 0);
  radio.leave();
  simulation.runFor(2s);
  std::vector<std::unique_ptr<Program>> crowd;
  for (int client = 0; client < 2; ++client) {
    crowd.push_back(std::make_unique<Program>(machine, guest));
    // All 80 names differ, so no scan can answer another request and the queue stays long. The
    // automatic join must still get its turn within 20 seconds.
    for (int number = 0; number < 40; ++number) {
      const auto name = nameOf(fmt::format("{} {}", client, number));
      crowd.back()->ask(&RdWiFiClient::scan, ScanRequest{.ssids = {name}}, RdWiFiClient::ScanCompletion{});
    }
  }
  simulation.settle();
  user.ask(&RdWiFiClient::performAutoJoin, 1);
  EXPECT_EQ(joinedAfter(20s), "Attic");

  crowd.clear();
  simulation.runFor(10s);  // The scan that was under way may end.
  // Recording starts only now, so that the scan already under way does not count.
  radio.recordRequests();
  simulation.runFor(1min);
  EXPECT_EQ(std::ranges::count(radio.requests(), drvbus::Request::scanRequest, &radio::ReceivedRequest::number), 0);
}

}  // namespace
}  // namespace standins::radiantd
