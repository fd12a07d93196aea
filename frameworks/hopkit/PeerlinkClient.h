#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "frameworks/hopkit/WiFiAwareDeviceCapabilities.h"
#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace hopkit {

/// Queries the daemon, from any thread. Each handler runs once on the given queue, even if this object has been
/// destroyed by then. If the daemon does not have the link in question, the result is `unavailable` or an empty
/// dictionary. Each query under way takes one of the 128 connections to a link that all users share. Once all are
/// taken, queries of the user who has most fail with `Failure::busy`.
class PeerlinkClient {
 public:
  explicit PeerlinkClient(platform::SerialQueue queue) : queue_{std::move(queue)} {}

  void queryDeviceCapabilities(ResultHandler<WiFiAwareDeviceCapabilities> handler) const;

  void queryFennelState(ResultHandler<PeerlinkFennelState> handler) const;
  void queryFennelPeers(ResultHandler<std::vector<platform::Dictionary>> handler) const;
  /// The result is in dBm, or 0 if it is not known.
  void queryAverageRSSI(const WiFiMACAddress& fennelPeer, ResultHandler<std::int32_t> handler) const;
  void queryFennelStatistics(ResultHandler<platform::Dictionary> handler) const;
  void queryFennelLowLatencyStatistics(ResultHandler<platform::Dictionary> handler) const;
  /// The result is 0 if the peer can be streamed to, else a number of `platform::errors` or a status of the driver.
  void queryVidcastConnectivity(const WiFiMACAddress& fennelPeer, ResultHandler<std::int32_t> handler) const;

  /// The result lists the services that have traffic registered.
  void queryActiveServices(ResultHandler<std::vector<FennelTrafficRegistrationService>> handler) const;

 private:
  platform::SerialQueue queue_;
};

}  // namespace hopkit
