#pragma once

#include <optional>

#include "platform/queue/Condition.h"

namespace platform {

/// Calls `start` with a handler, and blocks until another thread has given that handler a `T`. Returns none if `limit`
/// passes first. The handler may still be called after that, so the work must not refer to the caller's stack.
///
///     const auto sum = waitForResult<int>(15s, [&](auto done) { calculator.add(1, 2, done); });
template <class T>
std::optional<T> waitForResult(TimeInterval limit, const auto& start) {
  struct Shared {
    std::mutex mutex;
    Condition arrived;
    std::optional<T> result;
  };
  const auto deadline = now() + limit;
  const auto shared = std::make_shared<Shared>();
  start([shared](T result) {
    const std::lock_guard lock{shared->mutex};
    shared->result.emplace(std::move(result));
    shared->arrived.notifyAll();
  });
  std::unique_lock lock{shared->mutex};
  shared->arrived.waitUntil(lock, deadline, [&] { return shared->result.has_value(); });
  return std::move(shared->result);
}

/// This form waits without a time limit.
template <class T>
T waitForResult(const auto& start) {
  return *waitForResult<T>(TimeInterval::never(), start);
}

}  // namespace platform
