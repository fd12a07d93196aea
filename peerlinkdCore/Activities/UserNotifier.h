#pragma once

#include "frameworks/hopkit/PeerlinkUIAgentMsgportDelegate.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

/// Shows notifications to the user through the UI agent, because the daemon has no user interface. Without an agent
/// they are dropped. It belongs to the peer-to-peer queue.
class UserNotifier {
 public:
  struct Agent {
    std::uint32_t userID = 0;
    platform::msgport::Proxy<hopkit::PeerlinkUIAgentMsgportDelegate> proxy;
  };

  /// Replaces the user's former agent, which is not used again even if the new one goes first.
  void setAgent(const std::shared_ptr<const Agent>& agent);

  /// Shows the user why their request has failed. Only an error with a failure reason and a recovery suggestion is
  /// shown.
  void showFailure(const platform::ErrorObject& error, std::uint32_t userID) const;
  void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService& service) const;

 private:
  /// Returns the user's own agent, or null. What concerns a service of the system, which runs as root, goes to the user
  /// who is active at the machine. If that is not known or that user has no agent, it goes to the agent that came last
  /// and is still there.
  std::shared_ptr<const Agent> agentFor(std::uint32_t userID) const;

  std::vector<std::weak_ptr<const Agent>> agents_;  ///< There is one for each user, and the latest is the last.
};

}  // namespace peerlink
