#include "frameworks/tracewise/TqClient.h"

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"
#include "testing/RadioHost.h"

namespace tracewise {
namespace {

using namespace platform;
using namespace standins::radio;
using testing::ElementsAre;

struct TqClientTest : testing::Test {
  void run(std::vector<TqDiagnosticsTestRequest> requests) {
    bool isAnswered = false;
    TqClient{}.runDiagnostics(std::move(requests), [&](auto givenError, auto givenResults) {
      error = std::move(givenError);
      results = std::move(givenResults);
      isAnswered = true;
    });
    simulation.runUntil([&] { return isAnswered; });
  }

  /// Returns the losses of pings to the gateway in the classes BE, BK, VI and VO.
  std::vector<double> losses(int count = 1) {
    std::vector<TqDiagnosticsTestRequest> requests;
    for (const int trafficClass : {0, 200, 700, 800}) {
      requests.push_back({TestID::lanPing, {{"PingCount", count}, {"PingTrafficClass", trafficClass}}});
    }
    run(requests);
    std::vector<double> percentages;
    for (const auto& result : results) percentages.push_back(*result.info["PingResult"]["packetLoss"].as<double>());
    return percentages;
  }

  Simulation simulation;
  RadioHost host{simulation, {.networks = {{"home", {2, 1, 1, 1, 1, 1}, 36}}}};
  Process::Scope scope{host.process};
  std::optional<ErrorObject> error;
  std::vector<TqDiagnosticsTestResult> results;
};

TEST_F(TqClientTest, PingsFollowTheFaultUntilItsCure) {
  EXPECT_THAT(losses(), ElementsAre());
  EXPECT_TRUE(error);

  host.radio.join("home");
  const auto start = now();
  EXPECT_THAT(losses(), ElementsAre(0, 0, 0, 0));
  EXPECT_EQ(now(), start);

  host.radio.setFault("home", {.loss = 40});
  EXPECT_THAT(losses(250), testing::Each(testing::DoubleNear(40, 12)));
  EXPECT_EQ(now(), start + 1s);

  host.radio.setFault("home", {.stalled = {AccessCategory::video}, .isCuredByReassociation = true});
  host.radio.reset();
  EXPECT_THAT(losses(), ElementsAre(0, 0, 100, 0));

  host.radio.setFault("home", {.isGatewayDead = true, .isCuredByReset = true});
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
  run({{TestID::resolveCaptiveServer}, {TestID::wanPing, {{"IPAddress", address}}}});
  EXPECT_TRUE(results.at(0).info.empty());
  EXPECT_EQ(results.at(1).info["PingResults"], (Array{Dictionary{{"count", 1}, {"packetLoss", 0.0}}}));
}

}  // namespace
}  // namespace tracewise
