#pragma once

#include "PeerFabric/Identifiers/IDPool.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryStateMachine.h"
#include "peerlinkdCore/NANDiscovery/NANFollowUpTransmitter.h"
#include "peerlinkdCore/NANDiscovery/NANServiceInstance.h"
#include "peerlinkdCore/NANDiscovery/ServiceTable.h"
#include "peerlinkdCore/NANInterface/NANCensus.h"

namespace peerlink {

class NANDiscoveryInstance;
namespace NANPublish {
class Instance;
}
namespace NANSubscribe {
class Instance;
}

/// Holds all running NAN services: it creates them for clients, passes each driver event to the one that it concerns,
/// and takes them back when they end. The first one switches NAN on and the last one off. The NAN interface owns it,
/// and it belongs to the NAN queue.
class NANDiscoveryEngine {
 public:
  /// A client process, whose session the new service takes over, or a delegate inside the daemon. That is held weakly
  /// and called at once, for the first time before the service is handed back.
  template <class Delegate>
  using ClientReference = std::variant<std::shared_ptr<MsgportSession>, std::shared_ptr<Delegate>>;

  enum class DatapathSide { initiator, responder };

  explicit NANDiscoveryEngine(NANInterface& interface);

  // Each gives a service that has started, or throws `WiFiError` and leaves nothing behind.
  std::shared_ptr<NANSubscribe::Instance> createSubscribe(
      const ClientReference<hopkit::WiFiAwareSubscriberMsgportDelegate>& client,
      const hopkit::WiFiAwareSubscribeConfiguration& request);
  std::shared_ptr<NANPublish::Instance> createPublish(
      const ClientReference<hopkit::WiFiAwarePublisherMsgportDelegate>& client,
      const hopkit::WiFiAwarePublishConfiguration& request);
  /// Always `unavailable`: this daemon sets up no datapaths.
  std::shared_ptr<NANDatapathInstance> createDatapath(
      const ClientReference<hopkit::WiFiAwareDatapathMsgportDelegate>& client,
      const hopkit::WiFiAwareDatapathConfiguration& request);
  /// From now on it gets its events and keeps NAN on. False when that side has one of its identifier already.
  bool fileDatapath(DatapathSide side, std::shared_ptr<NANDatapathInstance> datapath,
                    std::vector<std::shared_ptr<MsgportSession>> sessions = {});

  /// The one way out for an instance that ends.
  void terminated(const NANDiscoveryInstance& service);
  void terminated(const NANDatapathInstance& datapath);
  /// Ends all services at once and starts afresh. It leaves the state of the interface to the caller.
  void reset(hopkit::WiFiAwareTerminationReason reason);

  void handleEvent(const DriverEvent& event);
  /// Ends, at the driver, a request that nobody will answer.
  void forceTerminateDatapathNegotiation(const NANPeerServiceIdentifier& datapath,
                                         const WiFiAddress& peerManagementAddress, std::string_view reason);
  void unsatisfiablePolicy(const NANPeerServiceIdentifier& datapath, std::string_view reason);

  bool hasActiveService(std::uint8_t instanceID) const;
  /// Whether one with that peer is being negotiated.
  bool hasDatapath(const WiFiAddress& peerManagementAddress) const;
  std::size_t activeDatapathCount() const { return datapathInitiators_.size() + datapathResponders_.size(); }
  std::size_t establishedDatapathCount() const { return countDatapaths(&NANDatapathInstance::isEstablished); }
  std::size_t serviceCount() const { return subscribes_.size() + publishes_.size() + activeDatapathCount(); }
  NANCensus census() const;

  bool anyFastDiscoveryRequested() const;
  void disableFastDiscovery();
  NANDiscoveryState discoveryState() const { return stateMachine_.state(); }
  const std::vector<Channel>& preferredChannels() const { return preferredChannels_; }
  NANFollowUpTransmitter& followUpTransmitter() { return followUpTransmitter_; }

 private:
  using DiscoveryTable = ServiceTable<std::uint8_t, NANDiscoveryInstance>;
  using DatapathTable = ServiceTable<NANPeerServiceIdentifier, NANDatapathInstance>;
  using Services = std::vector<std::shared_ptr<NANServiceInstance>>;

  // NANDiscoveryEngine.cpp
  std::shared_ptr<NANDiscoveryInstance> findService(std::uint8_t instanceID) const;
  std::shared_ptr<NANDatapathInstance> findDatapath(const NANPeerServiceIdentifier& identifier) const;
  std::size_t countDatapaths(auto holds) const {
    return datapathInitiators_.count(holds) + datapathResponders_.count(holds);
  }
  Services allServices() const;
  void tablesDidChange();
  void servicesDidChange();
  void updateDataCluster();
  void route(const NANEvent& nan, const DriverEvent& event);
  void routeDatapathRequest(const NANDataRequestReceivedEvent& request, const DriverEvent& event);
  void routeHostAssistRequest(const NANDataHostAssistRequest& request, const DriverEvent& event);
  void routeDatapathEvent(const NANPeerServiceIdentifier& identifier, const DriverEvent& event);
  void watchdogResetCompleted(const DriverEvent& event);

  // NANServiceCreation.cpp
  template <class Instance>
  std::shared_ptr<Instance> create(DiscoveryTable& table, const ClientReference<typename Instance::Delegate>& client,
                                   auto configuration);

  NANInterface& discoveryInterface_;
  DiscoveryTable subscribes_;
  DiscoveryTable publishes_;
  DatapathTable datapathInitiators_;
  DatapathTable datapathResponders_;
  IDPool<std::uint8_t> serviceInstanceIDPool_{std::set<std::uint8_t>{0}};  // of subscribes and publishes together
  std::vector<Channel> preferredChannels_;
  NANDiscoveryStateMachine stateMachine_;
  NANFollowUpTransmitter followUpTransmitter_;
};

}  // namespace peerlink
