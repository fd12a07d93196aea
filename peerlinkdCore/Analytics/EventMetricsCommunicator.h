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
/// wants its event. Any queue may call these functions.
namespace EventMetricsCommunicator {
void sendNANStatistics(const NANEventMetricsMetrics& metrics);
void sendServiceRejection(const hopkit::FennelTrafficRegistrationService& active,
                          const hopkit::FennelTrafficRegistrationService& rejected);
void sendTrafficRegistrationStart(const FennelStatistics::TrafficRegistrationStart& start);
void sendTrafficRegistrationStop(const FennelStatistics::TrafficRegistrationStop& stop);
void sendP2PFailure(const FennelStatistics::Failure& failure);
void sendLowLatencyStatistics(const FennelStatistics::LowLatencyStatistics& statistics);
void sendVidcastStatistics(const FennelStatistics::VidcastStatistics& statistics);
}  // namespace EventMetricsCommunicator

}  // namespace peerlink
