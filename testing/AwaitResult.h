#pragma once

#include <optional>

#include "platform/queue/Simulation.h"

namespace platform {

/// Calls `start` with a handler, and runs the simulation until the handler has been given a `T`. Throws if it never is.
///
///     const auto state = awaitResult<Result<State>>(simulation, [&](auto done) { client.queryState(done); });
template <class T>
T awaitResult(Simulation& simulation, const auto& start) {
  const auto result = std::make_shared<std::optional<T>>();
  start([result](T value) { result->emplace(std::move(value)); });
  simulation.runUntil([&] { return result->has_value(); });
  return std::move(*result).value();
}

}  // namespace platform
