/*
 * Checks the probe helpers on hand-made input. The cases cover DNS server classification, ping
 * tallies, score tallies and the counting of discovered peers. They fill a message through
 * summarize() or countDiscoveredPeers() and read single figures back, so the expected numbers show
 * the arithmetic, including dropped fractions. In the tally tests the sample index, not the order
 * of calls, decides the phase.
 */
#include "radiostatd/Probes/DNSConfiguration.h"
#include "radiostatd/Probes/PingTally.h"
#include "radiostatd/Probes/ScoreTally.h"
#include "radiostatd/Probes/TracewiseTests.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

using tracewise::TestID;

struct ProbesTest : testing::Test, TestMachine {
  ProbesTest() : TestMachine{true} {}

  // Builds an answer about three DNS servers. By default all three are impacted, which lets the
  // net score alone decide whether the sample is poor.
  static Dictionary scores(int net, int dataStall, int impactedOfThree = 3) {
    return {{"net-score", net},
            {"TELEM-info",
             Dictionary{{"dns-total", 3}, {"dns-impacted", impactedOfThree}, {"data-stalls-score", dataStall}}}};
  }

  Message statistics{"RSTTELEMRSSDS"};
};

TEST_F(ProbesTest, DNSServersAreClassifiedByTheirAddresses) {
  const struct {
    const char* server;
    bool isIPv4, isLocal, isUsable;
  } cases[] = {
      {"192.168.1.1", true, true, true},
      {"192.168.2.1", true, false, true},
      {"127.0.0.53", true, true, true},
      {"169.254.1.1", true, true, true},
      {"169.253.1.1", true, false, true},
      {"0.0.0.0", true, false, false},
      {"255.255.255.255", true, false, false},
      {"dns.example", true, false, false},
      {"fd00:0:0:1f::1", false, true, true},
      {"fd00:0:0:20::1", false, false, true},
      {"fe80::1", false, true, true},
      {"fec0::1", false, true, true},
      {"fe7f::1", false, false, true},
      {"::1", false, true, true},
      {"::", false, false, false},
      {"router", false, false, false},
  };
  // The prefix of 60 cuts through the fourth group: 1f and 10 share the network 10, while 20 lies
  // outside it.
  DNSConfiguration configuration{.ipv4Address = "192.168.1.23",
                                 .subnetMask = "255.255.255.0",
                                 .ipv6Address = "fd00:0:0:10::23",
                                 .prefixLength = 60};
  EXPECT_FALSE(configuration.summarize(statistics));
  for (const auto& [server, isIPv4, isLocal, isUsable] : cases) {
    SCOPED_TRACE(server);
    configuration.servers = {server};
    EXPECT_EQ(configuration.summarize(statistics), isUsable);
    EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_numIpv4DnsServers"), isIPv4);
    EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_numIpv6DnsServers"), !isIPv4);
    EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_numLocalDnsServers"), isLocal);
    EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_numRemoteDnsServers"), !isLocal);
  }

  // With no interface addresses nothing matches an own network, so all three count as remote. The
  // first two are usable, which is enough for a true result despite the unspecified address.
  const DNSConfiguration withoutAddresses{.servers = {"192.0.2.1", "2001:db8::1", "::"}};
  EXPECT_TRUE(withoutAddresses.summarize(statistics));
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_numRemoteDnsServers"), 3);
}

TEST_F(ProbesTest, PingsCountWhenQueuedAndSuccessesWhenAnswered) {
  const auto ping = [](double loss) { return Dictionary{{"count", 1}, {"packetLoss", loss}}; };
  const std::vector<tracewise::TqDiagnosticsTestResult> results{
      {.testID = TestID::lanPing, .info = {{"PingResult", ping(0)}}},
      {.testID = TestID::lanPing, .info = {{"PingResult", ping(100)}}},
      {.testID = TestID::wanPing, .info = {{"PingResults", Array{ping(0), ping(25), ping(0)}}}}};

  PingTally tally{/*trapSample=*/4};
  EXPECT_EQ(tally.queue(0, std::nullopt).size(), 4);
  tally.count(0, ErrorObject{}, {});
  const auto requests = tally.queue(4, "192.0.2.1");
  ASSERT_EQ(requests.size(), 8);
  // LAN fills places 0 to 3 and WAN 4 to 7, so place 6 is the third WAN class, voice.
  EXPECT_EQ(requests[6].testID, TestID::wanPing);
  EXPECT_EQ(requests[6].configuration, (Dictionary{{"PingCount", 1},
                                                   {"PingDataLength", 1300},
                                                   {"PingTimeout", 1},
                                                   {"PingTrafficClass", 800},
                                                   {"IPAddress", "192.0.2.1"}}));
  tally.count(4, std::nullopt, results);
  EXPECT_FALSE(tally.isGatewayReachable());
  tally.queue(2, "192.0.2.1");
  tally.count(2, std::nullopt, std::span{results}.first(2));
  EXPECT_TRUE(tally.isGatewayReachable());

  tally.summarize(statistics);
  // Samples 0 and 2 queued eight LAN pings and one was answered: 12.5 percent, cut to 12. After
  // the decision it is 1 of 4 on LAN and 2 of 4 on WAN, where the ping with 25 percent loss counts
  // as lost.
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_lanHealthBeforeDecision"), 12);
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_wanHealthBeforeDecision"), 0);
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_lanHealthAfterDecision"), 25);
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_wanHealthAfterDecision"), 50);
  EXPECT_FALSE(statistics.flag("RSTTELEMRSSDS_isCaptiveServerIPResolved"));
  EXPECT_TRUE(statistics.flag("RSTTELEMRSSDS_isPingEnqueueFailing"));
}

TEST_F(ProbesTest, NetScoresCountAsPoorOnlyUntilTheFirstGoodOne) {
  ScoreTally tally{/*trapSample=*/7, /*sampleCount=*/11};
  tally.count(0, scores(25, 24));
  // Without server figures the sample is poor whatever its net score, even 100.
  tally.count(2, {{"net-score", 100}});
  EXPECT_TRUE(tally.areConditionsPoor());
  // One of the three servers still answers, so the low net score does not count, and from here on
  // conditions are no longer poor.
  tally.count(4, scores(10, 26, /*impactedOfThree=*/2));
  tally.count(6, scores(0, 0));
  EXPECT_FALSE(tally.areConditionsPoor());
  tally.summarize(statistics);
  // Four samples precede the decision: 0, 2, 4 and 6. Net was poor in the first two, hence 50; the
  // stall score was poor in all but sample 4, hence 25.
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_netscoreHealthBeforeDecision"), 50);
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_stallscoreHealthBeforeDecision"), 25);
  EXPECT_EQ(statistics.u32("RSTTELEMRSSDS_netscoreHealthAfterDecision"), 0);

  tally.count(7, scores(0, 0));
  tally.count(8, scores(90, 90));
  // Sample 8 was good, so this poor net score adds nothing: 1 of 4 is poor, which gives 75. The
  // stall score has no such rule, so samples 7 and 9 give 50.
  tally.count(9, scores(0, 0));
  tally.count(10, scores(80, 70, /*impactedOfThree=*/1));
  tally.summarize(statistics);
  const struct {
    NumberKey key;
    std::uint32_t value;
  } expected[] = {
      {"RSTTELEMRSSDS_netscoreHealthAfterDecision", 75}, {"RSTTELEMRSSDS_stallscoreHealthAfterDecision", 50},
      {"RSTTELEMRSSDS_netscoreAtStudyStart", 25},        {"RSTTELEMRSSDS_netscoreAtStudyEnd", 80},
      {"RSTTELEMRSSDS_stallscoreAtStudyStart", 24},      {"RSTTELEMRSSDS_stallscoreAtStudyEnd", 70},
      {"RSTTELEMRSSDS_impactedServersAtStudyStart", 3},  {"RSTTELEMRSSDS_impactedServersAtStudyEnd", 1}};
  for (const auto& [key, value] : expected) EXPECT_EQ(statistics.u32(key), value) << key.field().name;
}

TEST_F(ProbesTest, DiscoveredPeersCountOnlyWhileTheFiguresAreFresh) {
  Dictionary info{{"numberOfHandwareDevices", 1}, {"numberOfDeskwareDevices", 2}, {"numberOfWristwareDevices", 3}};
  Message peers{"RSTTELEMRSPDI"};
  // Figures without a timestamp are not counted. Nor are those of age 120, while age 119 still
  // passes.
  countDiscoveredPeers(info, peers);
  info.set("Timestamp", Date{referenceTime() - 120});
  countDiscoveredPeers(info, peers);
  EXPECT_TRUE(peers.empty());

  info.set("Timestamp", Date{referenceTime() - 119});
  countDiscoveredPeers(info, peers);
  EXPECT_EQ(peers.u32("RSTTELEMRSPDI_numPeersDiscovered"), 6);
  EXPECT_EQ(peers.u32("RSTTELEMRSPDI_HandwarePeers"), 1);
  EXPECT_EQ(peers.u32("RSTTELEMRSPDI_DeskwarePeers"), 2);
  EXPECT_EQ(peers.u32("RSTTELEMRSPDI_LoungewarePeers"), 0);
}

}  // namespace
}  // namespace radiostatd
