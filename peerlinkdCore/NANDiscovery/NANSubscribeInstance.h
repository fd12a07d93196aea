#pragma once

#include <unordered_map>

#include "PeerFabric/NANService/NANSubscribeConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

namespace peerlink {

/// A subscriber inside the daemon that has this too learns of new information in one call, where other clients are
/// told that the publisher was lost and found again.
struct AssistedDiscoveryOffloadDelegate {
  virtual ~AssistedDiscoveryOffloadDelegate() = default;
  virtual void receivedAssistedDiscoveryResult(const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info,
                                               const NANPeerServiceIdentifier& publisher) = 0;
};

namespace NANSubscribe {

/// One client's running subscribe. It reports each publisher once, again when its information changes, and as lost
/// when it has fallen silent. Publishers that it has heard are asked, through a Bloom filter, not to keep answering.
class Instance final : public NANDiscoveryInstance, public hopkit::WiFiAwareSubscriberMsgport {
 public:
  using Protocol = hopkit::WiFiAwareSubscriberMsgport;
  using Delegate = hopkit::WiFiAwareSubscriberMsgportDelegate;
  static constexpr std::string_view kind = "subscribe";

  /// What the largest filter is made for. With many more it would silence publishers that were never heard, so the
  /// others go on answering.
  static constexpr std::size_t mostFilteredAddresses = 102;

  Instance(NANInterface& interface, Configuration configuration);

  const Configuration& configuration() const { return configuration_; }
  bool wantsFastDiscovery() const override { return configuration_.enableFastDiscovery; }
  void disableFastDiscovery() override { configuration_.enableFastDiscovery = false; }

  void cancel() override { stop(); }
  void sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& publisherAddress, std::uint8_t publishID,
                   Reply<PeerlinkError> reply) override;

  Proxy<Delegate> msgportClientProxy;

 private:
  using Service = NANPeer::Service;
  using Status = Service::AuthenticationStatus;
  template <class Value>
  using ByPublisher = std::unordered_map<NANPeerServiceIdentifier, Value, boost::hash<NANPeerServiceIdentifier>>;

  /// A publisher that the client has been told of.
  struct Discovered {
    Service::InfoMarker marker;        ///< Of the information that it was told.
    bool wasLetThroughFilter = false;  ///< Since it fell silent.
  };

  void program() override { discoveryInterface_.driver().subscribe(configuration_); }
  void reprogram() override { discoveryInterface_.driver().updateSubscribe(configuration_); }
  void cancelAtDriver() override { discoveryInterface_.driver().cancelSubscribe(instanceID()); }
  void didStart() override { msgportClientProxy.call<&Delegate::subscribeStarted>(instanceID()); }
  void didEnd(hopkit::WiFiAwareTerminationReason reason) override;
  bool handleServiceEvent(const DriverEvent& event) override;

  // NANSubscribeInstance.cpp
  const Service* service(const NANPeerServiceIdentifier& publisher) const;
  void receive(const NANDiscoveryResultEvent& result);
  void receive(const NANFollowUpReceivedEvent& followUp);
  void requestFurtherServiceDiscovery(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker);
  std::optional<Service::InfoMarker> takeFurtherServiceDiscoveryRequest(const NANPeerServiceIdentifier& publisher);
  void report(const NANPeerServiceIdentifier& publisher, const Service& service, Service::InfoMarker marker, RSSI rssi,
              const std::optional<NANGenericServiceProtocol>& extraInfo = std::nullopt);
  void reportLost(const NANPeerServiceIdentifier& publisher) const;

  // NANSubscribeAging.cpp
  bool mayFilter(const WiFiAddress& address) const;
  void addToBloomFilter(const WiFiAddress& address);
  bool silencesByAccident(const NANBloomFilter& filter) const;
  void updateBloomFilter();
  void updateAgingTimer();
  void ageOutDiscoveryResults();
  enum class Presence { fresh, stale, lost };
  Presence age(const NANPeerServiceIdentifier& publisher, Discovered& discovered) const;

  Configuration configuration_;
  const NANServiceName::Hash serviceID_ = configuration_.serviceName.serviceID();
  ByPublisher<Discovered> discoveredPeers_;
  ByPublisher<Status> publishersAuthenticationStatus_;
  NANBloomFilter::Generator bloomFilterGenerator_;
  P2PTimer agingDiscoveryResultTimer_;
};

}  // namespace NANSubscribe
}  // namespace peerlink
