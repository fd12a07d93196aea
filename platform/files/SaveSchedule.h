#pragma once

#include <vector>

#include "platform/queue/Timer.h"

namespace platform {

/// Decides when a program's state is written, so that a burst of requests costs few writes and does not hold up other
/// clients, and writes again what a full disk has refused. It belongs to its queue.
class SaveSchedule {
 public:
  using Task = UniqueFunction<void(bool isOnDisk)>;

  /// `write` writes the whole state. It gives false when it has failed, and is then called again after a pause: what
  /// clients have been told would otherwise be lost with the process, long after the disk has room again.
  SaveSchedule(SerialQueue queue, std::function<bool()> write) : queue_{std::move(queue)}, write_{std::move(write)} {}

  /// Writes before it returns.
  void saveNow();
  /// Has the state written after the requests that have already been read, and 100 ms after the last write.
  void saveSoon();
  /// Calls `task` once all changes so far are on disk, which is at once if none is waiting. What `task` tells a client
  /// is then not undone when the daemon is killed. It gets false when the last write has failed.
  void whenSaved(Task task);

 private:
  enum class State {
    saved,
    due,     ///< Changes wait for the next write.
    failed,  ///< The last write has failed, and no changes have come since.
  };

  const SerialQueue queue_;
  const std::function<bool()> write_;
  State state_ = State::saved;
  Timer nextWrite_;  ///< It runs unless all is saved.
  TimePoint earliestWrite_;
  std::vector<Task> waiting_;  ///< These wait for the write that is due.
};

}  // namespace platform
