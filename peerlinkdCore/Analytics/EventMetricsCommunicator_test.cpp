/*
 * Checks that the communicator stores an event only when the sink was asked to collect its name,
 * and that names and payload keys come out as expected.
 */
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"

#include <gmock/gmock.h>

#include "PeerFabric/Driver/NANEventMetricsMetrics.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "PeerFabric/FennelStatistics/VidcastStatistics.h"
#include "platform/queue/Simulation.h"
#include "platform/sinks/EventSink.h"

namespace peerlink {
namespace {

TEST(EventMetricsCommunicator, SendsOnlyTheEventsThatAreWanted) {
  platform::Simulation simulation;
  platform::eventSink::collect(
      {"morvanesys.p2p.nan-stats", "morvanesys.wifi.p2p.ServiceRejection", "morvanesys.wifi.VidcastStatistics"});

  EventMetricsCommunicator::sendNANStatistics({.version = 3});
  // This event's name is not among the three collected above, so four calls must leave three
  // stored events.
  EventMetricsCommunicator::sendP2PFailure({"Tandem"});
  EventMetricsCommunicator::sendServiceRejection("Vidcast", "Tandem");
  EventMetricsCommunicator::sendVidcastStatistics({});

  const auto events = platform::eventSink::storedEvents(platform::Process::current().name());
  ASSERT_EQ(events.size(), 3);
  // The stored events keep the order of sending, so the indexes skip the failure and stay 0, 1 and
  // 2.
  EXPECT_EQ(events[0].payload["NAN_HPP_VERSION"], 3);
  EXPECT_EQ(events[1].payload, (platform::Dictionary{{"activeService", "Vidcast"}, {"rejectedService", "Tandem"}}));
  EXPECT_EQ(events[2].name, "morvanesys.wifi.VidcastStatistics");
}

}  // namespace
}  // namespace peerlink
