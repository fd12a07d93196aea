/*
 * Runs one Wi-Fi Aware publish as a client session over the msgport protocol. The constructor
 * starts a session object that is both the client's end of the connection and the delegate for
 * callbacks. Events during the publish go through `tell` to the matching handler, while a failed
 * start or a termination goes through `end`. In the other direction, the public methods forward
 * remote calls on session_: `request` carries a completion, `query` a handler for a result, and
 * `notify` neither.
 */
#include "frameworks/hopkit/WiFiAwarePublisher.h"

#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {
namespace {

using RemotePublisher = WiFiAwarePublisherMsgport;
using PublisherDelegate = WiFiAwarePublisherMsgportDelegate;

class PublisherSession final : public ClientSession, public PublisherDelegate {
 public:
  // The base class is initialised before the member, so it reads `ended` while `handlers` is still
  // whole. Swapping this for a move in the base initialiser would leave handlers_ incomplete.
  explicit PublisherSession(WiFiAwarePublisher::Handlers handlers)
      : ClientSession{handlers.ended}, handlers_{std::move(handlers)} {}

  void publishStarted(std::uint8_t instanceID) override { tell(handlers_.started, instanceID); }
  // A publish that never started and one that stopped later both finish through `end`, so the
  // caller needs one handler for the two cases.
  void publishFailedToStart(PeerlinkError code) override { end({code}); }
  void publishTerminated(WiFiAwareTerminationReason reason) override { end({reason}); }
  void publishReceivedMessage(const platform::ByteString& message, std::uint8_t subscriberID,
                              const WiFiMACAddress& subscriber) override {
    // The sender's address and instance ID are joined into a peer, address first. That is the form
    // sendMessage takes, so a handler can answer `message.sender` directly.
    tell(handlers_.receivedMessage, WiFiAwareMessage{{subscriber, subscriberID}, message});
  }
  void publishDataConfirmed(const WiFiAwarePublisher::Handle& handle, std::uint32_t localInterfaceIndex,
                            const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>& info) override {
    tell(handlers_.dataConfirmed, handle, localInterfaceIndex, info);
  }
  void publishDataTerminated(const WiFiAwarePublisher::Handle& handle, WiFiAwareTerminationReason reason) override {
    tell(handlers_.dataTerminated, handle, reason);
  }

 private:
  const WiFiAwarePublisher::Handlers handlers_;
};

}  // namespace

WiFiAwarePublisher::WiFiAwarePublisher(WiFiAwarePublishConfiguration configuration, const platform::SerialQueue& queue,
                                       Handlers handlers)
    : session_{ClientSession::start<&PeerlinkMsgportProtocol::createPublish, PublisherDelegate>(
          std::make_shared<PublisherSession>(std::move(handlers)), PeerlinkEndpointType::nan, queue,
          std::move(configuration))} {}

void WiFiAwarePublisher::sendMessage(const WiFiAwarePeer& subscriber, platform::ByteView message,
                                     Completion completion) const {
  // `message` is only a view of the caller's bytes. The request gets a copy of its own, so the
  // caller may reuse the buffer once this returns.
  session_->request<&RemotePublisher::sendMessage>(std::move(completion), platform::copyOf(message), subscriber.address,
                                                   subscriber.instanceID);
}

void WiFiAwarePublisher::updateServiceSpecificInfo(std::optional<WiFiAwarePublishServiceSpecificInfo> info,
                                                   Completion completion) const {
  session_->request<&RemotePublisher::updateServiceSpecificInfo>(std::move(completion), std::move(info));
}

void WiFiAwarePublisher::updateDatapathServiceSpecificInfo(
    std::optional<WiFiAwarePublishDatapathServiceSpecificInfo> info, Completion completion) const {
  session_->request<&RemotePublisher::updateDatapathServiceSpecificInfo>(std::move(completion), std::move(info));
}

void WiFiAwarePublisher::terminateDataSession(const Handle& handle, Completion completion) const {
  session_->request<&RemotePublisher::terminateDataSession>(std::move(completion), handle);
}

void WiFiAwarePublisher::reportIssue(const Handle& handle, const WiFiAwareDataSessionIssueReport& report) const {
  // With no completion, the caller does not learn whether the report arrived. The remote call
  // takes the handle last, the reverse of this method's order.
  session_->notify<&RemotePublisher::reportIssue>(report, handle);
}

void WiFiAwarePublisher::updateLinkStatus(const Handle& handle, WiFiAwareDataSessionLinkStatus status) const {
  session_->notify<&RemotePublisher::updateLinkStatus>(status, handle);
}

void WiFiAwarePublisher::generateStatisticsReport(const Handle& handle,
                                                  ResultHandler<WiFiAwareDataSessionStatisticsReport> handler) const {
  session_->query<&RemotePublisher::generateStatisticsReport>(std::move(handler), handle);
}

// session_ stays held, unlike when the object is destroyed, so the session is still there to
// report `ended`.
void WiFiAwarePublisher::cancel() const { session_->cancel<&RemotePublisher::cancel>(); }

}  // namespace hopkit
