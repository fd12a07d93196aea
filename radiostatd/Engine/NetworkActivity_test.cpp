#include <gtest/gtest.h>

#include "platform/settings/UserDefaults.h"
#include "platform/sinks/Sink.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

class NetworkActivity : public testing::Test {
 protected:
  std::size_t submittedReports() {
    simulation.runFor(5min);
    return node.administer([] { return sinks::symptoms.records("radiostatd").size(); });
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  AnalyticsNode::Program& program = node.program;
};

TEST_F(NetworkActivity, AMissingDriverGivesAnErrorAndNoBlankReport) {
  node.radio().unplug();
  EXPECT_FALSE(program.ask(&Client::reportNetworkActivity));
  EXPECT_EQ(submittedReports(), 0);
  EXPECT_EQ(program.ask(&Client::queryNetworkActivity).error, ErrorCode::internalError);
}

TEST_F(NetworkActivity, TheMetricStreamAsksWhileTheProfileIsInstalled) {
  const auto setInstalled = [&](bool isInstalled) {
    node.administer(
        [&] { UserDefaults{std::string{daemonIdentifier}}.set("deepwatch_diagnostic_metrics_enabled", isInstalled); });
  };
  node.radio().join("Attic");
  setInstalled(true);
  simulation.runFor(62s);
  setInstalled(false);
  simulation.runFor(1min);

  const auto usage = program.ask(&Client::getUsageStats).result.value()["Module_Engine"];
  EXPECT_EQ(usage["Profile: Deepwatch Enabled (s)"], 62);
  EXPECT_NEAR(usage["Log: DatapathMetricStream Trigger"].number<int>().value_or(0), 12, 1);
}

}  // namespace
}  // namespace radiostatd
