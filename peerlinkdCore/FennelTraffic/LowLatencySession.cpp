#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"

#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void LowLatencySession::complete(FennelStatistics::LowLatencyStatistics& statistics) const {
  auto& facts = statistics.configuration;
  facts.infraDisconnectedByPolicyCount = infraDisconnectedByPolicyCount;
  facts.infraDisconnectedFailureCount -= infraDisconnectedByPolicyCount;
  facts.skipSteeringCountDiffSSID = infraDisconnectedByPolicyCount;
  if (sameSSID) {
    facts.sameSSID = *sameSSID;
  } else {
    interfaceLogger.logError("Cannot set same SSID for low latency statistics, same SSID value is unknown");
  }
  if (start) {
    facts.sessionDuration = platform::now() - *start;
  } else {
    interfaceLogger.logError("Cannot set session duration for low latency statistics, session start time is unknown");
  }
}

void LowLatencySession::complete(platform::Dictionary& statistics) const {
  constexpr auto durationKey = "LL_STATS_SESSION_DURATION";
  constexpr auto failuresKey = "LL_STATS_INFRA_DISCONNECTED_FAILURE_COUNT";
  statistics.remove(durationKey);
  if (start) statistics.set(durationKey, (platform::now() - *start).seconds());
  statistics.set("LL_STATS_INFRA_DISCONNECTED_POLICY_COUNT", infraDisconnectedByPolicyCount);
  if (const auto failures = statistics[failuresKey].integer<std::int64_t>()) {
    statistics.set(failuresKey, *failures - infraDisconnectedByPolicyCount);
  }
  statistics.set("LL_STATS_SKIP_STEERING_COUNT_DIFFSSID", infraDisconnectedByPolicyCount);
  if (sameSSID) statistics.set("LL_STATS_SAME_SSID", *sameSSID);
}

}  // namespace peerlink
