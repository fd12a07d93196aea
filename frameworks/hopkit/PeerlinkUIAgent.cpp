#include "frameworks/hopkit/PeerlinkUIAgent.h"

#include "frameworks/hopkit/ClientSession.h"
#include "platform/notices/Notices.h"

namespace hopkit {
namespace {

class AgentSession final : public ClientSession, public PeerlinkUIAgentMsgportDelegate {
 public:
  explicit AgentSession(const PeerlinkUIAgent::Handlers& handlers)
      : ClientSession{handlers.disconnected}, handlers_{handlers} {}

  void configureNotifications(const std::string& bundleIdentifier) override {
    tell(handlers_.configure, bundleIdentifier);
  }
  void addNotificationRequest(const NotificationRequest& request, Reply<Outcome> reply) override {
    tell(handlers_.addNotification, request, std::move(reply));
  }
  void removeNotifications(const std::vector<std::string>& identifiers) override {
    tell(handlers_.removeNotifications, identifiers);
  }
  void showInfrastructureDisconnectOnRetroMode(const FennelTrafficRegistrationService& service,
                                               Reply<Outcome> reply) override {
    tell(handlers_.showInfrastructureDisconnect, service, std::move(reply));
  }

 private:
  const PeerlinkUIAgent::Handlers handlers_;
};

}  // namespace

struct PeerlinkUIAgent::State {
  void connect() {
    session = ClientSession::start<&PeerlinkMsgportProtocol::createMsgportResponder, PeerlinkUIAgentMsgportDelegate>(
        std::make_shared<AgentSession>(handlers), PeerlinkEndpointType::peerToPeer, queue,
        PeerlinkMsgportResponderType::uiAgent);
  }

  platform::SerialQueue queue;
  Handlers handlers;
  platform::NoticeObserver daemonStarts;
  std::shared_ptr<ClientSession> session;
};

PeerlinkUIAgent::PeerlinkUIAgent(const platform::SerialQueue& queue, Handlers handlers)
    : state_{std::make_shared<State>(State{queue, std::move(handlers)})} {
  // The observer comes first, or a daemon that starts between the two steps would be missed.
  queue.async(platform::weakly(std::weak_ptr{state_}, [](State& state) {
    state.daemonStarts = {peerToPeerAvailableNotification, state.queue, [&state] { state.connect(); }};
    state.connect();
  }));
}

}  // namespace hopkit
