#include "peerlinkdCore/Responders/UIAgentResponder.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

std::shared_ptr<const UserNotifier::Agent> makeUIAgentResponder(const std::shared_ptr<MsgportSession>& session) {
  auto proxy = session->remoteObjectProxy<hopkit::PeerlinkUIAgentMsgportDelegate>();
  if (!session->isEntitled(hopkit::uiAgentEntitlement) || !proxy) return nullptr;
  auto agent = std::make_shared<const UserNotifier::Agent>(session->userID(), std::move(proxy));
  session->setInvalidationHandler([session, agent] { activityLogger.log("{} is no longer the UI agent", *session); });
  activityLogger.log("{} is now the current UI agent", *session);
  return agent;
}

}  // namespace peerlink
