/*
 * Runs the client against a simulated radio host, whose networks and faults each test sets up.
 * Replies arrive only while the simulation is being run, so a test must advance it after each
 * call. The fixture keeps the last answer for inspection, and comparing `now()` before and after
 * shows how long an answer took.
 */
#include "frameworks/tracewise/TqClient.h"

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "platform/value/JSON.h"
#include "testing/RadioHost.h"

namespace tracewise {
namespace {

using namespace platform;
using namespace standins::radio;
using testing::ElementsAre;

struct TqClientTest : testing::Test {
  void run(std::vector<TqDiagnosticsTestRequest> requests) {
    // The callback writes to this local variable by reference, so `run` must not return before the
    // answer has come.
    bool isAnswered = false;
    TqClient{}.runDiagnostics(std::move(requests), [&](auto givenError, auto givenResults) {
      error = std::move(givenError);
      results = std::move(givenResults);
      isAnswered = true;
    });
    // Stops as soon as the answer is there, so the simulated clock then shows the delay of the
    // reply itself.
    simulation.runUntil([&] { return isAnswered; });
  }

  /// Returns the losses of pings to the gateway in the classes BE, BK, VI and VO.
  std::vector<double> losses(int count = 1) {
    std::vector<TqDiagnosticsTestRequest> requests;
    // The plain numbers check the values that callers pass, so a change to the constants in
    // `trafficClasses` would show up here.
    for (const int trafficClass : {0, 200, 700, 800}) {
      requests.push_back({TestID::lanPing, {{"PingCount", count}, {"PingTrafficClass", trafficClass}}});
    }
    run(requests);
    std::vector<double> percentages;
    // After an error there are no results, and the returned list is empty.
    for (const auto& result : results) percentages.push_back(*result.info["PingResult"]["packetLoss"].as<double>());
    return percentages;
  }

  // The order of these members matters: the host is built on the simulation and the scope on the
  // host's process. They are destroyed in the reverse order.
  Simulation simulation;
  RadioHost host{simulation, {.networks = {{"home", {2, 1, 1, 1, 1, 1}, 36}}}};
  Process::Scope scope{host.process};
  std::optional<ErrorObject> error;
  std::vector<TqDiagnosticsTestResult> results;
};

TEST_F(TqClientTest, PingsFollowTheFaultUntilItsCure) {
  // No network has been joined yet, so the whole run fails instead of reporting losses of 100
  // percent.
  EXPECT_THAT(losses(), ElementsAre());
  EXPECT_TRUE(error);

  host.radio.join("home");
  const auto start = now();
  EXPECT_THAT(losses(), ElementsAre(0, 0, 0, 0));
  EXPECT_EQ(now(), start);

  host.radio.setFault("home", {.loss = 40});
  // With 250 pings at 40 percent the standard deviation is about 3.1 points, so a tolerance of 12
  // leaves almost four of them on either side. A larger count would soon pass the limit of 255.
  EXPECT_THAT(losses(250), testing::Each(testing::DoubleNear(40, 12)));
  // All four requests lose pings at the default timeout of one second. The expected delay is the
  // longest timeout and not the sum, which would be four seconds.
  EXPECT_EQ(now(), start + 1s);

  host.radio.setFault("home", {.stalled = {AccessCategory::video}, .isCuredByReassociation = true});
  // This fault is cured by a new association, so the reset must leave it in place. Only the third
  // value, that of the video class, shows a loss.
  host.radio.reset();
  EXPECT_THAT(losses(), ElementsAre(0, 0, 100, 0));

  host.radio.setFault("home", {.isGatewayDead = true, .isCuredByReset = true});
  // A dead gateway affects every class, unlike the stalled category before it, and this time the
  // reset does cure the fault.
  EXPECT_THAT(losses(), ElementsAre(100, 100, 100, 100));
  host.radio.reset();
  EXPECT_THAT(losses(), ElementsAre(0, 0, 0, 0));
}

TEST_F(TqClientTest, WithoutDNSAnAddressStillAnswers) {
  host.radio.join("home");
  run({{TestID::resolveCaptiveServer}});
  const auto address = results.at(0).info["DNSResolution"];
  ASSERT_TRUE(address.get<std::string>());

  host.radio.setFault("home", {.isDNSDead = true});
  // The address was obtained while DNS still worked. Using it now shows that a ping to an address
  // does not depend on name resolution, while the resolution test itself gives no information.
  run({{TestID::resolveCaptiveServer}, {TestID::wanPing, {{"IPAddress", address}}}});
  EXPECT_TRUE(results.at(0).info.empty());
  EXPECT_EQ(results.at(1).info["PingResults"], (Array{Dictionary{{"count", 1}, {"packetLoss", 0.0}}}));
}

TEST(TqClientWeaknessTest, EachTestFailsOnlyForItsWeakness) {
  using enum TestID;
  // Each row pairs a network with exactly the tests that it should fail, in the order of the
  // requests below. The mixed WPA row fails none, and "WLAN 2" is not a common name because only
  // whole names match.
  const std::pair<Network, std::vector<TestID>> rows[] = {
      {{.ssid = "Attic", .password = "open sesame"}, {}},
      {{.ssid = "Attic", .security = Security::owe}, {}},
      {{.ssid = "Attic", .password = "open sesame", .security = Security::wpaMixedPersonal}, {}},
      {{.ssid = "Attic"}, {noSecurity}},
      {{.ssid = "Attic", .password = "abcde", .security = Security::wep}, {wepSecurity}},
      {{.ssid = "Attic", .password = "open sesame", .security = Security::wpaPersonal}, {wpaSecurity}},
      {{.ssid = "WLAN", .password = "open sesame", .hasOnly11bRates = true}, {only11bRates, commonNetworkName}},
      {{.ssid = "WLAN 2", .password = "open sesame", .isClosed = true}, {hiddenNetwork}},
  };
  // Each network is copied out of its row, so the address and channel that all of them share can
  // be filled in here.
  for (auto [network, expected] : rows) {
    network.bssid = {2, 1, 1, 1, 1, 1};
    network.channel = 6;
    Simulation simulation;
    RadioHost host{simulation, {.networks = {network}}};
    const Process::Scope scope{host.process};
    host.radio.join(network.ssid, network.password);
    // An empty optional means that no answer or an error came, and an empty list means that all
    // tests passed. Without this difference, a run that broke down would satisfy the rows that
    // expect no failures.
    std::optional<std::vector<TestID>> failed;
    TqClient{}.runDiagnostics(
        {{noSecurity}, {wepSecurity}, {wpaSecurity}, {only11bRates}, {commonNetworkName}, {hiddenNetwork}},
        [&](const auto& error, const auto& results) {
          if (!error) failed.emplace();
          for (const auto& result : results) {
            if (!result.passed) failed->push_back(result.testID);
          }
        });
    simulation.runFor(1s);
    EXPECT_EQ(failed, expected);
  }
}

TEST_F(TqClientTest, TheReportTellsOfTheNetworkAndReplacesTheLastOne) {
  const auto collect = [&](bool compress) {
    Path collected;
    TqClient{}.collectLogs({{LogItemID::wifiReport}}, {compress}, [&](auto, auto file) { collected = file.value(); });
    simulation.runFor(1s);
    return collected;
  };
  host.radio.join("home");
  EXPECT_FALSE(TqClient{}.setDebugConfiguration({.wifi = DebugLevel::on}));
  const auto plain = collect(false);
  const auto text = Files::current().read(plain).value();
  const auto report = parseJSON(asText(text)).value()["WiFi"];
  // The network "home" has no password and its name is in the list of common names. The order of
  // the two texts is that of the table of weaknesses.
  EXPECT_EQ(report["JoinedNetwork"]["Weaknesses"], (Array{"no security", "common network name"}));
  EXPECT_EQ(report["DebugLevel"], 1);

  const auto compressed = Files::current().read(collect(true)).value();
  // The two files have different names, so the first one disappears only because a collection
  // clears the folder.
  EXPECT_FALSE(Files::current().status(plain));
  // A gzip file begins with its signature and ends with the length of its content.
  EXPECT_EQ(loadPrefix<std::uint16_t>(compressed), 0x8B1F);
  // The length is compared with the text of the earlier report. This works as long as the two
  // reports differ only in their dates and those have equally long texts.
  EXPECT_EQ(loadPrefix<std::uint32_t>(ByteView{compressed}.last(4)), text.size());
}

}  // namespace
}  // namespace tracewise
