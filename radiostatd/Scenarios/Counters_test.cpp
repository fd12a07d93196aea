// What a client of the daemon sees of the radio's counters while the network and the driver have their faults.

#include <gmock/gmock.h>

#include "platform/drvbus/DiagnosticRecords.h"
#include "standins/radio/Statistics/Legend.h"
#include "testing/AnalyticsNode.h"

namespace radiostatd {
namespace {

using standins::radio::AccessCategory;

class CountersOverTime : public testing::Test {
 protected:
  // The client registers for the group and the radio joins before any test body runs. No simulated
  // time passes in between, so tests count their seconds from the join.
  CountersOverTime() {
    EXPECT_FALSE(node.program.ask(&Client::registerMessageGroup, GroupType::networkActivity));
    radio.join("Attic");
  }

  Response<Message> query() { return node.program.ask(&Client::queryNetworkActivity); }

  Message activity() {
    auto [message, error] = query();
    EXPECT_EQ(error, std::nullopt);
    return message.value();
  }

  static Message peerOf(const Message& activity) {
    // Takes the first interface and its first peer without checking, so the radio must be
    // associated when the message is made.
    return activity.list("NWA_interfaceStats").front().list("NWAIS_peers").front();
  }

  /// Returns by how much the access point's counters grow in ten seconds.
  Message growth() {
    // Compares two messages taken ten simulated seconds apart. Both queries must succeed, because
    // `activity` accepts no error.
    const auto before = peerOf(activity());
    simulation.runFor(10s);
    return peerOf(activity()).subtracting(before);
  }

  /// Returns the times of a histogram's states that have grown, by the states' names.
  static std::map<std::string, std::uint64_t> grownStates(std::span<const Message> bins) {
    std::map<std::string, std::uint64_t> times;
    for (const auto& bin : bins) {
      // States whose time is zero are left out, so a test can list exactly the states that were
      // active.
      if (const auto time = bin.u64("NWASB_residentTime")) times[std::string{bin.text("NWASB_state")}] = time;
    }
    return times;
  }

  static Message category(const Message& peer, int code) {
    for (const auto& entry : peer.list("NWAPS_acCompletions")) {
      if (entry.i32("NWAPACTC_ac") == code) return entry;
    }
    // Throwing keeps a missing category from being taken for one that has sent nothing.
    throw std::out_of_range{"no such access category"};
  }

  std::uint32_t successes() { return peerOf(activity()).sub("NWAPS_completions").u32("NWATC_success"); }

  void changeNetwork(const std::function<void(standins::radio::Network&)>& change) {
    // This is a copy. The change reaches the radio only when the network is put back.
    auto network = radio.network().value();
    change(network);
    radio.putNetwork(network);
  }

  Simulation simulation;
  AnalyticsNode node{simulation};
  standins::radio::VirtualRadio& radio = node.radio();
};

TEST_F(CountersOverTime, FollowLossLoadAndRate) {
  const auto healthy = growth().sub("NWAPS_completions");
  // The successes of ten seconds without faults are the measure for the rest of the test. With
  // 1500 of them, a loss of 20 percent must leave about 1200 and count about 300 as
  // unacknowledged.
  const auto offered = healthy.u32("NWATC_success");
  EXPECT_GT(offered, 1000);
  EXPECT_EQ(healthy.u32("NWATC_noack") + healthy.u32("NWATC_expired") + healthy.u32("NWATC_nobuf"), 0);

  radio.setFault("Attic", {.loss = 20});
  const auto lossy = growth().sub("NWAPS_completions");
  EXPECT_NEAR(lossy.u32("NWATC_success"), offered * 0.8, 4);
  EXPECT_NEAR(lossy.u32("NWATC_noack"), offered * 0.2, 4);

  // The loss is taken away first, so that only the weak signal and the low rate act on the next
  // ten seconds.
  radio.setFault("Attic", {});
  changeNetwork([](auto& network) {
    network.signalStrength = -85;
    network.rate = 2;
  });
  const auto slow = growth().sub("NWAPS_completions");
  EXPECT_LT(slow.u32("NWATC_success"), offered / 2);
  // What the slow link cannot send is not lost from the count: it appears under nobuf, and both
  // together still make up the offered load.
  EXPECT_NEAR(slow.u32("NWATC_success") + slow.u32("NWATC_nobuf"), offered, 8);
  EXPECT_EQ(peerOf(activity()).i32("NWAPS_rssiValue"), -85);
}

TEST_F(CountersOverTime, StatesCountTheTimeBetweenChangesThatNobodyHasSampled) {
  const auto before = peerOf(activity());
  simulation.runFor(3s);
  // No query is made at this moment. The three seconds before the change must still be credited to
  // the old load, and the five after it to the new one.
  changeNetwork([](auto& network) { network.channelLoad = 60; });
  simulation.runFor(5s);
  const auto after = peerOf(activity());

  EXPECT_EQ(after.u32("NWAPS_obssCCA"), 60);
  // The load of 60 counts in the state named "63%". `ElementsAre` checks the order as well, which
  // here is that of the names as text.
  EXPECT_THAT(grownStates(after.subtracting(before).list("NWAPS_ccas")),
              testing::ElementsAre(testing::Pair("0%", 3000), testing::Pair("63%", 5000)));
}

TEST_F(CountersOverTime, AStallStopsItsOwnCategoryUntilTheRightCure) {
  constexpr int bestEffort = 3, video = 5;
  // The fault begins at the moment of joining, so after ten seconds the last success and the last
  // enqueue both lie exactly 10000 ms back. Best effort must go on sending meanwhile.
  radio.setFault("Attic", {.stalled = {AccessCategory::video}, .isCuredByReset = true});
  simulation.runFor(10s);
  const auto stalled = peerOf(activity());
  EXPECT_GT(category(stalled, bestEffort).u32("NWAPACTC_success"), 0);
  const auto queue = category(stalled, video);
  EXPECT_EQ(queue.u32("NWAPACTC_success"), 0);
  EXPECT_EQ(queue.u32("NWAPACTC_durSinceLastSuccessfulComp"), 10'000);
  EXPECT_EQ(queue.u32("NWAPACTC_durSinceLastEnqueueAtLastCheck"), 10'000);
  EXPECT_GT(queue.u32("NWAPACTC_qeuedPackets"), 0);
  EXPECT_GT(queue.u32("NWAPACTC_expiredComp"), 0);

  const auto before = successes();
  radio.reset();
  // This is still within the reset. An equal count shows two things at once: sending has paused,
  // and the counters have not started again from zero.
  simulation.runFor(400ms);
  EXPECT_EQ(successes(), before) << "nothing is sent during the reset, and nothing is forgotten";
  simulation.runFor(1s);
  const auto cured = activity();
  EXPECT_GT(category(peerOf(cured), video).u32("NWAPACTC_success"), 0);
  EXPECT_EQ(category(peerOf(cured), video).u32("NWAPACTC_durSinceLastSuccessfulComp"), 0);
  EXPECT_EQ(cured.sub("NWA_controllerStats").u32("NWACS_controllerResets"), 1);
}

TEST_F(CountersOverTime, AFaultyDriverGivesAnErrorWithoutReadingsAndTheDaemonRecovers) {
  // Each fault brings its own way to end it. Unplugging also loses the network, so that case has
  // to join again, while the refusals only need to stop.
  const struct {
    const char* name;
    std::function<void()> begin, end;
  } faults[] = {
      {"missing", [&] { radio.unplug(); },
       [&] {
         radio.plugIn();
         radio.join("Attic");
       }},
      {"busy", [&] { radio.refuse({.status = errors::busy}); }, [&] { radio.stopRefusing(); }},
      {"no samples", [&] { radio.refuse({.number = drvbus::statistics::sampleRequest}); },
       [&] { radio.stopRefusing(); }},
  };
  for (const auto& [name, begin, end] : faults) {
    SCOPED_TRACE(name);
    activity();
    begin();
    // The second attempt shows that the error persists while the fault lasts, and that a failed
    // query does not leave old readings for the next one.
    for (int attempt = 0; attempt < 2; ++attempt) {
      const auto [message, error] = query();
      EXPECT_EQ(error, ErrorCode::internalError);
      EXPECT_TRUE(!message || message->empty());
    }
    end();
    simulation.runFor(1s);  // The search that the fault has held up ends first.
    EXPECT_GT(growth().sub("NWAPS_completions").u32("NWATC_success"), 0);
  }
}

TEST_F(CountersOverTime, ARestartedDriverIsReadAnewAlsoByADaemonWithStoredChannels) {
  for (const bool restartsDaemon : {false, true}) {
    simulation.runFor(10min);
    // Ten minutes make this count far larger than what one second after the restart can give,
    // about 600 to 1. A result below a hundredth of it can only come from the restarted counters.
    const auto old = successes();
    // The daemon ends before the driver goes and starts after it is back, so it cannot have
    // noticed the change while running.
    if (restartsDaemon) node.terminateDaemon();
    radio.unplug();
    radio.plugIn();
    radio.join("Attic");
    if (restartsDaemon) node.startDaemon();
    simulation.runFor(1s);
    EXPECT_THAT(successes(), testing::AllOf(testing::Gt(0), testing::Lt(old / 100)));
  }
}

TEST_F(CountersOverTime, ChannelsThatAppearLaterAreFoundByOneRescanInThirtySeconds) {
  bool hasLatencies = false;
  int searches = 0;
  radio.script(drvbus::Request::legendQuery, radioport::Direction::get, [&](standins::radio::Call& call) {
    auto asked = loadPrefix<drvbus::morvane80211_ctp_legend_query_t>(call.input).value();
    // Only queries with an ending for the group are counted and altered. Renaming the subgroup
    // makes the radio find nothing, as if the driver did not have these channels yet.
    if (fixedFieldText(asked.subgroup.is) == "TxCompletion Latency" && asked.group.endsWith[0] != '\0') {
      ++searches;
      if (!hasLatencies) setFixedFieldText(asked.subgroup.is, "nothing");
    }
    // The input is replaced by the bytes of `asked`, which therefore has to live until the radio
    // has answered.
    call.input = bytesOf(asked);
    return answerLegendQuery(call);
  });
  EXPECT_EQ(query().error, ErrorCode::txLatencyBeMissing);
  // One search finds the channels at first, and the missing latencies cause a second one within
  // the same query.
  EXPECT_EQ(searches, 2);

  hasLatencies = true;
  // The channels exist now, but the last search is only 29 seconds old, so the query still reports
  // them missing. The other readings come with it. Two seconds later a new search is due, the
  // third in all.
  simulation.runFor(29s);
  const auto [partial, error] = query();
  EXPECT_EQ(error, ErrorCode::txLatencyBeMissing);
  EXPECT_FALSE(peerOf(partial.value()).list("NWAPS_ccas").empty());
  simulation.runFor(2s);
  EXPECT_FALSE(peerOf(activity()).list("NWAPS_txLatencyBEs").empty());
  EXPECT_EQ(searches, 3);
}

}  // namespace
}  // namespace radiostatd
