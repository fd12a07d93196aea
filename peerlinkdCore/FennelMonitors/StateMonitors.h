#pragma once

#include "PeerFabric/Channels/ChannelSequence.h"
#include "peerlinkdCore/FennelMonitors/AvailabilityMonitors.h"

namespace peerlink {

class FennelLink;
class MsgportSession;
struct FennelSoftAPChannelChangedEvent;
struct FennelThreadCoexistenceEvent;

/// The clients that watch the Fennel link, and the values that they were last told. Each gets the news that its
/// configuration asks for, until its session ends.
class StateMonitors : public std::enable_shared_from_this<StateMonitors> {
 public:
  using Configuration = hopkit::PeerlinkFennelStateMonitorConfiguration;

  StateMonitors(const FennelLink& link, TrafficRegistrations& registrations)
      : link_{link}, availability_{registrations} {}

  /// Throws `invalidRequest` if the client has no delegate, or names too many services.
  void add(const std::shared_ptr<MsgportSession>& session, const Configuration& configuration);
  std::size_t size() const { return clients_.size(); }

  hopkit::PeerlinkFennelState stateObject(bool includingChannelSequence) const;
  bool realtimeMode() const { return realtimeMode_; }

  /// These two tell clients only of a change.
  void setRealtimeMode(bool isOn);
  void setChannelSequence(ChannelSequence sequence);

  void notifyState() const;
  void notifyStatistics() const;
  void notify(const FennelThreadCoexistenceEvent& event) const;
  void notify(const FennelSoftAPChannelChangedEvent& event) const;
  void updateAvailability() { availability_.update(); }

 private:
  using Delegate = AvailabilityMonitors::Delegate;
  using ClientID = AvailabilityMonitors::ClientID;

  struct Client {
    platform::msgport::Proxy<Delegate> delegate;
    Configuration configuration;

    bool wants(Configuration::Option option) const { return (configuration.options & option) != 0; }
  };

  void remove(ClientID id);
  template <auto method>
  void tell(Configuration::Option option, const auto&... argument) const;

  const FennelLink& link_;
  AvailabilityMonitors availability_;
  std::map<ClientID, Client> clients_;
  ClientID nextID_ = 0;
  bool realtimeMode_ = false;
  ChannelSequence channelSequence_ = channelSequenceOf(channelSlots::idle);
};

}  // namespace peerlink
