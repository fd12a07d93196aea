/*
 * Runs one Wi-Fi Aware subscribe as a client session, started by the constructor and kept in
 * session_. The session object is also the delegate: it passes discoveries, losses and messages to
 * the caller's handlers through `tell`, and a failed start or a termination through `end`.
 * Messages to a publisher and the cancellation travel the other way, as remote calls on the same
 * session.
 */
#include "frameworks/hopkit/WiFiAwareSubscriber.h"

#include "frameworks/hopkit/ClientSession.h"

namespace hopkit {
namespace {

using RemoteSubscriber = WiFiAwareSubscriberMsgport;
using SubscriberDelegate = WiFiAwareSubscriberMsgportDelegate;

class SubscriberSession final : public ClientSession, public SubscriberDelegate {
 public:
  // `ended` goes to the base class before the move empties `handlers`, because bases are
  // initialised before members.
  explicit SubscriberSession(WiFiAwareSubscriber::Handlers handlers)
      : ClientSession{handlers.ended}, handlers_{std::move(handlers)} {}

  void subscribeStarted(std::uint8_t instanceID) override { tell(handlers_.started, instanceID); }
  void subscribeFailedToStart(PeerlinkError code) override { end({code}); }
  void subscribeTerminated(WiFiAwareTerminationReason reason) override { end({reason}); }
  void subscribeReceivedDiscoveryResult(const WiFiAwareDiscoveryResult& result) override {
    tell(handlers_.found, result);
  }
  // A loss brings no discovery result, only the publisher's ID and address. They are put together
  // as a peer, which the caller can match with the one it found.
  void subscribeLostDiscoveryResult(std::uint8_t publishID, const WiFiMACAddress& publisher) override {
    tell(handlers_.lost, WiFiAwarePeer{publisher, publishID});
  }
  void subscribeReceivedMessage(const platform::ByteString& message, std::uint8_t publishID,
                                const WiFiMACAddress& publisher) override {
    tell(handlers_.receivedMessage, WiFiAwareMessage{{publisher, publishID}, message});
  }

 private:
  const WiFiAwareSubscriber::Handlers handlers_;
};

}  // namespace

WiFiAwareSubscriber::WiFiAwareSubscriber(WiFiAwareSubscribeConfiguration configuration,
                                         const platform::SerialQueue& queue, Handlers handlers)
    : session_{ClientSession::start<&PeerlinkMsgportProtocol::createSubscribe, SubscriberDelegate>(
          std::make_shared<SubscriberSession>(std::move(handlers)), PeerlinkEndpointType::nan, queue,
          std::move(configuration))} {}

void WiFiAwareSubscriber::sendMessage(const WiFiAwarePeer& publisher, platform::ByteView message,
                                      Completion completion) const {
  // The bytes are copied because the view may not outlive the call.
  session_->request<&RemoteSubscriber::sendMessage>(std::move(completion), platform::copyOf(message), publisher.address,
                                                    publisher.instanceID);
}

void WiFiAwareSubscriber::cancel() const { session_->cancel<&RemoteSubscriber::cancel>(); }

}  // namespace hopkit
