#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <span>
#include <string>

#include "platform/base/Bytes.h"
#include "platform/base/UniqueFunction.h"
#include "platform/queue/Singletons.h"
#include "platform/queue/Time.h"

namespace platform {

class Process;

using Task = UniqueFunction<void()>;

/// This exception unwinds a task whose process has ended. It is no `std::exception`, and `catch (...)` must rethrow it.
struct Ended {};

/// Posts one task to its lane at a set time. Destroying it cancels.
struct Alarm {
  virtual ~Alarm() = default;
  virtual void set(TimePoint deadline, Task task) = 0;
};

/// Runs the tasks of one top-level queue, one by one: on a thread of the host, or when the simulation schedules them. A
/// closed lane drops its tasks.
struct Lane {
  virtual ~Lane() = default;
  virtual void post(Task task) = 0;
  virtual std::unique_ptr<Alarm> alarm() = 0;
};

/// The clocks, random numbers and threads of either the host or a simulation. Only `platform/` uses this interface.
class World : public Singletons {
 public:
  virtual ~World() = default;

  static World& current();
  static World& host();

  /// A service that has sockets or files on the host asks this once, to choose its back end.
  virtual bool isSimulated() const = 0;

  virtual TimePoint now() = 0;
  virtual std::chrono::system_clock::time_point wallClock() = 0;
  virtual void fillRandom(MutableBytes bytes) = 0;

  virtual std::shared_ptr<Lane> makeLane(const std::string& label) = 0;
  /// Ends the tasks that have begun and drops those that have not.
  virtual void close(std::span<const std::shared_ptr<Lane>> lanes) = 0;

  /// Waits like `std::condition_variable::wait_until`, and may likewise return early.
  virtual void wait(std::condition_variable& condition, std::unique_lock<std::mutex>& lock, TimePoint deadline) = 0;
  virtual void notify(std::condition_variable& condition) = 0;

  /// Removes a process that has exited: at once on the host, when its task has unwound in the simulation.
  virtual void reap(Process& process) = 0;
};

}  // namespace platform
