/*
 * Tests queues, timers and signal sources in both worlds, and descriptor sources, the deadlock
 * check and forking on the host alone. Handlers record numbers in a `Trace` from their queue, and
 * the test's thread waits for a count of them and compares the whole list, so a missing, extra or
 * misplaced call shows.
 */
#include "platform/queue/SerialQueue.h"

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include <gmock/gmock.h>

#include "platform/queue/Condition.h"
#include "platform/queue/DescriptorSource.h"
#include "platform/queue/SignalSource.h"
#include "platform/queue/Simulation.h"
#include "platform/queue/Timer.h"

namespace platform {
namespace {

using testing::ElementsAre;

/// What happened on other queues, and a way to wait for it in either world.
class Trace {
 public:
  void add(int step) {
    const std::lock_guard lock{mutex_};
    steps_.push_back(step);
    changed_.notifyAll();
  }

  // After 20 seconds this returns whatever has arrived, so a missing step fails the comparison
  // instead of blocking the test.
  std::vector<int> after(std::size_t count) {
    std::unique_lock lock{mutex_};
    changed_.waitUntil(lock, now() + 20s, [&] { return steps_.size() >= count; });
    return steps_;
  }

 private:
  std::mutex mutex_;
  Condition changed_;
  std::vector<int> steps_;
};

/// Queues and timers must behave alike on the host and in the simulation.
struct EitherWorld : testing::TestWithParam<bool> {
  // The order of the members matters. The simulation comes before what looks up the current world,
  // and the scope before the queue, which belongs to the current process. In reverse, the process
  // is killed before the trace that its tasks use is destroyed.
  std::unique_ptr<Simulation> simulation = GetParam() ? std::make_unique<Simulation>() : nullptr;
  Trace trace;
  Machine machine{World::current(), "machine"};
  Process process{machine, {"/bin/program"}};
  Process::Scope scope{process};
  SerialQueue queue{"queue"};
};
INSTANTIATE_TEST_SUITE_P(, EitherWorld, testing::Bool(), [](auto& info) { return info.param ? "Simulated" : "Live"; });

TEST_P(EitherWorld, TasksRunInOrderAndNeverInsideTheCall) {
  queue.async([&] {
    // The task is queued first but records 3 last: neither the call nor the sleep may let it in
    // before 2.
    queue.async([&, held = std::make_unique<int>(3)] { trace.add(*held); });
    trace.add(1);
    sleepFor(1ms);
    trace.add(2);
  });
  EXPECT_THAT(trace.after(3), ElementsAre(1, 2, 3));
}

TEST_P(EitherWorld, WorkOfAQueueIsAlsoWorkOfItsTarget) {
  const SerialQueue inner{"inner", queue};
  const auto where = [&] { return std::tuple{inner.isCurrent(), queue.isCurrent(), &Process::current() == &process}; };
  EXPECT_EQ(inner.runAndWait(where), std::tuple(true, true, true));
  // Being current passes from a queue to its target, not the other way round.
  EXPECT_EQ(queue.runAndWait(where), std::tuple(false, true, true));
  EXPECT_FALSE(queue.isCurrent());
  EXPECT_THROW(queue.runAndWait([] { throw std::range_error{"passed on"}; }), std::range_error);
}

TEST_P(EitherWorld, WorkOutlivesTheLastHandleOfItsQueue) {
  SerialQueue{"temporary"}.async([&] { trace.add(1); });
  Timer::scheduleOneShot(2ms, SerialQueue{"temporary"}, [&] { trace.add(1); });
  EXPECT_THAT(trace.after(2), ElementsAre(1, 1));
}

TEST_P(EitherWorld, ATimerReleasedWhileItsFiringWaitsDoesNotFire) {
  queue.async([&] {
    // The timer falls due after 1 ms, while this task holds the thread until 5 ms. Its firing can
    // only wait, and the end of the block releases it, so -1 must not appear before the 1.
    const Timer due{1ms, queue, [&] { trace.add(-1); }};
    sleepFor(5ms);
    Timer::scheduleOneShot(1ms, queue, [&] { trace.add(1); });
  });
  EXPECT_THAT(trace.after(1), ElementsAre(1));
}

TEST_P(EitherWorld, ARepeatingTimerMayReleaseItself) {
  Timer timer;
  int firings = 0;
  const auto start = now();
  queue.runAndWait([&] {
    timer = Timer{1ms, queue, 1ms, [&] {
                    // The first firing may come no earlier than 1 ms after the start, the third no
                    // earlier than 3 ms.
                    EXPECT_GE(now() - start, 1ms * ++firings);
                    if (firings < 3) return;
                    timer = {};
                    // The handler goes on using its captures after it has released its own timer.
                    // The delay of 5 ms leaves room for further firings, which would raise the
                    // recorded number above 3.
                    Timer::scheduleOneShot(5ms, queue, [&] { trace.add(firings); });
                  }};
  });
  EXPECT_THAT(trace.after(1), ElementsAre(3));
}

TEST_P(EitherWorld, ASignalBecomesATask) {
  SignalSource source{Signal::terminate, queue, [&] { trace.add(queue.isCurrent()); }};
  GetParam() ? SignalSource::send(Signal::terminate, process) : void(std::raise(SIGTERM) + std::raise(SIGHUP));
  // The simulation sends one signal; the host raises two, and both must arrive as `terminate`.
  const std::vector<int> onTheQueue(GetParam() ? 1 : 2, true);
  EXPECT_EQ(trace.after(onTheQueue.size()), onTheQueue);
  queue.runAndWait([&] { source = {}; });
}

TEST_P(EitherWorld, KillingAProcessDropsItsWork) {
  const auto held = std::make_shared<int>();
  Timer::scheduleOneShot(1h, queue, [held] {});
  process.kill();
  queue.async([held] {});
  // A count of 1 shows that the pending timer and the task posted after the kill have both let go
  // of their captures.
  EXPECT_EQ(held.use_count(), 1);
}

TEST(DescriptorSource, CallsForAsLongAsThereIsSomethingToRead) {
  int pair[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, pair), 0);
  ASSERT_EQ(write(pair[1], "\1\2\3", 3), 3);
  Trace trace;
  const SerialQueue queue{"reader"};
  DescriptorSource source;
  queue.runAndWait([&] {
    source = {pair[0], DescriptorSource::Direction::read, queue, [&] {
                char byte = 0;
                EXPECT_EQ(read(pair[0], &byte, 1), 1);
                // The third byte stays unread, so the descriptor is still ready when the source is
                // released within its own handler.
                if (byte == 2) source = {};
                trace.add(byte);
              }};
  });
  trace.after(2);
  // This round trip waits for the handler to finish and gives a wrong third call the chance to
  // show up.
  queue.runAndWait([] {});
  EXPECT_THAT(trace.after(2), ElementsAre(1, 2));
  for (const int descriptor : pair) close(descriptor);
}

TEST(SerialQueueDeathTest, WaitingForOnesOwnThreadEndsTheProcess) {
  // Other threads may be running, so the child starts the test program afresh instead of
  // continuing from a bare fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto deadlock = [] {
    const SerialQueue target{"target"};
    const SerialQueue one{"one", target};
    // `other` and `one` share the thread of `target`, so the inner wait could never end.
    one.runAndWait([&] { SerialQueue{"other", target}.runAndWait([] {}); });
  };
  EXPECT_DEATH(deadlock(), "waiting for other on its own thread");
}

TEST(HostProcess, AForkedChildIsAnotherAndLeavesItsParentsConnectionsAndQueuesAlone) {
  const auto& parent = Process::current();
  const SerialQueue queue{"parent"};
  const auto statusOfChild = [&] {
    const auto child = fork();
    if (child == 0) {
      const auto held = std::make_shared<int>();
      // The child has no thread to run this task, so it must be dropped at once, which brings the
      // count back to 1.
      queue.async([held] {});
      _exit(parent.hasEnded() && !Process::current().hasEnded() && held.use_count() == 1 ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    return status;
  };
  EXPECT_EQ(statusOfChild(), 0);
  // Here the fork happens inside a task, where the parent's process is the thread's current one
  // and must be replaced in the child.
  EXPECT_EQ(queue.runAndWait(statusOfChild), 0);
  EXPECT_FALSE(parent.hasEnded());
}

}  // namespace
}  // namespace platform
