/*
 * Turns a session into something that lasts beyond its one request: a responder for transactions,
 * for the traffic policy or for a Sonar offload, or the proxy to a UI agent.
 * `createMsgportResponder` takes the request and checks the entitlement, the type and the queue,
 * in this order, before it builds anything. A responder then takes over the session, while an
 * agent goes to the user notifier of the activity coordinator and the session stays with its
 * handler.
 */
#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Controller/RequestDispatcher.h"
#include "peerlinkdCore/FennelDiscovery/FennelDiscoveryEngine.h"
#include "peerlinkdCore/FennelDiscovery/FennelSonarOffload.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "peerlinkdCore/NANOffload/WiFiAwareSonarOffload.h"
#include "peerlinkdCore/Responders/P2PTrafficPolicyResponder.h"
#include "peerlinkdCore/Responders/P2PTransactionResponder.h"
#include "peerlinkdCore/SonarOffload/EmptySonarOffload.h"

namespace peerlink {
namespace {

using ResponderType = hopkit::PeerlinkMsgportResponderType;

// Gives the queue that the session must be on for this type. Whatever is not an offload falls to
// the peer-to-peer queue, even a value that names no type, so the caller has to rule such values
// out first.
const SerialQueue& queueOfResponder(ResponderType type) {
  if (type == ResponderType::fennelSonarOffload) return fennelMain();
  return type == ResponderType::wiFiAwareSonarOffload ? nanMain() : p2pMain();
}

// A missing link is not an error here: the client gets an `EmptySonarOffload` and success. Only a
// `WiFiError` thrown on the way gives another code.
PeerlinkError createSonarOffload(P2PController& controller, const std::shared_ptr<MsgportSession>& session,
                                 ResponderType type) {
  const bool isMigrating = controller.components().preferences.enableUserspaceP2POptions.get().contains(
      PreferenceDefaults::UserspaceP2POption::fennelToWiFiAwareMigration);
  try {
    const auto* fennel = type == ResponderType::fennelSonarOffload ? controller.fennelForClient() : nullptr;
    // The order of the conditions keeps `nanForClient` from being called for another type or
    // without the migration option. At most one of the two pointers is set, and a Wi-Fi Aware
    // offload without the option ends in the empty one.
    const auto* nan = type == ResponderType::wiFiAwareSonarOffload && isMigrating ? controller.nanForClient() : nullptr;
    if (fennel != nullptr) {
      MsgportResponder::takeOver<SonarOffload::Protocol, FennelSonarOffload>(session, fennel->discoveryEngine());
    } else if (nan != nullptr) {
      MsgportResponder::takeOver<SonarOffload::Protocol, WiFiAwareSonarOffload>(session, nan->discoveryEngine());
    } else {
      MsgportResponder::takeOver<SonarOffload::Protocol, EmptySonarOffload>(session);
    }
    return PeerlinkError::success;
  } catch (const WiFiError& error) {
    return clientErrorCode(error);
  }
}

/// The session holds the agent until that has gone, and takes no calls. The result is null if the client lacks the
/// entitlement or the delegate of an agent.
std::shared_ptr<const UserNotifier::Agent> createUIAgent(const std::shared_ptr<MsgportSession>& session) {
  auto proxy = session->remoteObjectProxy<hopkit::PeerlinkUIAgentMsgportDelegate>();
  if (!session->isEntitled(hopkit::uiAgentEntitlement) || !proxy) return nullptr;
  auto agent = std::make_shared<const UserNotifier::Agent>(session->userID(), std::move(proxy));
  // The capture is what ties the agent to the session; without it the agent would last only as
  // long as the receiver of the result keeps it. The handler from `accept` is already gone,
  // removed by `takeRequest`.
  session->setInvalidationHandler([session, agent] { activityLogger.log("{} is no longer the UI agent", *session); });
  activityLogger.log("{} is now the current UI agent", *session);
  return agent;
}

}  // namespace

void RequestDispatcher::createMsgportResponder(ResponderType type, Reply<PeerlinkError> reply) {
  takeRequest();
  // The UI agent is let through because it has an entitlement of its own, which `createUIAgent`
  // checks.
  if (type != ResponderType::uiAgent && !session_->isEntitled(hopkit::peerlinkEntitlement))
    return reply(PeerlinkError::invalidRequest);
  // The raw value comes from the client and may name no type. The switch below has no default, so
  // such a value would leave it without a reply.
  if (!fromRaw<ResponderType>(rawValue(type))) {
    activityLogger.logError("Unhandled Msgport responder type: {}", rawValue(type));
    return reply(PeerlinkError::invalidRequest);
  }
  // Comes before the switch because the offloads use the discovery engine of their link, which
  // belongs to that link's queue.
  if (session_->queue() != queueOfResponder(type)) return reply(PeerlinkError::invalidRequest);

  auto& coordinator = controller_.activityCoordinator();
  switch (type) {
    case ResponderType::transaction:
      MsgportResponder::takeOver<hopkit::PeerlinkSPITransactionResponderMsgport, P2PTransactionResponder>(session_,
                                                                                                          coordinator);
      return reply(PeerlinkError::success);
    case ResponderType::trafficPolicy:
      MsgportResponder::takeOver<hopkit::FennelServiceDiscoveryManagerMsgport, P2PTrafficPolicyResponder>(session_,
                                                                                                          coordinator);
      return reply(PeerlinkError::success);
    case ResponderType::fennelSonarOffload:
    case ResponderType::wiFiAwareSonarOffload:
      return reply(createSonarOffload(controller_, session_, type));
    case ResponderType::uiAgent: {
      const auto agent = createUIAgent(session_);
      if (!agent) return reply(PeerlinkError::invalidRequest);
      // The client gets its answer before the notifier learns of the agent and can start to call
      // it.
      reply(PeerlinkError::success);
      return coordinator.userNotifier().setAgent(agent);
    }
  }
}

}  // namespace peerlink
