#pragma once

#include <optional>

#include "platform/queue/Condition.h"

namespace platform {

/// Calls `start` with a handler, and blocks without a time limit until that has been given a `T` on another thread.
///
///     const auto sum = waitForResult<int>([&](auto done) { calculator.add(1, 2, done); });
template <class T>
T waitForResult(const auto& start) {
  struct Shared {
    std::mutex mutex;
    Condition arrived;
    std::optional<T> result;
  };
  const auto shared = std::make_shared<Shared>();
  start([shared](T result) {
    const std::lock_guard lock{shared->mutex};
    shared->result.emplace(std::move(result));
    shared->arrived.notifyAll();
  });
  std::unique_lock lock{shared->mutex};
  shared->arrived.wait(lock, [&] { return shared->result.has_value(); });
  return *std::move(shared->result);
}

}  // namespace platform
