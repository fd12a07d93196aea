#pragma once

#include <gtest/gtest.h>

#include "platform/queue/Process.h"
#include "platform/queue/Random.h"

/// Returns the seeds for a scenario: the first `count`, or as many as MORVANE_SEEDS says for a long run by hand.
inline auto seeds(std::uint64_t count) {
  const auto wanted = platform::Process::current().environment("MORVANE_SEEDS");
  return testing::Range<std::uint64_t>(0, wanted ? std::stoull(*wanted) : count);
}

/// In a simulation, the seed decides what this and `anyOf` draw.
inline std::size_t randomBelow(std::size_t limit) { return platform::randomInFullRange<std::uint32_t>() % limit; }

auto& anyOf(auto& range) { return *std::next(std::begin(range), randomBelow(std::size(range))); }
