#pragma once

#include <map>

#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

class TrafficRegistrations;

/// Tells clients whether a registration of a service that they watch would be accepted. They hear when that flips, and
/// not when one reason for a refusal gives way to another.
class AvailabilityMonitors {
 public:
  using Delegate = hopkit::PeerlinkFennelStateMonitorMsgportDelegate;
  using Service = hopkit::FennelTrafficRegistrationService;
  using ClientID = std::uint64_t;

  explicit AvailabilityMonitors(TrafficRegistrations& registrations) : registrations_{registrations} {}
  AvailabilityMonitors(const AvailabilityMonitors&) = delete;

  /// The client is told the present availability at once.
  void addMonitor(const Service& service, ClientID client, const platform::msgport::Proxy<Delegate>& delegate);
  void removeMonitor(const Service& service, ClientID client);

  /// Evaluates every watched service again.
  void update();

 private:
  struct Monitor {
    std::optional<platform::ErrorObject> conflictError;
    std::map<ClientID, platform::msgport::Proxy<Delegate>> watchers;
  };

  std::optional<platform::ErrorObject> evaluate(const Service& service);

  TrafficRegistrations& registrations_;
  std::map<Service, Monitor> monitors_;
  /// The next moment at which a parked registration stops blocking a watched service.
  TimePoint nextUpdateAt_ = TimePoint::distantFuture();
  P2PTimer nextUpdate_;
};

}  // namespace peerlink
