/*
 * Implements serial queues as labelled views of a lane, which runs the tasks. A top-level queue
 * gets a lane from the current process, while a queue with a target borrows its target's. Tasks
 * run inside a `Running` scope, which sets the thread's current queue and process, and `isCurrent`
 * and the deadlock check in `sync` read that state.
 */
#include "platform/queue/SerialQueue.h"

#include <exception>

#include "platform/base/Fatal.h"
#include "platform/queue/Condition.h"
#include "platform/queue/Process.h"

namespace platform {

struct SerialQueue::State {
  std::string label;
  Process& process;  // The process exists whenever the lane runs a task.
  std::shared_ptr<Lane> lane;
  // Null for a queue that has its own lane.
  std::shared_ptr<const State> target;

  /// Marks a queue as the current one of this thread while its task runs.
  class Running {
   public:
    explicit Running(const State& queue) : process_{queue.process}, outer_{std::exchange(current, &queue)} {}
    ~Running() { current = outer_; }

   private:
    Process::Scope process_;
    const State* outer_;
  };

  static inline thread_local const State* current = nullptr;
};

SerialQueue::SerialQueue(std::string label) {
  auto& process = Process::current();
  auto lane = process.makeLane(label);
  state_ = std::make_shared<State>(std::move(label), process, std::move(lane), nullptr);
}

SerialQueue::SerialQueue(std::string label, const SerialQueue& target)
    : state_{std::make_shared<State>(std::move(label), target.state_->process, target.state_->lane, target.state_)} {}

const std::string& SerialQueue::label() const { return state_->label; }

Lane& SerialQueue::lane() const { return *state_->lane; }

void SerialQueue::perform(const std::function<void()>& work) const {
  const State::Running running{*state_};
  work();
}

void SerialQueue::async(Task task) const {
  // The captured state keeps the queue and its lane alive until the task has run or is dropped.
  lane().post([state = state_, task = std::move(task)]() mutable {
    const State::Running running{*state};
    std::exchange(task, {})();  // The task's captures are destroyed on the queue, too.
  });
}

void SerialQueue::sync(Task work) const {
  // Lanes are compared, not queues, because two queues with one target share a thread and would
  // block each other just the same.
  if (State::current != nullptr && State::current->lane == state_->lane) {
    fatal("waiting for " + label() + " on its own thread");
  }
  struct Outcome {  // The outcome is shared, because the waiter's process may be killed.
    std::mutex mutex;
    Condition changed;
    bool isOver = false;
    std::exception_ptr error = std::make_exception_ptr(Ended{});  // The work replaces this if it runs.
  };
  const auto outcome = std::make_shared<Outcome>();
  // This deleter frees nothing. It runs when the last copy of `ending` goes, so the waiter wakes
  // both after the work and when a closed lane drops the task unrun.
  std::shared_ptr<Outcome> ending{outcome.get(), [outcome](Outcome*) {
                                    const std::lock_guard lock{outcome->mutex};
                                    outcome->isOver = true;
                                    outcome->changed.notifyAll();
                                  }};
  async([ending = std::move(ending), work = std::move(work)] {
    try {
      work();
      ending->error = nullptr;
    } catch (const Ended&) {
      // The lane must see `Ended` to stop; the waiter gets the one stored beforehand.
      throw;
    } catch (...) {
      ending->error = std::current_exception();
    }
  });
  std::unique_lock lock{outcome->mutex};
  outcome->changed.wait(lock, [&] { return outcome->isOver; });
  if (outcome->error) std::rethrow_exception(std::exchange(outcome->error, nullptr));
}

bool SerialQueue::isCurrent() const {
  for (const auto* queue = State::current; queue != nullptr; queue = queue->target.get()) {
    if (queue == state_.get()) return true;
  }
  return false;
}

void SerialQueue::assertCurrent(std::source_location where) const {
  if (!isCurrent()) fatal("not on the queue " + label(), where);
}

}  // namespace platform
