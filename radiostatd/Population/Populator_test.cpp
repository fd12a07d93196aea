/*
 * Runs the populator against scripted statistics services and a simulated clock. A scripted driver
 * answers legend queries from the channels that a test has added, and it can refuse or delay them
 * by their number or subgroup. The tests judge the outcome by the fields of the filled messages,
 * the usage counters, the number of queries and the cache files. Expected query numbers follow the
 * rows of `predicates()`, so a change to that table changes them too.
 */
#include "radiostatd/Population/Populator.h"

#include <gmock/gmock.h>

#include "platform/queue/Condition.h"
#include "platform/queue/Simulation.h"
#include "platform/sandbox/UserDirectories.h"
#include "radiostatd/Population/Predicates.h"
#include "radiostatd/Population/StatisticsDriver.h"
#include "testing/ScriptedStatistics.h"

namespace radiostatd {
namespace {

// Queries pass `isRefused` and `refusedSubgroup` first and are then answered from `radio.entries`,
// so a channel that a test adds or erases shows at the next query.
struct ScriptedLegend final : StatisticsDriver {
  // Empty texts of `beginsWith`, `contains` and `endsWith` match every name by themselves, but an
  // empty `is` must be let through explicitly.
  static bool matches(const LegendQuery::Pattern& pattern, std::string_view name) {
    return name.starts_with(pattern.beginsWith) && name.find(pattern.contains) != name.npos &&
           name.ends_with(pattern.endsWith) && (pattern.is.empty() || name == pattern.is);
  }

  std::optional<std::string> interfaceName() override { return radio.service ? std::optional{"en0"} : std::nullopt; }
  std::optional<std::uint32_t> phyMode() override { return mode; }
  std::uint32_t statisticsService() override { return radio.service ? radio.service->id() : 0; }

  std::optional<Array> queryLegend(const LegendQuery& query) override {
    // The number passed on starts at 0 and includes refused queries, so a full first pass asks 0
    // to 81 and repeats start at 82.
    if (isRefused(queries++)) return std::nullopt;
    // An unset `refusedSubgroup` equals no text, not even an empty one, so by default nothing is
    // refused here.
    if (query.subgroup.contains == refusedSubgroup) {
      platform::sleepFor(timeToRefuse);
      return std::nullopt;
    }
    Array items;
    for (const auto& [id, entry] : radio.entries) {
      if (matches(query.group, entry.channel.group) && matches(query.subgroup, entry.channel.subgroup)) {
        items.push_back(countertap::toDictionary(entry.channel));
      }
    }
    return items;
  }

  countertap::ScriptedStatistics radio{"Test WLAN", "Radio"};
  std::uint32_t mode = 16;
  std::size_t queries = 0;
  std::function<bool(std::size_t query)> isRefused = [](std::size_t) { return false; };
  std::optional<std::string> refusedSubgroup;
  TimeInterval timeToRefuse = 0s;
};

class PopulatorTest : public ::testing::Test {
 protected:
  PopulatorTest() {
    driver.radio.start(100);
    pipe.add({.group = "Logsnare", .subgroup = "Pipe DriverLogs", .name = std::string(23, ' ') + "Capture Requests"},
             {2});
    pipe.start(200);
  }

  /// Gives the antenna grants of a new message, or the negated code of its error.
  std::int64_t readGrants() {
    const auto [message, error] = populator.populate(Message{"MMBTCS"});
    // For this message an error means an empty message. That is no general rule: DPSCS below comes
    // back filled beside its error.
    EXPECT_EQ(message->empty(), error.has_value());
    return error ? -static_cast<std::int64_t>(error->code) : message->i64("MMBTCS_antennaGrants");
  }

  std::uint64_t count(std::string_view key) {
    // A counter that was never counted reads 0, and so does each one while the populator is busy.
    return populator.getCachedUsage()[key].number<std::uint64_t>().value_or(0);
  }

  void relaunch() {
    // The same object plays the next process. The query count is cleared as well, so that it
    // covers the new process alone.
    EXPECT_TRUE(populator.restore(populator.archived()));
    driver.queries = 0;
  }

  void addLateChannel() {
    // The row with `.contains = "LQM"` selects this channel; it is number 13 of the table, counted
    // from 0.
    driver.radio.add({.group = "Interface en0", .subgroup = "LQM RSSI", .name = "LQM RSSI value"}, {7});
  }
  bool findsLateChannel() { return populator.populate(Message{"S"}).result->has("S_avgRssi"); }

  Simulation simulation;
  ScriptedLegend driver;
  countertap::ScriptedStatistics pipe{"LSPipe", "LSPipe"};
  // This initializer needs `driver` above it, and it adds the channel before the constructor's
  // body starts the service. Writing through the reference changes what the next sample reads.
  std::uint64_t& grants =
      driver.radio.add({.group = "BT Coex", .subgroup = "Counters", .name = "Antenna Grants"}, {5}).words[0];
  Populator populator{driver};
  const Path directory = userTemporaryDirectory(daemonIdentifier);
};

TEST_F(PopulatorTest, SearchesOnceAndSamplesAfreshForEachMessage) {
  EXPECT_EQ(readGrants(), 5);
  grants = 6;
  const auto calls = driver.radio.sampleCalls;
  EXPECT_EQ(readGrants(), 6);
  EXPECT_EQ(driver.radio.sampleCalls, calls + 1);
  // One query for each of the 82 rows, all made for the first message; the second added none.
  EXPECT_EQ(driver.queries, 82U);
  EXPECT_EQ(count("CreateSubscription Calls"), 1U);
  EXPECT_EQ(count("Zero Results Pred:  G: ,,,Commander g: ,,,"), 1U);

  // The log pipe's channel has the same identifier as the radio's.
  const auto [sample, error] = populator.populate(Message{"DPSCS"});
  EXPECT_EQ(sample->sub("DPSCS_controllerStats").u32("NWACS_lsCaptureDriverLogs"), 2U);
  EXPECT_EQ(sample->sub("DPSCS_controllerStats").sub("NWACS_btCoex").u32("NWABC_grant"), 6U);
  EXPECT_EQ(error, ErrorCode::txRxFrameCountersMissing);

  EXPECT_FALSE(Populator::doesMessageNeedPrepopulation(Message{"DPSR"}));
  EXPECT_EQ(populator.populate(Message{"DPSR"}).error, ErrorCode::internalError);
}

TEST_F(PopulatorTest, AMissingOrRestartedDriverGivesAnErrorOrItsNewValues) {
  EXPECT_EQ(readGrants(), 5);
  // The new value is lower than the 5 read before, and it must come through as it is.
  grants = 1;
  driver.radio.start(101);
  EXPECT_EQ(readGrants(), 1);

  driver.radio.stop();
  EXPECT_EQ(readGrants(), -9003);
  EXPECT_EQ(readGrants(), -9003);
  driver.radio.start(102);
  EXPECT_EQ(readGrants(), 1);

  pipe.start(201);
  populator.determineChannels(Populator::Asker::studyOrCommand);
  EXPECT_EQ(count("Fault Detection: Stale DriverID Count"), 1U);
  pipe.stop();
  EXPECT_EQ(readGrants(), 1);
}

TEST_F(PopulatorTest, AFailedSampleIsTriedAgainOnce) {
  // Nothing is subscribed yet, so this error strikes the creation of the samples. The second
  // injection below meets a prepared sampler and strikes the update instead.
  populator.injectErrorOnNextCreateOrUpdateSample();
  EXPECT_EQ(readGrants(), 5);
  EXPECT_EQ(count("CTP Full Teardown Recovered Count"), 1U);

  populator.injectErrorOnNextCreateOrUpdateSample();
  EXPECT_EQ(readGrants(), 5);
  EXPECT_EQ(count("UpdateSamples Failed Calls"), 1U);
  EXPECT_EQ(count("Fault Injection: Create or Update Sample Error"), 2U);

  // So many refusals outlast the one repeat, and the message fails until they end.
  driver.radio.refusals = 100;
  EXPECT_EQ(readGrants(), -9003);
  driver.radio.refusals = 0;
  EXPECT_EQ(readGrants(), 5);
}

TEST_F(PopulatorTest, ABusyDriverEndsTheSearchEarlyAndNothingStaysLost) {
  addLateChannel();
  driver.isRefused = [](std::size_t query) {
    if (query >= 2) platform::sleepFor(3s);
    return query >= 2;
  };
  // Query 1 is the BT Coex row, so the grants had been found when the driver became slow. Three
  // refusals of 3 s end the first pass and three more the second: 18 s, within the patience of 20
  // s.
  EXPECT_EQ(populator.populate(Message{"MMBTCS"}, 20s).error, ErrorCode::internalError)
      << "half a search must not pass for a whole one";
  EXPECT_EQ(driver.queries, 2U + 3 + 3);

  driver.queries = 0;
  // Only query 13 is refused. The bound keeps the index inside the 82 rows and lets the later
  // repeat through.
  driver.isRefused = [](std::size_t query) { return query < 82 && predicates()[query].subgroup.contains == "LQM"; };
  EXPECT_TRUE(findsLateChannel()) << "one failed query must not cost the first message its fields";
  const auto queries = driver.queries;
  EXPECT_EQ(readGrants(), 5);
  EXPECT_EQ(driver.queries, queries);
}

TEST_F(PopulatorTest, ASearchThatABusyDriverHasCutShortDoesNotDelayTheNextMessage) {
  EXPECT_EQ(readGrants(), 5);
  driver.isRefused = [](std::size_t) {
    platform::sleepFor(3s);
    return true;
  };
  populator.scanPredicatesNotYetFoundAndMutable();
  simulation.runFor(10s);
  const auto start = now();
  EXPECT_EQ(readGrants(), 5);
  // Each query would cost 3 s of simulated time, so equal times prove that this message asked
  // none.
  EXPECT_EQ(now(), start);
}

TEST_F(PopulatorTest, QueriesThatAreRefusedAtOnceCostOnlyTheirOwnFields) {
  // Unlike the slow refusals above, these take no time, and the BT Coex row has been answered long
  // before number 40.
  driver.isRefused = [](std::size_t query) { return query >= 40; };
  EXPECT_EQ(readGrants(), 5);
}

TEST_F(PopulatorTest, AQueryThatFailsTwiceIsRepeatedAfterAPause) {
  addLateChannel();
  driver.refusedSubgroup = "LQM";
  EXPECT_FALSE(findsLateChannel());
  driver.refusedSubgroup.reset();
  driver.queries = 0;
  // The channel is available again, but the pause has not passed, so the message must go without
  // it and must not ask.
  EXPECT_FALSE(findsLateChannel());
  EXPECT_EQ(driver.queries, 0U);
  simulation.runFor(5min);
  EXPECT_TRUE(findsLateChannel());
}

TEST_F(PopulatorTest, ABusyDriverThatHoldsTheRepeatedQueryLeavesTheNextMessageItsFields) {
  driver.refusedSubgroup = "LQM";
  EXPECT_EQ(readGrants(), 5);
  // The repeat that falls due after five minutes now holds the queue for 3 s, which is less than
  // the usual patience of 5 s.
  driver.timeToRefuse = 3s;
  simulation.runFor(5min);
  EXPECT_EQ(readGrants(), 5);
}

TEST_F(PopulatorTest, TheNextProcessTakesChannelsAndCountersFromTheFiles) {
  EXPECT_EQ(readGrants(), 5);
  simulation.runFor(179s);
  // The channels are written about three minutes after the search: not yet at 179 s, but by 181 s.
  EXPECT_FALSE(Files::current().status(directory / "ch.out"));
  simulation.runFor(2s);

  relaunch();
  EXPECT_EQ(readGrants(), 5);
  EXPECT_EQ(driver.queries, 0U);
  EXPECT_EQ(populator.getCachedUsage()["Work Bin: Last PID Work"]["Terminations - Unknown"], 1);
  addLateChannel();
  populator.scanPredicatesNotYetFoundAndMutable();
  EXPECT_TRUE(findsLateChannel());
  populator.persistCTPObjects(true);

  // A process that only ends must not lose the counters of its predecessors.
  relaunch();
  populator.persistCTPObjects(true);
  relaunch();
  // The first process filled one message, the second two and the third none, which makes 3.
  EXPECT_EQ(populator.getCachedUsage()["Work Bin: Previous PIDs Work"]["CTP Population via Iterate"], 3);

  driver.radio.start(101);
  EXPECT_EQ(readGrants(), 5);
  EXPECT_EQ(count("CTP Full Teardown Recovered Count"), 1U);
}

TEST_F(PopulatorTest, DamagedFilesAreSetAside) {
  EXPECT_EQ(readGrants(), 5);
  for (const auto* name : {"ch.out", "unavail.out", "usage.out"})
    Files::current().replace(directory / name, asBytes("?"));
  relaunch();
  EXPECT_EQ(readGrants(), 5);
  EXPECT_THAT(Files::current().list(directory),
              ::testing::ElementsAre("ch.out.damaged", "unavail.out.damaged", "usage.out.damaged"));

  // This comes before the three minutes are over, so the write that the search has scheduled is
  // still pending.
  relaunch();
  simulation.runFor(1h);
  EXPECT_FALSE(Files::current().status(directory / "ch.out")) << "the delayed write was that of the former process";
}

TEST_F(PopulatorTest, ANewPHYModeIsRescannedLaterAndAKnownOneRarely) {
  EXPECT_EQ(readGrants(), 5);
  addLateChannel();
  populator.signalPotentialNewCTPChannels();
  simulation.runFor(29s);
  // The rescan granted 29 s earlier is still pending, so this signal is absorbed: the signal count
  // below stays 1.
  populator.signalPotentialNewCTPChannels();
  EXPECT_FALSE(findsLateChannel());
  simulation.runFor(2s);
  EXPECT_TRUE(findsLateChannel());
  EXPECT_EQ(count("Rescan Signal Count"), 1U);
  EXPECT_EQ(count("Rescan Reason: New Phy Count"), 2U);

  // This brings the clock to exactly 21,600 s after the grant, which is still denied; two seconds
  // more make an exploratory rescan due.
  simulation.runFor(21'600s - 31s);
  populator.signalPotentialNewCTPChannels();
  EXPECT_EQ(count("Rescan Denied"), 1U);
  simulation.runFor(2s);
  populator.signalPotentialNewCTPChannels();
  EXPECT_EQ(count("Rescan Reason: Explore Count"), 2U);

  driver.mode = 256;
  populator.signalPotentialNewCTPChannels();
  simulation.runFor(31s);
  EXPECT_EQ(count("Rescan Reason: New Phy Count"), 4U);
}

TEST_F(PopulatorTest, ALinkChangeWhileTheDriverIsLateIsNotForgotten) {
  driver.isRefused = [](std::size_t query) {
    if (query == 0) platform::sleepFor(10s);
    return false;
  };
  // The first query takes 10 s and the caller gives up after 5 s, so the signal below arrives
  // while the queue is still blocked.
  EXPECT_EQ(readGrants(), -9003);
  populator.signalPotentialNewCTPChannels();
  simulation.runFor(10s);
  EXPECT_EQ(count("Rescan Signal Count"), 1U);
}

TEST_F(PopulatorTest, MissingChannelsAreSoughtEveryHalfHour) {
  addLateChannel();
  EXPECT_EQ(readGrants(), 5);
  // This takes the late channel away. The next process finds one channel, while the archived
  // maximum still says two, so channels count as missing.
  driver.radio.entries.erase(2);
  relaunch();
  populator.signalPotentialNewCTPChannels();
  simulation.runFor(31s);

  // The first signal is granted, the one 1799 s later is not, and the one at 1801 s is. Each grant
  // counts twice, once when given and once when run.
  for (const auto& [wait, rescans] : {std::pair{0s, 1U}, {1799s, 1U}, {2s, 2U}}) {
    simulation.runFor(wait);
    populator.signalPotentialNewCTPChannels();
    EXPECT_EQ(count("Rescan Reason: Low Channel Count"), 2 * rescans);
  }
}

TEST_F(PopulatorTest, TheLegendTestRepeatsOnlyAQueryThatFindsSomething) {
  EXPECT_FALSE(populator.runIOLegendTest());
  driver.radio.add({.group = "Interface en0 Peer 00:00:00:00:00:00", .subgroup = "DataPath BE"}, {0});
  EXPECT_TRUE(populator.runIOLegendTest());
  // The first call stops after one query that finds nothing; the second finds a channel and asks
  // 100 times more.
  EXPECT_EQ(driver.queries, 1U + 101);
}

}  // namespace
}  // namespace radiostatd
