#pragma once

#include "PeerFabric/NAN/NANServiceName.h"
#include "peerlinkdCore/NANDatapath/NANDatapathSupervisor.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANDatapath/NANKeepAliveExchange.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryStateMachine.h"
#include "peerlinkdCore/NANDiscovery/NANFollowUpTransmitter.h"
#include "peerlinkdCore/NANService/NANCensus.h"
#include "peerlinkdCore/NANService/ServiceTable.h"

namespace hopkit {
struct WiFiAwareDatapathConfiguration;
struct WiFiAwarePublishConfiguration;
struct WiFiAwarePublisherMsgportDelegate;
struct WiFiAwareSubscribeConfiguration;
struct WiFiAwareSubscriberMsgportDelegate;
}  // namespace hopkit

namespace peerlink {

class InternetSharingAutomaticProviderPolicy;
class InternetSharingAutomaticRequesterPolicy;
class NANDiscoveryInstance;
namespace NANPublish {
class Instance;
}
namespace NANSubscribe {
class Instance;
}

/// Holds all running NAN services. It creates them for clients, passes each driver event to the service that it
/// concerns, and drops them when they end. The first service switches NAN on and the last one switches it off. The NAN
/// interface owns the engine, which belongs to the NAN queue.
class NANDiscoveryEngine final : private NANDatapathTable::Owner {
 public:
  explicit NANDiscoveryEngine(NANLink& link);

  // Each call gives a service that has started, or throws `WiFiError` and leaves nothing behind. `userID` tells whose
  // client asks; the daemon's own belong to no user.
  std::shared_ptr<NANSubscribe::Instance> createSubscribe(
      const ClientReference<hopkit::WiFiAwareSubscriberMsgportDelegate>& client,
      const hopkit::WiFiAwareSubscribeConfiguration& request, std::optional<std::uint32_t> userID = std::nullopt);
  /// The policy decides about internet sharing if the request leaves that to the daemon.
  std::shared_ptr<NANPublish::Instance> createPublish(
      const ClientReference<hopkit::WiFiAwarePublisherMsgportDelegate>& client,
      const hopkit::WiFiAwarePublishConfiguration& request, std::optional<std::uint32_t> userID = std::nullopt,
      const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy = nullptr);
  /// The client may be attached to a datapath that is already established for the same user, or for none.
  std::shared_ptr<NANDatapath::InitiatorInstance> createDatapath(
      const NANDatapathTable::Client& client, const hopkit::WiFiAwareDatapathConfiguration& request,
      std::optional<std::uint32_t> userID = std::nullopt,
      const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy = nullptr);

  /// A publish or subscribe that ends calls this to leave the engine.
  void terminated(const NANDiscoveryInstance& service);
  /// Ends all services at once. The caller decides whether NAN stays on.
  void reset(hopkit::WiFiAwareTerminationReason reason);
  void watchdogResetCompleted();

  // The interface calls these by overload, so a new kind of event that nobody handles does not compile.
  void handle(const NANDiscoveryResultEvent& result);
  void handle(const NANPublishRepliedEvent& replied);
  void handle(const NANSubscribeTerminatedEvent& end);
  void handle(const NANPublishTerminatedEvent& end);
  void handle(const NANFollowUpReceivedEvent& followUp);
  void handle(const NANFollowUpTransferCompleteEvent& report) { followUpTransmitter_.handle(report); }
  void handle(const NANDiscoveryWindowStartEvent&) { stateMachine_.updateBeaconSchedule(); }
  void handle(const NANPreferredChannelsEvent& preferred);
  void handle(const NANOOBActionFrameReceivedEvent& received);
  void handle(const NANDataRequestReceivedEvent& request);
  void handle(const NANDatapathEvent& event) { datapaths_.handle(event); }

  NANLink& discoveryInterface() const { return discoveryInterface_; }
  NANDatapathTable& datapaths() { return datapaths_; }
  NANFollowUpTransmitter& followUpTransmitter() { return followUpTransmitter_; }
  const std::vector<Channel>& preferredChannels() const { return preferredChannels_; }
  NANDiscoveryState discoveryState() const { return stateMachine_.state(); }

  bool hasActiveService(std::uint8_t instanceID) const;
  std::size_t serviceCount() const { return subscribes_.size() + publishes_.size() + datapaths_.activeDatapathCount(); }
  NANPeerNeeds neededPeers() const;
  NANCensus census() const;

  bool anyFastDiscoveryRequested() const;
  void disableFastDiscovery();

 private:
  template <class Instance>
  using Table = ServiceTable<std::uint8_t, Instance>;

  std::optional<std::uint8_t> chooseInstanceID(std::string_view kind, const NANServiceName& name);
  template <class Instance>
  std::shared_ptr<Instance> create(Table<Instance>& table, const ClientReference<typename Instance::Delegate>& client,
                                   auto configuration);
  std::shared_ptr<NANDiscoveryInstance> findService(std::uint8_t instanceID) const;
  std::vector<std::shared_ptr<NANServiceInstance>> allServices() const;

  void datapathCountDidChange() override;
  void datapathStateDidChange() override;
  void tablesDidChange();
  void servicesDidChange();
  void updateDataCluster();

  NANLink& discoveryInterface_;
  Table<NANSubscribe::Instance> subscribes_;
  Table<NANPublish::Instance> publishes_;
  /// Subscribes and publishes share the IDs. Each belongs to the kind and name of the service that had it last.
  std::map<std::uint8_t, std::pair<std::string_view, NANServiceName>> instanceIDOwners_;
  NANDatapathTable datapaths_{discoveryInterface_, *this};
  NANKeepAliveExchange keepAlives_{datapaths_};
  NANDatapathSupervisor supervisor_{datapaths_, keepAlives_};
  std::vector<Channel> preferredChannels_;
  NANDiscoveryStateMachine stateMachine_{*this};
  NANFollowUpTransmitter followUpTransmitter_{*this};
};

}  // namespace peerlink
