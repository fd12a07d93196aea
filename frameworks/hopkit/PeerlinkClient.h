#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "frameworks/hopkit/WiFiAwareDeviceCapabilities.h"
#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace hopkit {

/// Asks the daemon questions, from any thread. Each handler runs once on the given queue, even if this object has gone
/// by then. Where the daemon has no link to ask, the result is `unavailable`, or an empty dictionary.
class PeerlinkClient {
 public:
  explicit PeerlinkClient(platform::SerialQueue queue) : queue_{std::move(queue)} {}

  void queryDeviceCapabilities(ResultHandler<WiFiAwareDeviceCapabilities> handler) const;

  void queryFennelState(ResultHandler<PeerlinkFennelState> handler) const;
  void queryFennelPeers(ResultHandler<std::vector<platform::Dictionary>> handler) const;
  /// In dBm; 0 when it is not known.
  void queryAverageRSSI(const WiFiMACAddress& fennelPeer, ResultHandler<std::int32_t> handler) const;
  void queryFennelStatistics(ResultHandler<platform::Dictionary> handler) const;
  void queryFennelLowLatencyStatistics(ResultHandler<platform::Dictionary> handler) const;
  /// 0 when the peer can be streamed to, else a number of `platform::errors` or a status of the driver.
  void queryVidcastConnectivity(const WiFiMACAddress& fennelPeer, ResultHandler<std::int32_t> handler) const;

  /// The services that have traffic registered.
  void queryActiveServices(ResultHandler<std::vector<FennelTrafficRegistrationService>> handler) const;

 private:
  platform::SerialQueue queue_;
};

}  // namespace hopkit
