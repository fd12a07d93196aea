// Maintenance of the populator, as its usage counters show it.

#include <gtest/gtest.h>

#include "frameworks/radiostat/Templates.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

class Maintenance : public testing::Test {
 protected:
  // The commands need the networkActivity group, so the client registers before a test can issue
  // one. The query at the end makes the first subscription, which the counts that the tests expect
  // include.
  Maintenance() {
    node.radio().join("Attic");
    simulation.runFor(5s);
    program.ask(&Client::registerMessageGroup, GroupType::networkActivity);
    query();
  }

  void query() { EXPECT_FALSE(program.ask(&Client::queryNetworkActivity).error); }

  void carryOut(ManagementCommand command) {
    const auto [answer, error] = program.ask(&Client::issueCountertapManagementCommand, command);
    EXPECT_FALSE(error);
    EXPECT_EQ(answer, (Dictionary{{"Command", rawValue(command)}, {"Success", true}}));
  }

  int counter(std::string_view key) {
    return program.ask(&Client::getUsageStats).result.value()["Module_CTP"][key].number<int>().value_or(0);
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  AnalyticsNode::Program& program = node.program;
};

TEST_F(Maintenance, ClearedChannelsAreAllSearchedAgainAndAScanAsksForFewer) {
  const auto legendQueriesOf = [&](ManagementCommand command) {
    const auto before = counter("Legend Query Calls");
    carryOut(command);
    return counter("Legend Query Calls") - before;
  };
  // Taken as a total and not as a difference, since the fixture's query is the one search made so
  // far.
  const auto fullSearch = counter("Legend Query Calls");
  const auto scan = legendQueriesOf(ManagementCommand::scanPredicatesNotYetFound);
  EXPECT_GT(scan, 0);
  EXPECT_LT(scan, fullSearch);

  carryOut(ManagementCommand::clearCaches);
  EXPECT_EQ(legendQueriesOf(ManagementCommand::buildSubscription), fullSearch);
  query();
  EXPECT_EQ(counter("Find Channels Calls"), 2);
}

TEST_F(Maintenance, AnInjectedErrorCostsOneResubscriptionAndNoAnswer) {
  carryOut(ManagementCommand::errorNextCreateOrUpdateSample);
  query();
  query();
  EXPECT_EQ(counter("UpdateSamples Failed Calls"), 1);
  // One subscription from the set-up and one after the failure. The second query raises neither
  // count, so the error strikes once.
  EXPECT_EQ(counter("CreateSubscription Calls"), 2);
}

TEST_F(Maintenance, TheLegendTestFailsWithoutADriver) {
  // Passes while the driver is present, so that the failure below can be put down to unplugging
  // it.
  carryOut(ManagementCommand::runIOLegendTest);
  node.radio().unplug();
  const auto failed = program.ask(&Client::issueCountertapManagementCommand, ManagementCommand::runIOLegendTest);
  EXPECT_EQ(failed.error, ErrorCode::internalError);
  EXPECT_EQ(failed.result.value()["Success"], false);
}

TEST_F(Maintenance, MemoryPressureWaitsForTheEndOfAStudyAndActsOnce) {
  const auto subscriptionsAfterQuery = [&] {
    query();
    return counter("CreateSubscription Calls");
  };
  const auto startStudy = [&] {
    program.ask(&Client::triggerDatapathDiagnostics, makeMessage("RSTTELEMSWFN"), ReplyStyle::atOnce);
  };
  program.ask(&Client::sendMemoryPressureRequest);
  EXPECT_EQ(subscriptionsAfterQuery(), 2);

  startStudy();
  program.ask(&Client::sendMemoryPressureRequest);
  // The study ends between the two checks: after 31 seconds the warning is still deferred and the
  // count stays at 2; 2 seconds later the caches have been freed, and the query makes it 3.
  simulation.runFor(31s);
  EXPECT_EQ(subscriptionsAfterQuery(), 2);
  simulation.runFor(2s);
  EXPECT_EQ(subscriptionsAfterQuery(), 3);

  startStudy();
  simulation.runFor(1min);
  // Still 3 after a second study, because the deferred flag was reset when the caches were freed.
  EXPECT_EQ(subscriptionsAfterQuery(), 3);
}

}  // namespace
}  // namespace radiostatd
