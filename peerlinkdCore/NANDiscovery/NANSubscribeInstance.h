/*
 * Turns what the driver hears for one subscribe into reports for its client. Discovery results and
 * follow-ups enter through the handle overloads. What is known of the publishers is kept in
 * publishers_, which calls back through the privately inherited Owner interface to change the
 * filter or to name those that were lost. Filter and fast-discovery settings live in the
 * instance's own configuration.
 */
#pragma once

#include "PeerFabric/Driver/NANEvents.h"
#include "PeerFabric/NANService/NANSubscribeConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"
#include "peerlinkdCore/NANDiscovery/NANKnownPublishers.h"

namespace peerlink::NANSubscribe {

class Authenticator;

/// One client's running subscribe. It reports each publisher once, again when its information changes, and as lost
/// when it has fallen silent.
class Instance final : public NANDiscoveryInstance,
                       public hopkit::WiFiAwareSubscriberMsgport,
                       private NANKnownPublishers::Owner {
 public:
  using Protocol = hopkit::WiFiAwareSubscriberMsgport;
  using Delegate = hopkit::WiFiAwareSubscriberMsgportDelegate;
  static constexpr std::string_view kind = "subscribe";

  Instance(NANDiscoveryEngine& engine, Configuration configuration);
  // Only declared here because authenticator_ points to a type that is still incomplete: deleting
  // it needs the full definition of Authenticator.
  ~Instance() override;

  const Configuration& configuration() const { return configuration_; }
  const NANKnownPublishers& publishers() const { return publishers_; }
  // The qualified call matters: an unqualified isActive() would call this override again without
  // end.
  bool isActive() const override { return NANDiscoveryInstance::isActive(); }
  bool wantsFastDiscovery() const override { return configuration_.enableFastDiscovery; }
  // Changes the stored configuration itself, so configuration() and wantsFastDiscovery() agree
  // from then on.
  void disableFastDiscovery() override { configuration_.enableFastDiscovery = false; }

  void handle(const NANDiscoveryResultEvent& result);
  void handle(const NANSubscribeTerminatedEvent& end) { terminatedByDriver(end.reason); }
  void handle(const NANFollowUpReceivedEvent& followUp) override;
  void datapathWasTried(const WiFiAddress& publisher, bool isEstablished);

  void cancel() override { stop(); }
  void sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& publisherAddress, std::uint8_t publishID,
                   Reply<PeerlinkError> reply) override;

  Proxy<Delegate> msgportClientProxy;

 private:
  using Service = NANPeer::Service;
  using Status = Service::AuthenticationStatus;

  void program() override;
  void reprogram() override;
  void cancelAtDriver() override;
  void didStart() override;
  void didEnd(hopkit::WiFiAwareTerminationReason reason) override;

  // The filter has no second copy beside the configuration, so what publishers_ reads here is also
  // what configuration() shows.
  const std::optional<NANBloomFilter>& bloomFilter() const override { return configuration_.bloomFilter; }
  void setBloomFilter(const std::optional<NANBloomFilter>& filter) override;
  void publishersWereLost(const std::vector<NANPeerServiceIdentifier>& publishers) override;

  void requestFurtherServiceDiscovery(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker);
  bool takeAnswer(const NANPeerServiceIdentifier& publisher, const Service& service,
                  const NANGenericServiceProtocol& followUp, RSSI rssi);
  void report(const NANPeerServiceIdentifier& publisher, const Service& service, Service::InfoMarker marker, RSSI rssi,
              const std::optional<NANGenericServiceProtocol>& extraInfo = std::nullopt);
  void reportMessage(const NANPeerServiceIdentifier& publisher, const std::optional<ByteString>& message);
  void requireReauthentication(const NANPeerServiceIdentifier& publisher);
  void reportLost(const NANPeerServiceIdentifier& publisher) const;

  Configuration configuration_;
  // Must stay declared after configuration_, because members are initialized in the order of
  // declaration and this initializer reads the service name. Only code inside the class can pass
  // *this as the Owner, since that base is private.
  NANKnownPublishers publishers_{discoveryInterface_, configuration_.serviceName.serviceID(), *this};
  std::unique_ptr<Authenticator> authenticator_;  ///< A subscribe that uses pairing has one until it ends.
};

}  // namespace peerlink::NANSubscribe
