#pragma once

#include "peerlinkdCore/Activities/UserNotifier.h"

namespace peerlink {

class MsgportSession;

/// Makes the session's client a UI agent, and gives the proxy through which the daemon calls it. The session holds the
/// proxy until the agent has gone, and takes no calls. The result is null if the client lacks the entitlement or the
/// delegate of an agent.
std::shared_ptr<const UserNotifier::Agent> makeUIAgentResponder(const std::shared_ptr<MsgportSession>& session);

}  // namespace peerlink
