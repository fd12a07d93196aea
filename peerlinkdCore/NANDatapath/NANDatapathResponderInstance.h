#pragma once

#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInstance.h"

namespace peerlink::NANDatapath {

/// The publisher's end of a datapath. Its publish chooses the status and the key; the responder sends them when the
/// driver asks for host assistance, and never a second time. It reports to the client of its publish.
class ResponderInstance final : public NANDatapathInstance {
 public:
  /// The publish as its responders see it. They hold it weakly, and run on when it has ended.
  class Publisher {
   public:
    virtual bool isActive() const = 0;
    virtual Proxy<hopkit::WiFiAwarePublisherMsgportDelegate> client() const = 0;
    virtual void disableFastDiscovery() = 0;
    virtual void removeDatapathResponder(const NANPeerServiceIdentifier& identifier) = 0;

   protected:
    ~Publisher() = default;
  };

  ResponderInstance(NANDatapathTable& table, ResponseConfiguration configuration, std::weak_ptr<Publisher> publisher);
  ~ResponderInstance() override;

  const ResponseConfiguration& configuration() const { return configuration_; }
  std::string description() const override;

  /// The publish calls this for the first request and for each repetition, with the answer that it has chosen.
  void takeRequest(ResponseConfiguration answer, const std::optional<InterfaceIdentifier>& initiatorIdentifier);
  /// The driver has given this datapath's identifier to a request that is not a repetition, so the datapath is gone.
  void supersede() { datapathWasTerminated(Reason::chipFailure, "a new request took its identifier"); }
  /// Stops the datapath and answers `reply` when it has ended.
  void terminate(Reply<PeerlinkError> reply);

  void handle(const NANDatapathEvent& event) override;
  void handleOutOfBandFrame(const NANGenericServiceProtocol& frame) override;
  void preferredChannelsDidChange() override;
  void unsatisfiablePolicy(std::string_view reason) override;

 private:
  const std::optional<SecurityConfiguration>& securityConfiguration() const override {
    return configuration_.securityConfiguration;
  }

  void receive(const NANDataManagementFrameTransferCompleteEvent& report);
  void receive(const NANDataConfirmReceivedEvent& confirm);
  void receive(const NANDataEstablishedEvent& established);
  void receive(const NANDataTerminationEvent& end);
  void receive(const NANDataHostAssistRequest& request);
  void timedOut(TimeInterval elapsed) override;

  bool isPublisherActive() const;
  void giveUpResponse();
  void tellTerminated(Reason reason) override;

  InternetSharingAutomaticRequesterPolicy* requesterPolicy() const;
  void endInternetSharing() override;
  void addSharingStatus(StatisticsReport& report) const override;

  ResponseConfiguration configuration_;
  std::weak_ptr<Publisher> publisher_;
  std::optional<InterfaceIdentifier> initiatorInterfaceIdentifier_;
  std::vector<Reply<PeerlinkError>> terminationHandlers_;
  std::optional<hopkit::WiFiAwarePublisherDataSessionHandle> confirmedHandle_;  // The client has been given this.
};

}  // namespace peerlink::NANDatapath
