/*
 * Drives the stream with a getter and a forwarder that count their calls, and once more within a
 * whole daemon. Fetches are either dropped at once, to count the ticks of the timer, or held back
 * and answered one by one, to check the differences in the spool.
 */
#include "radiostatd/Stream/MetricStream.h"

#include "platform/settings/UserDefaults.h"
#include "platform/sinks/Spool.h"
#include "platform/value/PropertyList.h"
#include "radiostatd/Stream/ManagedConfiguration.h"
#include "testing/AnalyticsNode.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

constexpr auto enabledKey = "deepwatch_diagnostic_metrics_enabled";
constexpr auto periodKey = "deepwatch_diagnostic_metrics_period_ms";
constexpr auto framesKey = "controllerStats.aggregateMetrics.kTxFrames";

struct MetricStreamTest : testing::Test, TestMachine {
  // The stream is already built here, so settling carries out the first reading of the profile and
  // the first call of its observer.
  MetricStreamTest() : TestMachine{true} { simulation->settle(); }

  void installProfile(std::string_view text) {
    Files::current().replace(ManagedConfiguration::profileFile(), asBytes(text));
    postNotice(ManagedConfiguration::profileNotice);
    simulation->settle();
  }
  void manage(const Dictionary& profile) { installProfile(*propertyListText(profile)); }

  static Message activity(std::uint64_t frames, std::string_view role = "Infrastructure") {
    Message message{"NWA"};
    message.append("NWA_interfaceStats").set("NWAIS_role", role);
    message.edit("NWA_controllerStats").edit("NWACS_aggregateMetrics").set("NWAAM_kTxFrames", frames);
    return message;
  }

  /// Answers the fetch that is under way, and waits for the next one.
  void answer(Outcome<Message> sample) {
    // The handler is taken out before it is called, so that the next fetch finds the place free.
    // It is destroyed with this statement, which ends the fetch under way, and 5 s, the default
    // period, bring the next one.
    std::exchange(fetch, {})(std::move(sample));
    simulation->runFor(5s);
  }

  DatapathMetricStream::SampleHandler fetch;
  bool holdsFetches = false;
  int fetches = 0;
  int forwarded = 0;
  // Declared last, since its callbacks use the members above.
  DatapathMetricStream stream{[this](auto handler) {
                                ++fetches;
                                if (holdsFetches) fetch = std::move(handler);
                              },
                              [this](auto&, auto&) { ++forwarded; }};
};

TEST_F(MetricStreamTest, FollowsTheProfileAndKeepsItsPeriodWhileItRuns) {
  manage({{enabledKey, true}, {periodKey, 0}});
  simulation->runFor(10s);
  EXPECT_EQ(fetches, 0);

  // The value exceeds 32 bits and acts as 1000 ms. Enabling stays in force though this profile
  // does not mention it.
  manage({{periodKey, (1LL << 32) + 1000}});
  EXPECT_EQ(fetches, 1);
  manage({{periodKey, 100}});
  installProfile("<plist><dict");
  simulation->runFor(3500ms);
  // One fetch at the start and those after 1, 2 and 3 s make 4. Neither the new period of 100 ms
  // nor the broken profile has touched the running timer.
  EXPECT_EQ(fetches, 4);

  Files::current().remove(ManagedConfiguration::profileFile());
  postNotice(ManagedConfiguration::managementNotice);
  simulation->runFor(10s);
  EXPECT_EQ(fetches, 4);

  // The defaults have brought back the period of 5 s, so 7 s add two fetches, one at once and one
  // after 5 s.
  standardUserDefaults().set(enabledKey, true);
  simulation->runFor(7s);
  EXPECT_EQ(fetches, 6);
}

TEST_F(MetricStreamTest, WritesEachSampleAsTheDifferenceToTheLastThatWasKept) {
  holdsFetches = true;
  manage({{enabledKey, true}});
  simulation->runFor(20s);
  // The unanswered first fetch holds back all later ticks.
  EXPECT_EQ(fetches, 1);

  auto otherShape = activity(200);
  otherShape.set("NWA_apProfile", "x");
  answer({activity(100)});
  answer({activity(130)});
  answer({activity(1), ErrorCode::internalError});
  answer({activity(140, std::string(DatapathMetricStream::largestKeptSample, 'x'))});
  answer({activity(125)});
  answer({otherShape});
  manage({{"objstore_diagnostic_metrics_enabled", false}});
  answer({otherShape});

  Array frames;
  const auto fragments = Spool{DatapathMetricStream::profileLog}.records();
  for (const auto& fragment : fragments) frames.push_back(fragment[framesKey]);
  // 100 stands alone and 130 gives 30. The failed sample is ignored, although it has a result. 140
  // gives 10 but is too large to be kept, so 125 is compared with 130 and gives -5. The other
  // shape is not written the first time, and gives 0 the second time.
  EXPECT_EQ(frames, (Array{100, 30, 10, -5, 0}));
  EXPECT_EQ(fragments.back()["interfaceStats.0.role"], "Infrastructure");
  // The sample of another shape was forwarded though not written. The failed one was not, nor the
  // last, which came after forwarding was switched off.
  EXPECT_EQ(forwarded, 5);
}

TEST(MetricStreamOfTheDaemon, GivesTheGrowthOfTheCountersOfOneDriver) {
  Simulation simulation;
  AnalyticsNode node{simulation};
  ASSERT_EQ(node.radio().join("Attic"), 0);
  simulation.runFor(1min);
  node.administer([] { UserDefaults{std::string{daemonIdentifier}}.set(enabledKey, true); });
  // Samples after 0, 5 and 10 s make three fragments, and the time after the driver's return adds
  // the fourth.
  simulation.runFor(12s);
  node.radio().unplug();
  node.radio().plugIn();
  ASSERT_EQ(node.radio().join("Attic"), 0);
  simulation.runFor(5s);

  const auto fragments =
      node.administer([] { return Spool{DatapathMetricStream::profileLog, "radiostatd"}.records(); });
  ASSERT_EQ(fragments.size(), 4);
  const auto frames = [&](std::size_t index) { return fragments[index][framesKey].number<std::int64_t>().value(); };
  EXPECT_GT(frames(1), 0);
  // The first fragment holds the total since the driver's start, over a minute, and the second the
  // growth of 5 s, about a twelfth of it.
  EXPECT_LT(frames(1), frames(0) / 10);
  EXPECT_NEAR(frames(2), frames(1), 0.1 * static_cast<double>(frames(1)));
  EXPECT_GE(frames(3), 0) << "the counters of a restarted driver begin anew";
}

}  // namespace
}  // namespace radiostatd
