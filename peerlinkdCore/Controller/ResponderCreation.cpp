#include "peerlinkdCore/Controller/ResponderCreation.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Controller/P2PController.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "peerlinkdCore/NANOffload/WiFiAwareSonarOffload.h"
#include "peerlinkdCore/Responders/P2PTrafficPolicyResponder.h"
#include "peerlinkdCore/Responders/P2PTransactionResponder.h"
#include "peerlinkdCore/Responders/UIAgentResponder.h"
#include "peerlinkdCore/SonarOffload/EmptySonarOffload.h"

namespace peerlink {
namespace {

using ResponderType = hopkit::PeerlinkMsgportResponderType;

const SerialQueue& queueOfResponder(ResponderType type) {
  if (type == ResponderType::fennelSonarOffload) return fennelMain();
  return type == ResponderType::wiFiAwareSonarOffload ? nanMain() : p2pMain();
}

void createFennelOffload(P2PController& controller, const std::shared_ptr<MsgportSession>& session) {
  if (auto* fennel = controller.fennelForClient()) return fennel->serveSonarOffload(session);
  MsgportResponder::takeOver<SonarOffload::Protocol, EmptySonarOffload>(session);
}

void createWiFiAwareOffload(P2PController& controller, const std::shared_ptr<MsgportSession>& session) {
  const bool isAllowed = controller.components().preferences.enableUserspaceP2POptions.get().contains(
      PreferenceDefaults::UserspaceP2POption::fennelToWiFiAwareMigration);
  if (const auto* nan = isAllowed ? controller.nanForClient() : nullptr) {
    MsgportResponder::takeOver<SonarOffload::Protocol, WiFiAwareSonarOffload>(session, nan->discoveryEngine());
  } else {
    MsgportResponder::takeOver<SonarOffload::Protocol, EmptySonarOffload>(session);
  }
}

PeerlinkError createSonarOffload(P2PController& controller, const std::shared_ptr<MsgportSession>& session,
                                 ResponderType type) {
  try {
    type == ResponderType::fennelSonarOffload ? createFennelOffload(controller, session)
                                              : createWiFiAwareOffload(controller, session);
    return PeerlinkError::success;
  } catch (const WiFiError& error) {
    return clientErrorCode(error);
  }
}

}  // namespace

void createResponder(P2PController& controller, const std::shared_ptr<MsgportSession>& session, ResponderType type,
                     Reply<PeerlinkError> reply) {
  if (!fromRaw<ResponderType>(rawValue(type))) {
    activityLogger.logError("Unhandled Msgport responder type: {}", rawValue(type));
    return reply(PeerlinkError::invalidRequest);
  }
  if (session->queue() != queueOfResponder(type)) return reply(PeerlinkError::invalidRequest);

  auto& coordinator = controller.activityCoordinator();
  switch (type) {
    case ResponderType::transaction:
      MsgportResponder::takeOver<hopkit::PeerlinkSPITransactionResponderMsgport, P2PTransactionResponder>(session,
                                                                                                          coordinator);
      return reply(PeerlinkError::success);
    case ResponderType::trafficPolicy:
      MsgportResponder::takeOver<hopkit::FennelServiceDiscoveryManagerMsgport, P2PTrafficPolicyResponder>(session,
                                                                                                          coordinator);
      return reply(PeerlinkError::success);
    case ResponderType::fennelSonarOffload:
    case ResponderType::wiFiAwareSonarOffload:
      return reply(createSonarOffload(controller, session, type));
    case ResponderType::uiAgent: {
      const auto agent = makeUIAgentResponder(session);
      if (!agent) return reply(PeerlinkError::invalidRequest);
      reply(PeerlinkError::success);
      return coordinator.userNotifier().setAgent(agent);
    }
  }
}

}  // namespace peerlink
