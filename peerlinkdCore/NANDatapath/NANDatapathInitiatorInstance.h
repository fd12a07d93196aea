#pragma once

#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"
#include "peerlinkdCore/NANDatapath/NANSharingSession.h"

namespace peerlink::NANDatapath {

NDIKind ndiKindOf(const Configuration& configuration);

/// The subscriber's end of a datapath. It requests the datapath, repeats the request after a failure or a reset, and
/// reports to its client and to the clients that have joined it since. It ends for all of them together.
class InitiatorInstance final : public NANDatapathInstance, public hopkit::WiFiAwareDatapathMsgport {
 public:
  using Protocol = hopkit::WiFiAwareDatapathMsgport;
  using Delegate = hopkit::WiFiAwareDatapathMsgportDelegate;

  InitiatorInstance(NANDatapathTable& table, Configuration configuration);
  ~InitiatorInstance() override;

  const Configuration& configuration() const { return configuration_; }
  bool needsDataLink() const override { return ndiKindOf(configuration_) == NDIKind::sharing; }
  std::string description() const override;

  /// Sends the request, unless another datapath with the peer is negotiating. Throws `WiFiError` when the request
  /// cannot be sent.
  void start();
  /// Sends a request that has waited for its turn with the peer.
  void peerMayBeFree();
  void handle(const NANDatapathEvent& event) override;
  void handleOutOfBandFrame(const NANGenericServiceProtocol& frame) override;
  void monitorDatapath() override;
  void takeInternetSharingStatistics(NANGenericServiceProtocol& keepAlive) override;
  void unsatisfiablePolicy(std::string_view reason) override;

  /// Tells whether this datapath is established and serves the same publish at least as well as `request` would.
  bool canServe(const Configuration& request) const;
  /// Tells a further client that the datapath has started and is confirmed. The datapath must be established.
  void attach(const Proxy<Delegate>& client);

  void cancel() override { stop(); }
  void reportIssue(const hopkit::WiFiAwareDataSessionIssueReport& report) override;
  void updateLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status) override { setLinkStatus(status); }
  void generateStatisticsReport(Reply<hopkit::CodeAnd<StatisticsReport>> reply) override;
  void generateCurrentNetworkRecord(Reply<hopkit::CodeAnd<platform::Dictionary>> reply) override;
  void setWantsPeerRSSIUpdates(bool wantsUpdates, Reply<PeerlinkError> reply) override;

  Proxy<Delegate> msgportClientProxy;
  /// If it is set, this tells the subscribe once whether the datapath could be established.
  std::function<void(bool isEstablished)> tellSubscribe;
  /// The requester policy sets this on its own datapath. It tells the provider why its internet is wanted.
  std::optional<InternetSharingPolicyChannelState> internetSharingPolicyReason;

 private:
  const std::optional<SecurityConfiguration>& securityConfiguration() const override {
    return configuration_.securityConfiguration;
  }

  void receive(const NANDataManagementFrameTransferCompleteEvent& report);
  void receive(const NANDataResponseReceivedEvent& response);
  void receive(const NANDataEstablishedEvent& established);
  void receive(const NANDataTerminationEvent& end);
  void receive(const NANDataHostAssistRequest& request);
  void timedOut(TimeInterval elapsed) override;

  void startOrTerminate(std::string_view failure, Reason reason = Reason::chipFailure);
  void retryRequest();
  void sendConfirmation(int retryCount);
  void retryConfirmation();

  void sendEstablishToClient();
  void tellStarted(const Proxy<Delegate>& client) const;
  void tellConfirmed(const Proxy<Delegate>& client) const;
  void tellTerminated(Reason reason) override;
  std::vector<Proxy<Delegate>> allClients() const;
  std::optional<IPv6Address> announcedLinkLocalAddress() const;

  InternetSharingAutomaticProviderPolicy* providerPolicy() const;
  /// Gives the reason for which the peer needs our internet, and tells it to the clients. `off` is told to nobody.
  hopkit::PeerlinkInternetSharingPolicy tellUnmetSharingPolicy() const;
  void beginInternetSharing();
  void startRequestingInternet();
  void endInternetSharing() override;
  void addSharingStatus(StatisticsReport& report) const override;

  const Configuration configuration_;
  std::vector<Proxy<Delegate>> attachedClientProxies_;
  bool clientWantsPeerRSSIUpdates_ = false;
  bool isInternetSharingRequested_ = false;
  NANSharingSession sharingSession_{discoveryInterface_};
  std::optional<NANInternetSharingStatistics::Requester> requesterStatistics_;  // They wait for the next keep-alive.

  std::optional<WiFiAddress> responderDataAddress_;
  std::optional<NANServiceInfo> responderServiceInfo_;
  std::optional<InterfaceIdentifier> responderInterfaceIdentifier_;
};

}  // namespace peerlink::NANDatapath
