#pragma once

#include <functional>
#include <memory>

#include "platform/queue/Process.h"

namespace platform {

/// A world with virtual time, in which one task runs at a time, in an order that the seed decides. The same seed gives
/// the same run. The thread that makes the simulation becomes one of its processes, so a test can use queues and timers
/// at once; time moves only while that thread waits. Destroy machines and processes before the simulation.
///
///     Simulation simulation{seed};
///     Machine alice{simulation, "alice"};
///     Process daemon{alice, {"/usr/libexec/peerlinkd"}};
///     daemon.run([] { ... });
///     simulation.runUntil([&] { return found; }, 10s);
class Simulation final : public World {
 public:
  explicit Simulation(std::uint64_t seed = 1);
  ~Simulation() override;

  /// Runs tasks until `holds` is true, which is checked after each task. Returns false if `limit` passed first.
  bool runUntil(const std::function<bool()>& holds, TimeInterval limit = 60s);
  /// Lets that much time pass and runs all that is due by then.
  void runFor(TimeInterval interval);
  /// Runs all that can run without time passing.
  void settle() { runFor(0s); }

  /// Counts the armed timers and the waits with a deadline, in all processes.
  std::size_t pendingAlarms() const;

  /// Makes the calendar time of all machines jump to `time`, from where it runs on. `now()` and timers are not
  /// affected. A simulation begins on 2026-01-01.
  void setWallClock(std::chrono::system_clock::time_point time);

  bool isSimulated() const override { return true; }
  TimePoint now() override;
  std::chrono::system_clock::time_point wallClock() override;
  void fillRandom(MutableBytes bytes) override;
  std::shared_ptr<Lane> makeLane(const std::string& label) override;
  void close(std::span<const std::shared_ptr<Lane>> lanes) override;
  void wait(std::condition_variable& condition, std::unique_lock<std::mutex>& lock, TimePoint deadline) override;
  void notify(std::condition_variable& condition) override;
  void reap(Process& process) override;

 private:
  class Scheduler;

  std::unique_ptr<Scheduler> scheduler_;
  std::chrono::system_clock::time_point wallClockAtBoot_;
  std::optional<Machine> testMachine_;
  std::optional<Process> testProcess_;
  std::optional<Process::Scope> testScope_;
};

}  // namespace platform
