#pragma once

#include "platform/queue/Time.h"

namespace radiostat {

/// The present as the timestamp fields of metric messages hold it, in milliseconds since 1970.
inline std::uint64_t getTelemTimestamp() {
  return static_cast<std::uint64_t>(platform::wallClock().time_since_epoch() / std::chrono::milliseconds{1});
}

}  // namespace radiostat
