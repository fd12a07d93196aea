#pragma once

#include <optional>
#include <source_location>
#include <string>

#include "platform/queue/World.h"

namespace platform {

/// Runs tasks one at a time, in order, as work of the process that made it. Copies are the same queue, and any thread
/// may use one. A task that has been handed over runs unless that process ends first.
class SerialQueue {
 public:
  /// Makes a queue with a thread, so tasks may block. Throws `std::runtime_error` if no thread or descriptor is left.
  explicit SerialQueue(std::string label);
  /// Makes a queue that shares the thread of `target`.
  SerialQueue(std::string label, const SerialQueue& target);

  const std::string& label() const;

  /// Runs `task` later, also when called on this queue.
  void async(Task task) const;

  /// Runs `work` on this queue and gives its result or rethrows its error. The caller must be on another thread.
  template <class F>
  auto runAndWait(F work) const {
    using Result = std::invoke_result_t<F&>;
    if constexpr (std::is_void_v<Result>) {
      sync(std::ref(work));
    } else {
      std::optional<Result> result;
      sync([&] { result.emplace(work()); });
      return *std::move(result);
    }
  }

  /// Tells whether the running task belongs to this queue or to one that targets it.
  bool isCurrent() const;
  void assertCurrent(std::source_location where = std::source_location::current()) const;

  bool operator==(const SerialQueue&) const = default;

 private:
  friend class Timer;
  friend class HostLane;
  struct State;

  void sync(Task work) const;
  Lane& lane() const;
  /// Does `work` at once as a task of this queue. The caller must already be on the queue's lane.
  void perform(const std::function<void()>& work) const;

  std::shared_ptr<const State> state_;
};

}  // namespace platform
