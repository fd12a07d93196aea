#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "platform/queue/SerialQueue.h"
#include "platform/value/Value.h"

namespace hopkit {

class ClientSession;

/// Watches the Fennel link for as long as this object exists. Handlers run on the given queue. Once the monitor is
/// destroyed on that queue, no handler is called again.
class PeerlinkFennelStateMonitor {
 public:
  /// The daemon reports only what has a handler.
  struct Handlers {
    std::function<void(const PeerlinkFennelState&)> updatedState;
    std::function<void()> updatedStatistics;
    std::function<void(bool isOn)> updatedRealtimeMode;
    std::function<void(const platform::Dictionary&)> threadCoexistenceEvent;
    std::function<void(bool isEnabled, std::uint16_t channelNumber)> softAPChannelChanged;
    std::function<void(const std::vector<WiFiChannel>&)> channelSequenceChanged;
    /// This is called for each of `services`. Without a conflict, a registration of the service would be accepted now.
    std::function<void(const FennelTrafficRegistrationService&, const std::optional<platform::ErrorObject>& conflict)>
        availabilityUpdated;
    /// This is the last call: the monitor could not start, or the daemon has gone.
    std::function<void(const Error&)> ended;
  };

  PeerlinkFennelStateMonitor(const platform::SerialQueue& queue, const Handlers& handlers,
                             std::vector<FennelTrafficRegistrationService> services = {});
  PeerlinkFennelStateMonitor(PeerlinkFennelStateMonitor&&) = default;
  PeerlinkFennelStateMonitor& operator=(PeerlinkFennelStateMonitor&&) = default;

 private:
  std::shared_ptr<ClientSession> session_;
};

}  // namespace hopkit
