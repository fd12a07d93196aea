#include "frameworks/hopkit/PeerlinkUIAgent.h"

#include "frameworks/hopkit/ClientSession.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Timer.h"

namespace hopkit {
namespace {

using platform::msgport::Failure;

constexpr std::chrono::seconds reconnectionDelay{1};

class AgentSession final : public ClientSession, public PeerlinkUIAgentMsgportDelegate {
 public:
  AgentSession(const PeerlinkUIAgent::Handlers& handlers, EndHandler ended)
      : ClientSession{std::move(ended)}, handlers_{handlers} {}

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
    reconnection = {};
    session = ClientSession::start<&PeerlinkMsgportProtocol::createMsgportResponder, PeerlinkUIAgentMsgportDelegate>(
        std::make_shared<AgentSession>(handlers, [this](const Error& error) { ended(error); }),
        PeerlinkEndpointType::peerToPeer, queue, PeerlinkMsgportResponderType::uiAgent);
  }

  /// A daemon that has only lost the connection, had no room for it, or goes on after it hung, posts no notice. If it
  /// has died, the one further attempt finds nobody. A program that lacks the descriptors for an observer hears of no
  /// start at all.
  void ended(const Error& error) {
    const Error passing[] = {{Failure::peerGone}, {Failure::busy}, {Failure::unresponsive}};
    if (std::ranges::count(passing, error) > 0 || !daemonStarts.isValid()) {
      reconnection = {reconnectionDelay, queue, [this] { connect(); }};
    }
    // The handler may destroy the agent.
    if (const auto disconnected = handlers.disconnected) disconnected(error);
  }

  platform::SerialQueue queue;
  Handlers handlers;
  platform::NoticeObserver daemonStarts;
  platform::Timer reconnection;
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
