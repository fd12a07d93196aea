#include "platform/queue/Simulation.h"

#include <sched.h>

#include <algorithm>
#include <deque>
#include <map>
#include <random>
#include <thread>

#include "platform/base/Fatal.h"

namespace platform {
namespace {

/// A binary semaphore on which a thread waits for the permit to run. A simulation has only one permit.
class Permit {
 public:
  void give() {
    const std::lock_guard lock{mutex_};
    isGiven_ = true;
    given_.notify_one();
  }

  void take() {
    std::unique_lock lock{mutex_};
    given_.wait(lock, [&] { return std::exchange(isGiven_, false); });
  }

 private:
  std::mutex mutex_;
  std::condition_variable given_;
  bool isGiven_ = false;
};

/// Keeps this thread, and those that it starts, on one processor, where switching between them is far faster.
class Pinned {
 public:
  Pinned() {
    sched_getaffinity(0, sizeof before_, &before_);
    cpu_set_t one{};
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
  }
  ~Pinned() { sched_setaffinity(0, sizeof before_, &before_); }

 private:
  cpu_set_t before_{};
};

}  // namespace

/// The tasks of all lanes run on the one thread that holds the permit. A task that waits keeps its thread, and hands
/// the permit to an idle worker. Only the holder of the permit touches the scheduler, so nothing is locked.
class Simulation::Scheduler {
 public:
  // The number keeps alarms of equal time in the order in which they were set.
  using AlarmKey = std::pair<TimePoint, std::uint64_t>;

  /// A lane, or the test's own thread.
  struct Turn final : Lane, std::enable_shared_from_this<Turn> {
    explicit Turn(Scheduler* scheduler) : scheduler{scheduler} {}

    void post(Task task) override {
      if (isClosed) return;
      tasks.push_back(std::move(task));
      if (!isBusy) scheduler->makeReady(*this);
    }

    std::unique_ptr<Alarm> alarm() override { return std::make_unique<TurnAlarm>(shared_from_this()); }

    Scheduler* scheduler;  // A closed lane must not use it, because a queue may outlive the simulation.
    std::deque<Task> tasks;
    bool isBusy = false;  // A task has begun and not yet ended.
    bool isReady = false;
    bool isClosed = false;
    const void* awaited = nullptr;
    Permit permit;
  };

  explicit Scheduler(std::uint64_t seed) : random{~seed}, order_{seed} { test_->isBusy = true; }

  ~Scheduler() {
    isOver_ = true;
    for (auto& worker : workers_) {
      worker.permit.give();
      worker.thread.join();
    }
  }

  /// Gives up the permit until the running task is woken or the deadline has come.
  void sleep(TimePoint deadline, const void* awaited = nullptr) {
    const auto self = running_;
    if (self->isClosed) throw Ended{};
    const auto alarm = setAlarm(deadline, self, {});
    self->awaited = awaited;
    asleep_.push_back(self);
    idleWorker().permit.give();
    self->permit.take();
    running_ = self;
    std::erase(asleep_, self);
    cancelAlarm(alarm);
    if (self->isClosed) throw Ended{};
  }

  void wake(const void* awaited) {
    for (const auto& sleeper : asleep_) {
      if (sleeper->awaited == awaited) makeReady(*sleeper);
    }
  }

  bool runUntil(const std::function<bool()>& holds, TimePoint deadline) {
    if (running_ != test_) fatal("only the test's own thread runs the simulation");
    until_ = {holds, deadline};
    sleep(TimePoint::distantFuture());
    return !std::exchange(until_, std::nullopt)->hasTimedOut;
  }

  void close(std::span<const std::shared_ptr<Lane>> lanes) {
    if (exited_ == &Process::current()) exited_ = nullptr;
    for (const auto& lane : lanes) static_cast<Turn&>(*lane).isClosed = true;
    unwindClosedSleepers();
    std::vector<Task> dropped;  // They are destroyed last, because their destructors may post and cancel.
    for (const auto& lane : lanes) {
      auto& turn = static_cast<Turn&>(*lane);
      std::ranges::move(std::exchange(turn.tasks, {}), std::back_inserter(dropped));
    }
    std::erase_if(ready_, [](const auto& turn) { return turn->isClosed; });
    for (auto alarm = alarms_.begin(); alarm != alarms_.end();) {
      if (alarm->second.turn->isClosed) {
        dropped.push_back(std::move(alarms_.extract(alarm++).mapped().task));
      } else {
        ++alarm;
      }
    }
  }

  /// Kills `process` as soon as the running task has unwound, before anything else runs.
  void reap(Process& process) { exited_ = &process; }

  std::size_t pendingAlarms() const { return alarms_.size(); }

  TimePoint now = TimePoint{} + 1h;  // Machines have been up for a while.
  std::mt19937_64 random;
  Process* workerProcess = nullptr;  // It is current between tasks and in the conditions of `runUntil`.

 private:
  struct Due {
    std::shared_ptr<Turn> turn;
    Task task;  // Without a task, the alarm wakes the lane's sleeping task.
  };

  struct Until {
    std::function<bool()> holds;
    TimePoint deadline;
    bool hasTimedOut = false;
  };

  struct Worker {
    Permit permit;
    std::thread thread;
  };

  class TurnAlarm final : public Alarm {
   public:
    explicit TurnAlarm(std::shared_ptr<Turn> turn) : turn_{std::move(turn)} {}
    ~TurnAlarm() override {
      if (!turn_->isClosed) turn_->scheduler->cancelAlarm(key_);
    }

    void set(TimePoint deadline, Task task) override {
      if (!turn_->isClosed) key_ = turn_->scheduler->setAlarm(deadline, turn_, std::move(task));
    }

   private:
    std::shared_ptr<Turn> turn_;
    AlarmKey key_;
  };

  AlarmKey setAlarm(TimePoint deadline, std::shared_ptr<Turn> turn, Task task) {
    const AlarmKey key{deadline, ++alarmCount_};
    if (deadline != TimePoint::distantFuture()) alarms_.emplace(key, Due{std::move(turn), std::move(task)});
    return key;
  }

  void cancelAlarm(const AlarmKey& key) { const auto cancelled = alarms_.extract(key); }

  void makeReady(Turn& turn) {
    if (!std::exchange(turn.isReady, true)) ready_.push_back(turn.shared_from_this());
  }

  /// The task that fell asleep last is unwound first, because it may be using the stack of one that waits for it.
  void unwindClosedSleepers() {
    const auto self = running_;
    for (;;) {
      const auto last = std::find_if(asleep_.rbegin(), asleep_.rend(), [](const auto& turn) { return turn->isClosed; });
      if (last == asleep_.rend()) return;
      heir_ = &killer_;
      (*last)->permit.give();
      killer_.take();
      running_ = self;
    }
  }

  Worker& idleWorker() {
    if (idle_.empty()) {
      auto& worker = workers_.emplace_back();
      worker.thread = std::thread{[this, &worker] { work(worker); }};
      return worker;
    }
    auto* worker = idle_.back();
    idle_.pop_back();
    return *worker;
  }

  void work(Worker& self) {
    for (self.permit.take(); !isOver_; self.permit.take()) {
      auto& successor = runTasks();
      idle_.push_back(&self);
      successor.give();
    }
  }

  /// Runs tasks until another thread must go on, and returns that thread's semaphore.
  Permit& runTasks() {
    const Process::Scope scope{*workerProcess};
    for (;;) {
      if (heir_ != nullptr) return *std::exchange(heir_, nullptr);
      if (exited_ != nullptr) std::exchange(exited_, nullptr)->kill();
      const auto turn = next();
      if (turn->isBusy) return turn->permit;
      run(turn);
    }
  }

  void run(const std::shared_ptr<Turn>& turn) {
    running_ = turn;
    turn->isBusy = true;
    try {
      const auto task = std::move(turn->tasks.front());
      turn->tasks.pop_front();
      task();
    } catch (const Ended&) {  // The task's process has ended.
    }
    turn->isBusy = false;
    if (!turn->isClosed && !turn->tasks.empty()) makeReady(*turn);
  }

  /// Picks the lane that runs next. The clock moves only when no lane is ready.
  std::shared_ptr<Turn> next() {
    if (until_ && until_->holds()) return test_;
    const auto horizon = until_ ? until_->deadline : TimePoint::distantFuture();
    while (!alarms_.empty() && alarms_.begin()->first.first <= (ready_.empty() ? horizon : now)) ringFirstAlarm();
    if (ready_.empty()) {
      if (horizon == TimePoint::distantFuture()) fatal("every task of the simulation waits for ever");
      now = horizon;
      until_->hasTimedOut = true;
      return test_;
    }
    std::swap(ready_[order_() % ready_.size()], ready_.back());
    auto turn = std::move(ready_.back());
    ready_.pop_back();
    turn->isReady = false;
    return turn;
  }

  void ringFirstAlarm() {
    auto alarm = alarms_.extract(alarms_.begin());
    now = std::max(now, alarm.key().first);
    auto& [turn, task] = alarm.mapped();
    if (task) {
      turn->post(std::move(task));
    } else {
      makeReady(*turn);
    }
  }

  Pinned pinned_;
  std::mt19937_64 order_;
  const std::shared_ptr<Turn> test_ = std::make_shared<Turn>(this);
  std::shared_ptr<Turn> running_ = test_;
  std::vector<std::shared_ptr<Turn>> ready_;
  std::vector<std::shared_ptr<Turn>> asleep_;
  std::map<AlarmKey, Due> alarms_;
  std::uint64_t alarmCount_ = 0;
  std::optional<Until> until_;
  std::deque<Worker> workers_;
  std::vector<Worker*> idle_;
  Permit killer_;           // The thread that kills a process waits here for each of its tasks to unwind.
  Permit* heir_ = nullptr;  // This thread gets the permit when the running task has ended.
  Process* exited_ = nullptr;
  bool isOver_ = false;
};

Simulation::Simulation(std::uint64_t seed)
    : scheduler_{std::make_unique<Scheduler>(seed)},
      wallClockAtBoot_{std::chrono::sys_days{std::chrono::year{2026} / 1 / 1}} {
  testMachine_.emplace(*this, "test");
  testProcess_.emplace(*testMachine_, Process::Identity{"/test"});
  testScope_.emplace(*testProcess_);
  scheduler_->workerProcess = &*testProcess_;
}

Simulation::~Simulation() {
  testProcess_->kill();
  releaseSingletons();
  testScope_.reset();
  testProcess_.reset();
  testMachine_.reset();
  releaseSingletons();  // The last destructors may have made new ones.
}

bool Simulation::runUntil(const std::function<bool()>& holds, TimeInterval limit) {
  return scheduler_->runUntil(holds, now() + limit);
}

void Simulation::runFor(TimeInterval interval) {
  runUntil([] { return false; }, interval);
}

std::size_t Simulation::pendingAlarms() const { return scheduler_->pendingAlarms(); }

TimePoint Simulation::now() { return scheduler_->now; }

std::chrono::system_clock::time_point Simulation::wallClock() {
  return wallClockAtBoot_ + std::chrono::nanoseconds{now().nanoseconds};
}

void Simulation::setWallClock(std::chrono::system_clock::time_point time) { wallClockAtBoot_ += time - wallClock(); }

void Simulation::fillRandom(MutableBytes bytes) {
  for (auto& byte : bytes) byte = static_cast<std::uint8_t>(scheduler_->random());
}

std::shared_ptr<Lane> Simulation::makeLane(const std::string&) {
  return std::make_shared<Scheduler::Turn>(scheduler_.get());
}

void Simulation::close(std::span<const std::shared_ptr<Lane>> lanes) { scheduler_->close(lanes); }

void Simulation::wait(std::condition_variable& condition, std::unique_lock<std::mutex>& lock, TimePoint deadline) {
  lock.unlock();
  scheduler_->sleep(deadline, &condition);
  lock.lock();
}

void Simulation::notify(std::condition_variable& condition) { scheduler_->wake(&condition); }

void Simulation::reap(Process& process) { scheduler_->reap(process); }

}  // namespace platform
