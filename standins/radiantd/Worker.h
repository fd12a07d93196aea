#pragma once

#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// A thread that does blocking jobs for the daemon's queue, one after the other.
class Worker {
 public:
  Worker(const std::string& name, SerialQueue daemonQueue)
      : queue{"morvanesys.radiantd." + name}, daemonQueue_{std::move(daemonQueue)} {}

  /// Runs `job` on the worker, and then `done` with its result on the daemon's queue.
  template <class Job, class Done>
  void run(Job job, Done done) {
    ++backlog_;
    queue.async([this, job = std::move(job), done = std::move(done)]() mutable {
      daemonQueue_.async([this, result = job(), done = std::move(done)]() mutable {
        --backlog_;
        done(std::move(result));
      });
    });
  }

  /// A worker that is this far behind must be given no more of what clients ask for.
  bool isSwamped() const { return backlog_ >= largestBacklog; }

  const SerialQueue queue;

 private:
  static constexpr int largestBacklog = 1024;

  const SerialQueue daemonQueue_;
  int backlog_ = 0;
};

}  // namespace standins::radiantd
