#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"

#include "PeerFabric/Driver/NANEventMetricsMetrics.h"
#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "PeerFabric/FennelStatistics/VidcastStatistics.h"
#include "platform/sinks/EventSink.h"

namespace peerlink {
namespace {

void send(std::string_view name, const auto& event) {
  platform::eventSink::sendLazy(name, [&] { return event.analyticsPayload(); });
}

}  // namespace

void EventMetricsCommunicator::sendNANStatistics(const NANEventMetricsMetrics& metrics) {
  platform::eventSink::sendLazy("morvanesys.p2p.nan-stats", [&] { return metrics.dictionary(); });
}

void EventMetricsCommunicator::sendServiceRejection(const hopkit::FennelTrafficRegistrationService& active,
                                                    const hopkit::FennelTrafficRegistrationService& rejected) {
  send("morvanesys.wifi.p2p.ServiceRejection", FennelStatistics::ServiceRejection{active, rejected});
}

void EventMetricsCommunicator::sendTrafficRegistrationStart(const FennelStatistics::TrafficRegistrationStart& start) {
  send("morvanesys.wifi.p2p.TrafficRegistrationStart", start);
}

void EventMetricsCommunicator::sendTrafficRegistrationStop(const FennelStatistics::TrafficRegistrationStop& stop) {
  send("morvanesys.wifi.p2p.TrafficRegistrationStop", stop);
}

void EventMetricsCommunicator::sendP2PFailure(const FennelStatistics::Failure& failure) {
  send("morvanesys.wifi.p2p.P2PFailure", failure);
}

void EventMetricsCommunicator::sendLowLatencyStatistics(const FennelStatistics::LowLatencyStatistics& statistics) {
  send("morvanesys.wifi.p2p.LowLatencyStatistics", statistics);
}

void EventMetricsCommunicator::sendVidcastStatistics(const FennelStatistics::VidcastStatistics& statistics) {
  send("morvanesys.wifi.VidcastStatistics", statistics);  // Its readers expect this name without ".p2p".
}

}  // namespace peerlink
