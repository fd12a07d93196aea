#pragma once

#include "PeerFabric/Base.h"

namespace platform {
class Dictionary;
}

namespace peerlink {

namespace FennelStatistics {
struct LowLatencyStatistics;
}

/// What only the daemon knows about the latest low-latency session. It outlasts the session, because the driver reports
/// its statistics afterwards.
struct LowLatencySession {
  std::optional<TimePoint> start;
  std::int64_t infraDisconnectedByPolicyCount = 0;
  std::optional<bool> sameSSID;

  void begin() { *this = {.start = platform::now()}; }

  /// The driver counts every loss of the infrastructure network as a failure. Both take out those that the daemon has
  /// caused, and add what the driver cannot know.
  void complete(FennelStatistics::LowLatencyStatistics& statistics) const;
  void complete(platform::Dictionary& statistics) const;
};

}  // namespace peerlink
