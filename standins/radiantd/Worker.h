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
    queue.async([daemonQueue = daemonQueue_, job = std::move(job), done = std::move(done)]() mutable {
      daemonQueue.async([result = job(), done = std::move(done)]() mutable { done(std::move(result)); });
    });
  }

  const SerialQueue queue;

 private:
  const SerialQueue daemonQueue_;
};

}  // namespace standins::radiantd
