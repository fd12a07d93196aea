/*
 * Checks, through a client program on a simulated node, how network activity is reported, queried
 * and sampled by the metric stream. The fixture leaves the radio unassociated, so a test that
 * needs a network calls join() itself. What a client's answer does not show is read from the
 * submitted records and the usage counters, whose totals are compared before and after a step.
 */
#include <gtest/gtest.h>

#include "platform/settings/UserDefaults.h"
#include "platform/sinks/Sink.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

class NetworkActivity : public testing::Test {
 protected:
  // Moves the clock on by five minutes at each call, so that a pending report can go out before
  // the records are counted.
  std::size_t submittedReports() {
    simulation.runFor(5min);
    return node.administer([] { return sinks::symptoms.records("radiostatd").size(); });
  }

  std::uint64_t rescans() {
    const auto usage = program.ask(&Client::getUsageStats).result.value()["Module_CTP"];
    return usage["External: Determine Channels Within Blocks Calls"].number<std::uint64_t>().value_or(0);
  }

  void join() {
    // A failed ASSERT leaves only this helper; the calling test goes on.
    ASSERT_EQ(node.radio().join("Attic"), 0);
    simulation.runFor(5s);
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  AnalyticsNode::Program& program = node.program;
};

TEST_F(NetworkActivity, AReportRegistersItsCallerWhoMayThenQuery) {
  join();
  EXPECT_FALSE(program.ask(&Client::reportNetworkActivity));
  EXPECT_EQ(submittedReports(), 1);

  const auto [activity, error] = program.ask(&Client::queryNetworkActivity);
  EXPECT_FALSE(error);
  EXPECT_EQ(activity.value().sub("NWA_controllerStats").u32("NWACS_channel"), 36);
  EXPECT_EQ(rescans(), 0);
  // The total is still 1, so the query has answered its caller without submitting a record.
  EXPECT_EQ(submittedReports(), 1);
}

TEST_F(NetworkActivity, AMissingDriverGivesAnErrorAndNoBlankReportUntilItIsBack) {
  node.radio().unplug();
  EXPECT_FALSE(program.ask(&Client::reportNetworkActivity));
  EXPECT_EQ(submittedReports(), 0);
  EXPECT_EQ(program.ask(&Client::queryNetworkActivity).error, ErrorCode::internalError);

  node.radio().plugIn();
  join();
  EXPECT_FALSE(program.ask(&Client::queryNetworkActivity).error);
}

TEST_F(NetworkActivity, AForcedErrorCausesOneRescanAndRescansKeepThirtySecondsApart) {
  const auto rescansAfterQuery = [&](bool isForced) {
    if (isForced) program.ask(&Client::issueCountertapManagementCommand, ManagementCommand::forceStudyErrorFromMsg);
    EXPECT_FALSE(program.ask(&Client::queryNetworkActivity).error);
    return rescans();
  };
  program.ask(&Client::registerMessageGroup, GroupType::networkActivity);
  program.ask(&Client::queryNetworkActivity);
  EXPECT_EQ(rescans(), 0) << "counters may be missing before the first association";

  join();
  EXPECT_EQ(rescansAfterQuery(true), 1);
  simulation.runFor(29s);
  // Only 29 seconds after the first rescan, so this error causes none. At 31 seconds the query
  // without an error shows that time alone causes none either, and the next error brings the total
  // to 2.
  EXPECT_EQ(rescansAfterQuery(true), 1);
  simulation.runFor(2s);
  EXPECT_EQ(rescansAfterQuery(false), 1);
  EXPECT_EQ(rescansAfterQuery(true), 2);
}

TEST_F(NetworkActivity, TheMetricStreamAsksWhileTheProfileIsInstalled) {
  const auto setInstalled = [&](bool isInstalled) {
    node.administer(
        [&] { UserDefaults{std::string{daemonIdentifier}}.set("deepwatch_diagnostic_metrics_enabled", isInstalled); });
  };
  join();
  setInstalled(true);
  simulation.runFor(62s);
  setInstalled(false);
  simulation.runFor(1min);

  const auto usage = program.ask(&Client::getUsageStats).result.value()["Module_Engine"];
  EXPECT_EQ(usage["Profile: Deepwatch Enabled (s)"], 62);
  // About one trigger every five seconds while installed: 62 / 5 gives 12. The minute after the
  // removal would roughly double that if sampling went on.
  EXPECT_NEAR(usage["Log: DatapathMetricStream Trigger"].number<int>().value_or(0), 12, 1);
}

}  // namespace
}  // namespace radiostatd
