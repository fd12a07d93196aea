#pragma once

#include <map>

#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

class FennelLink;
class MsgportSession;
class TrafficRegistrations;
struct FennelSoftAPChannelChangedEvent;
struct FennelThreadCoexistenceEvent;

/// The clients that watch the Fennel link, and the values that they were last told. Each gets the news that its
/// configuration asks for, until its session ends.
class StateMonitors : public std::enable_shared_from_this<StateMonitors> {
 public:
  using Configuration = hopkit::PeerlinkFennelStateMonitorConfiguration;

  StateMonitors(const FennelLink& link, TrafficRegistrations& registrations)
      : link_{link}, registrations_{registrations} {}

  /// Throws `invalidRequest` if the client has no delegate, or names too many services.
  void add(const std::shared_ptr<MsgportSession>& session, const Configuration& configuration);
  std::size_t size() const { return clients_.size(); }

  hopkit::PeerlinkFennelState stateObject(bool includingChannelSequence) const;
  bool realtimeMode() const { return realtimeMode_; }

  void setRealtimeMode(bool isOn);
  /// Clients are told only of a change.
  void setChannelSequence(ChannelSequence sequence);

  void notifyState() const;
  void notifyStatistics() const;
  void notify(const FennelThreadCoexistenceEvent& event) const;
  void notify(const FennelSoftAPChannelChangedEvent& event) const;
  /// Looks again whether each watched service could be registered. Clients hear when that flips, and not when one
  /// reason for a refusal gives way to another.
  void updateAvailability();

 private:
  using Delegate = hopkit::PeerlinkFennelStateMonitorMsgportDelegate;
  using ClientID = std::uint64_t;
  using Service = hopkit::FennelTrafficRegistrationService;

  struct Client {
    platform::msgport::Proxy<Delegate> delegate;
    Configuration configuration;

    bool wants(Configuration::Option option) const { return (configuration.options & option) != 0; }
    bool watches(const Service& service) const {
      return std::ranges::count(configuration.servicesRequiringAvailabilityNotification, service) > 0;
    }
  };

  struct WatchedService {
    std::optional<platform::ErrorObject> conflictError;
    P2PTimer nextUpdate;  ///< It runs while a parked registration is in the way, which loses its place with time.
  };

  void remove(ClientID id);
  const WatchedService& watch(const Service& service);
  std::optional<platform::ErrorObject> conflictWith(const Service& service, P2PTimer& nextUpdate);
  template <auto method>
  void tell(Configuration::Option option, const auto&... argument) const;

  const FennelLink& link_;
  TrafficRegistrations& registrations_;
  std::map<ClientID, Client> clients_;
  ClientID nextID_ = 0;
  std::map<Service, WatchedService> watchedServices_;
  bool realtimeMode_ = false;
  ChannelSequence channelSequence_ = channelSequenceOf(channelSlots::idle);
};

}  // namespace peerlink
