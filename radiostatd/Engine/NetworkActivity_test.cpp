#include <gtest/gtest.h>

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

}  // namespace
}  // namespace radiostatd
