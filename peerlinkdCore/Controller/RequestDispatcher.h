#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Controller/P2PController.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

/// Takes the one request of a session and routes it to the NAN interface, the Fennel interface or the activity
/// coordinator. A request is served only on the endpoint of its link, which keeps each interface on its own queue.
/// The session's connection owns it until the request has come.
class RequestDispatcher final : public hopkit::PeerlinkMsgportProtocol {
 public:
  /// Starts to listen for the request of a new session.
  static void accept(P2PController& controller, const std::shared_ptr<MsgportSession>& session);

  RequestDispatcher(P2PController& controller, std::shared_ptr<MsgportSession> session)
      : controller_{controller}, session_{std::move(session)} {}

  void createSubscribe(hopkit::WiFiAwareSubscribeConfiguration configuration, Reply<PeerlinkError> reply) override;
  void createPublish(hopkit::WiFiAwarePublishConfiguration configuration, Reply<PeerlinkError> reply) override;
  void createDatapath(hopkit::WiFiAwareDatapathConfiguration configuration, Reply<PeerlinkError> reply) override;
  void queryCurrentDeviceCapabilities(Reply<std::optional<hopkit::WiFiAwareDeviceCapabilities>> reply) override;

  void startMonitoringFennelState(hopkit::PeerlinkFennelStateMonitorConfiguration configuration,
                                  Reply<PeerlinkError> reply) override;
  void queryFennelState(Reply<std::optional<hopkit::PeerlinkFennelState>> reply) override;
  void queryAverageRSSIForFennelPeer(hopkit::WiFiMACAddress address, Reply<std::int32_t> reply) override;
  void queryPeers(Reply<PeerlinkError> reply) override;
  void queryFennelStatistics(Reply<platform::Dictionary> reply) override;
  void queryFennelLowLatencyStatistics(Reply<platform::Dictionary> reply) override;
  void queryVidcastConnectivity(hopkit::FennelTrafficRegistrationConfiguration configuration,
                                Reply<std::int32_t> reply) override;

  void queryActiveServiceUniqueIdentifiers(Reply<std::vector<hopkit::FennelTrafficRegistrationService>> reply) override;
  // In ResponderCreation.cpp.
  void createMsgportResponder(hopkit::PeerlinkMsgportResponderType type, Reply<PeerlinkError> reply) override;
  void dump(std::vector<std::string> identifiers, std::int64_t maximumDepth, Reply<PeerlinkError> reply) override;

 private:
  /// Every request begins here, so that no second request reaches the daemon on this session.
  void takeRequest() const;
  /// Tells whether the session is on this endpoint and its client may use the links. A mere UI agent may not: every
  /// user runs one and can make it run their own code, so every user could otherwise act as the machine.
  bool mayUse(const SerialQueue& endpointQueue) const {
    return session_->queue() == endpointQueue && session_->isEntitled(hopkit::peerlinkEntitlement);
  }

  /// Both take the request, run `body` with the interface, and give the code for the client.
  PeerlinkError usingNANInterface(const std::function<void(NANInterface&)>& body) const;
  PeerlinkError usingFennelInterface(const std::function<void(FennelInterface&)>& body) const;
  template <class Interface>
  PeerlinkError use(Interface* interface, std::string_view link, const std::function<void(Interface&)>& body) const;

  /// Gives the result of `question`, or an empty result when there is no Fennel interface to ask.
  template <class Question>
  auto askFennel(Question question) const;

  P2PController& controller_;
  const std::shared_ptr<MsgportSession> session_;
};

}  // namespace peerlink
