/*
 * Checks the simulation together with the timers, signals and waits that run on it: that a seed
 * fixes the order of a run, how late repeats are merged, how a killed process unwinds, and how the
 * two clocks relate. The tests run on the simulation's own test process, so time stands still in
 * them except during `runFor`, `runUntil` and other waits. The `Daemon` tests add a second process
 * with two queues.
 */
#include "platform/queue/Simulation.h"

#include <gmock/gmock.h>

#include "platform/queue/Condition.h"
#include "platform/queue/Random.h"
#include "platform/queue/SignalSource.h"
#include "platform/queue/Timer.h"
#include "platform/queue/WaitForResult.h"

namespace platform {
namespace {

using testing::ElementsAre;

/// A thousand timers on ten queues, many due at once, some of which wait.
std::vector<std::pair<TimePoint, int>> crowdedRun(std::uint64_t seed) {
  Simulation simulation{seed};
  std::vector<std::pair<TimePoint, int>> trace;
  std::vector<SerialQueue> queues;
  while (queues.size() < 10) queues.emplace_back("queue");
  for (int number = 0; number < 1000; ++number) {
    // The delays take only 20 values, so about 50 timers share each millisecond and the seeded
    // choice among ready queues matters.
    Timer::scheduleOneShot(1ms * (randomInFullRange<std::uint8_t>() % 20), queues[number % 10], [&, number] {
      if (number % 7 == 0) sleepFor(1us * randomInFullRange<std::uint8_t>());
      trace.emplace_back(now(), number);
    });
  }
  // This is ample: the longest delay is 19 ms, and a queue sleeps at most 15 times for up to 255
  // µs.
  simulation.runFor(1s);
  return trace;
}

TEST(Simulation, TheSeedDecidesTheRun) {
  const auto run = crowdedRun(7);
  EXPECT_EQ(run.size(), 1000);
  EXPECT_EQ(crowdedRun(7), run);
  EXPECT_NE(crowdedRun(8), run);
}

TEST(Simulation, RepeatsKeepTheirGridAndMissedOnesBecomeOne) {
  Simulation simulation;
  const auto start = now();
  const SerialQueue queue{"queue"};
  std::vector<std::int64_t> seconds;
  // Its deadline is `distantFuture()`, for which no alarm is set.
  const Timer never{TimeInterval::never(), queue, [] { FAIL(); }};
  const Timer timer{5s, queue, 5s, [&] { seconds.push_back((now() - start).seconds()); }};
  Timer::scheduleOneShot(9s, queue, [] { sleepFor(13s); });

  simulation.runFor(30s);
  // The one-shot holds the queue from 9 s to 22 s, so the repeat due at 10 s runs at 22 s and
  // stands for those of 15 s and 20 s too. The next one returns to the grid at 25 s.
  EXPECT_THAT(seconds, ElementsAre(5, 22, 25, 30));
  EXPECT_TRUE(simulation.runUntil([&] { return seconds.size() == 5; }));
  EXPECT_EQ(now() - start, 35s);
  EXPECT_FALSE(simulation.runUntil([] { return false; }, 1s));
  EXPECT_EQ(now() - start, 36s);
}

struct Daemon : testing::Test {
  /// Tells when it is destroyed.
  std::shared_ptr<void> witness(std::string name) {
    // A shared pointer calls its deleter even when it holds null, so the name is recorded when the
    // last copy goes.
    return {nullptr, [this, name](void*) { gone.push_back(name); }};
  }

  // Declared first and so destroyed last, because witnesses may write to it while the other
  // members are torn down.
  std::vector<std::string> gone;
  Simulation simulation;
  Machine machine{simulation, "machine"};
  Process process{machine, {"/bin/daemon"}};
  SerialQueue first = process.run([] { return SerialQueue{"first"}; });
  SerialQueue second = process.run([] { return SerialQueue{"second"}; });
};

TEST_F(Daemon, KillingUnwindsTheTasksThatWaitBeforeAnythingElseGoes) {
  process.keep(witness("main's object"));
  first.async([&] {
    const auto outer = witness("waiter");
    second.runAndWait([&] {
      const auto inner = witness("sleeper");
      sleepFor(1h);
    });
    // Not reached, because the kill unwinds this task out of its wait.
    FAIL();
  });
  Timer::scheduleOneShot(1s, SerialQueue{"killer"}, [&] { process.kill(); });

  simulation.runFor(2h);
  // The inner task fell asleep last, so it is unwound first.
  EXPECT_THAT(gone, ElementsAre("sleeper", "waiter", "main's object"));
  EXPECT_EQ(process.exitStatus(), 137);
  // The hour-long sleep cancels its alarm on waking, before it throws `Ended`.
  EXPECT_EQ(simulation.pendingAlarms(), 0);
}

TEST_F(Daemon, NothingOfAProcessRunsAfterItsExit) {
  first.async([&] {
    // Already queued when the process exits, and still it must not run.
    second.async([] { FAIL(); });
    Process::current().exit(3);
  });
  simulation.settle();
  EXPECT_EQ(process.exitStatus(), 3);
}

TEST_F(Daemon, ASignalWithoutASourceEndsIt) {
  // The source is a temporary that dies with this statement, so `send` finds only an expired
  // entry.
  process.run([&] { SignalSource{Signal::terminate, first, [] { FAIL(); }}; });
  SignalSource::send(Signal::terminate, process);
  EXPECT_EQ(process.exitStatus(), 143);
}

TEST(Simulation, TheWallClockJumpsWithoutMovingTheMonotonicClock) {
  Simulation simulation;
  const auto start = now();
  const auto yesterday = wallClock() - 24h;
  simulation.setWallClock(yesterday);
  simulation.runFor(5s);
  EXPECT_EQ(wallClock(), yesterday + 5s);
  EXPECT_EQ(now(), start + 5s);
}

TEST(WaitForResult, GivesUpAtItsLimitAndToleratesALateResult) {
  Simulation simulation;
  const SerialQueue queue{"worker"};
  const auto answerAfter = [&](TimeInterval delay) {
    return waitForResult<int>(15s, [&](auto done) { Timer::scheduleOneShot(delay, queue, [done] { done(7); }); });
  };
  const auto start = now();
  EXPECT_EQ(answerAfter(20s), std::nullopt);
  EXPECT_EQ(now(), start + 15s);
  // This wait lasts from 15 s to 29 s, so the first call's late result arrives during it, at 20 s.
  EXPECT_EQ(answerAfter(14s), 7);
}

}  // namespace
}  // namespace platform
