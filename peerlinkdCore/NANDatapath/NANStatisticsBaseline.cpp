/*
 * Reports data session statistics relative to a baseline, which the first report sets and each
 * reset notification reads anew.
 */
#include "peerlinkdCore/NANDatapath/NANStatisticsBaseline.h"

#include "PeerFabric/ClientBridging/WiFiAwareDataSessionStatistics.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {

auto NANStatisticsBaseline::report(const WiFiAddress& peerDataAddress) -> Report {
  auto report = driver_.dataSessionStatistics(peerDataAddress);
  peerDataAddress_ = peerDataAddress;
  // The baseline does not move with later reports: if a counter stands at 100, 150 and 180, the
  // reports give 100, 50 and 80.
  if (recentDataSessionStatisticsReport_) {
    WiFiAwareDataSessionStatistics::subtract(report, *recentDataSessionStatisticsReport_);
    return report;
  }
  recentDataSessionStatisticsReport_ = report;
  // Observing starts only once there is a baseline to replace.
  resetObserver_ = {resetNotification, nanMain(), [this] { resetStatisticsBaseline(); }};
  if (!resetObserver_.isValid()) {
    engineLogger.logError("Failed to start monitoring statistic reset events with error: {}",
                          notificationStatusDescription(resetObserver_.status()));
  }
  return report;
}

void NANStatisticsBaseline::resetStatisticsBaseline() {
  // If the driver fails here, the old baseline stays in use.
  try {
    recentDataSessionStatisticsReport_ = driver_.dataSessionStatistics(peerDataAddress_);
  } catch (const WiFiError& error) {
    engineLogger.logError("Unable to generate data session statistics for {} because {}", peerDataAddress_, error);
  }
}

}  // namespace peerlink
