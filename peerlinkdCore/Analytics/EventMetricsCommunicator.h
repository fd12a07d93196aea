#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationService.h"

namespace peerlink {

struct NANEventMetricsMetrics;

namespace FennelStatistics {
struct Failure;
struct LowLatencyStatistics;
struct TrafficRegistrationStart;
struct TrafficRegistrationStop;
struct VidcastStatistics;
}  // namespace FennelStatistics

/// Names the daemon's analytics events and hands them to the platform's sink. A payload is built only when the sink
/// wants its event. It has no state, so any queue may call it.
struct EventMetricsCommunicator {
  static void sendNANStatistics(const NANEventMetricsMetrics& metrics);
  static void sendServiceRejection(const hopkit::FennelTrafficRegistrationService& active,
                                   const hopkit::FennelTrafficRegistrationService& rejected);
  static void sendTrafficRegistrationStart(const FennelStatistics::TrafficRegistrationStart& start);
  static void sendTrafficRegistrationStop(const FennelStatistics::TrafficRegistrationStop& stop);
  static void sendP2PFailure(const FennelStatistics::Failure& failure);
  static void sendLowLatencyStatistics(const FennelStatistics::LowLatencyStatistics& statistics);
  static void sendVidcastStatistics(const FennelStatistics::VidcastStatistics& statistics);
};

}  // namespace peerlink
