#pragma once

#include <cstdint>
#include <optional>

#include "platform/queue/Time.h"

namespace platform {

struct ResourceUsage {
  std::uint64_t residentBytes = 0;
  std::uint64_t peakResidentBytes = 0;
  TimeInterval processorTime;  ///< In user and kernel mode together.
  std::uint64_t bytesWrittenToStorage = 0;
};

/// What the current process has used since it started. None when the kernel does not say, and in a simulation, where
/// the host's figures would make two runs of one seed differ.
std::optional<ResourceUsage> ownResourceUsage();

}  // namespace platform
