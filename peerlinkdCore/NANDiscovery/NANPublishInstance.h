/*
 * Joins three roles in one object: a discovery instance that the engine starts and stops, the
 * object that a client calls over its msgport session, and the publisher to which datapath
 * responders report. The private overrides are the steps of the common life cycle, whose order is
 * set by NANDiscoveryInstance. Everything about datapaths except the choice of a request's key is
 * left to dataSessions_.
 */
#pragma once

#include "PeerFabric/Driver/NANEvents.h"
#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"
#include "peerlinkdCore/NANDiscovery/NANPublishDataSessions.h"

namespace peerlink::NANPublish {

// Incomplete here, so whatever destroys the pointer to it, such as the destructor of Instance,
// must be defined in the source file.
class Authenticator;

// program() uses this to pick the interface whose address becomes the responder address.
NDIKind ndiKindOf(const Configuration& configuration);

/// One client's running publish. For some seconds after its start and after each change it is an unsolicited publish;
/// then it only answers subscribers.
class Instance final : public NANDiscoveryInstance,
                       public hopkit::WiFiAwarePublisherMsgport,
                       public NANDatapath::ResponderInstance::Publisher {
 public:
  using Protocol = hopkit::WiFiAwarePublisherMsgport;
  using Delegate = hopkit::WiFiAwarePublisherMsgportDelegate;
  using Handle = hopkit::WiFiAwarePublisherDataSessionHandle;
  static constexpr std::string_view kind = "publish";

  Instance(NANDiscoveryEngine& engine, Configuration configuration);
  ~Instance() override;

  const Configuration& configuration() const { return configuration_; }
  DataSessions& dataSessions() { return dataSessions_; }
  // The base has to be named, as an unqualified call would call this very function without end.
  bool isActive() const override { return NANDiscoveryInstance::isActive(); }
  bool wantsFastDiscovery() const override { return configuration_.enableFastDiscovery; }
  void disableFastDiscovery() override { configuration_.enableFastDiscovery = false; }
  bool needsDataLink() const override { return providesInternet(configuration_.internetSharingConfiguration); }

  Proxy<Delegate> client() const override { return msgportClientProxy; }
  void removeDatapathResponder(const NANPeerServiceIdentifier& identifier) override {
    dataSessions_.remove(identifier);
  }

  void handle(const NANPublishRepliedEvent&) {}
  void handle(const NANPublishTerminatedEvent& end) { terminatedByDriver(end.reason); }
  void handle(const NANFollowUpReceivedEvent& followUp) override;

  /// Gives the key for a datapath whose request carried `serviceInfo`, or logs why there is none.
  std::optional<NANPMK> pmk(const WiFiAddress& initiator, const std::optional<NANServiceInfo>& serviceInfo) const;

  // The client's own cancellation takes the same path as the loss of its session, except that the
  // client is still told of the end.
  void cancel() override { stop(); }
  void sendMessage(const ByteString& message, const hopkit::WiFiMACAddress& subscriberAddress,
                   std::uint8_t subscriberID, Reply<PeerlinkError> reply) override;
  void updateServiceSpecificInfo(const std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo>& info,
                                 Reply<PeerlinkError> reply) override;
  void updateDatapathServiceSpecificInfo(const std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo>& info,
                                         Reply<PeerlinkError> reply) override;
  void terminateDataSession(const Handle& handle, Reply<PeerlinkError> reply) override;
  void reportIssue(const hopkit::WiFiAwareDataSessionIssueReport& report, const Handle& handle) override;
  void updateLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status, const Handle& handle) override;
  void generateStatisticsReport(const Handle& handle,
                                Reply<hopkit::CodeAnd<hopkit::WiFiAwareDataSessionStatisticsReport>> reply) override;

  // Set by NANDiscoveryEngine::create() after construction but before start(), so that didStart()
  // reaches the client. It is emptied when the session is lost or the publish ends.
  Proxy<Delegate> msgportClientProxy;

 private:
  void prepare() override;
  void program() override;
  void reprogram() override;
  void cancelAtDriver() override;
  void endDependents() override;
  void didStart() override;
  void didEnd(hopkit::WiFiAwareTerminationReason reason) override;

  void updateFurtherServiceDiscoveryFunction();
  // The window lasts for the longer of the preference and `atLeast`. With the default of zero the
  // preference decides.
  void startUnsolicitedWindow(TimeInterval atLeast = {});
  void endUnsolicitedWindow();

  // Once the publish runs, change this through update(), so that the driver learns of the change.
  Configuration configuration_;
  DataSessions dataSessions_;
  std::unique_ptr<Authenticator> authenticator_;  ///< A publish that uses pairing has one until it ends.
  // Its callback uses `this`. As the last member it is destroyed first, while the others still
  // exist.
  P2PTimer unsolicitedPublishTimer_;
};

}  // namespace peerlink::NANPublish
