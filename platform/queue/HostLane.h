#pragma once

#include <atomic>
#include <thread>

#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>

#include "platform/queue/SerialQueue.h"

namespace platform {

/// A thread with an `io_context` that serves the tasks, timers, signals and sockets of one top-level queue.
class HostLane final : public Lane {
 public:
  struct Context : boost::asio::io_context {
    using io_context::shutdown;

    /// A forked child lacks the thread of this context, and would wait for ever for a lock that the thread has held.
    bool isInherited() const { return &World::host() != &maker; }
    bool isClosed() const { return isStopped || isInherited(); }

    std::atomic<bool> isStopped = false;
    const World& maker = World::host();
  };

  explicit HostLane(const std::string& label);
  ~HostLane() override;

  void post(Task task) override;
  std::unique_ptr<Alarm> alarm() override;

  void stop();
  /// Waits for the task that is running and drops the others.
  void finish();

  /// Descriptor and signal sources wait in the queue's context, and call their handler through `perform`.
  static const std::shared_ptr<Context>& contextOf(const SerialQueue& queue);
  static void perform(const SerialQueue& queue, const std::function<void()>& work) { queue.perform(work); }

 private:
  std::shared_ptr<Context> context_ = std::make_shared<Context>();
  std::thread thread_;
};

}  // namespace platform
