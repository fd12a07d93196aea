#pragma once

#include <functional>

#include "PeerFabric/NANAvailability/ChannelSchedule.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "PeerFabric/Traffic/InfraStatistics.h"
#include "PeerFabric/Traffic/QoSType.h"
#include "PeerFabric/Traffic/TrafficType.h"

namespace peerlink {

class NANLink;

/// Tells what kind of traffic one sample shows. The counters of `sample` are those of one sampling period.
TrafficType classifyInfraTraffic(const InfraStatistics& sample, const ChannelInformation& channel);

/// Samples the traffic of the infrastructure link about once a second, chooses from it the link's share of the radio's
/// time (its QoS tier), and requests that share from the radio resource manager. It belongs to the NAN queue.
class InfraTrafficMonitor {
 public:
  InfraTrafficMonitor(NANLink& nan, std::function<bool()> hasEstablishedDatapath)
      : nan_{nan}, hasEstablishedDatapath_{std::move(hasEstablishedDatapath)} {}

  /// The link gets the lowest tier until the next sample.
  void linkCameUp(const ChannelInformation& channel);
  /// Stops the sampling, forgets its results and gives the link's time back.
  void linkWentDown();
  void startMonitoring();
  /// The sampling pauses while NAN is off, so this must be called when NAN is switched.
  void updateTimer();
  void handleNotifyChannelChange();
  /// Gives channel 0 while the link is down.
  const ChannelInformation& channel() const { return link_.channel; }

 private:
  /// All of this is forgotten with the link.
  struct Link {
    ChannelInformation channel;
    bool isMonitored = false;
    InfraStatistics totals;
    InfraStatistics lastSample;
    TrafficState trafficState = TrafficState::idle;
    InfraQoSType wantedTier = InfraQoSType::tier1;
    std::optional<InfraQoSType> appliedTier;
  };

  void monitorInfraTraffic();
  void updateInfraStatistics();
  bool nanNeedsHalfTheTime() const;
  ChannelInformation infraScheduleChannel() const;
  void apply(InfraQoSType tier);

  NANLink& nan_;
  const std::function<bool()> hasEstablishedDatapath_;
  Link link_;
  P2PTimer samplingTimer_;
};

}  // namespace peerlink
