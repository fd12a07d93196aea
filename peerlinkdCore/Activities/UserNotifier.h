#pragma once

#include "frameworks/hopkit/PeerlinkUIAgentMsgportDelegate.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

/// Shows notifications to the user through the UI agent, because the daemon has no user interface. Without an agent
/// they are dropped. It belongs to the peer-to-peer queue.
class UserNotifier {
 public:
  using Agent = platform::msgport::Proxy<hopkit::PeerlinkUIAgentMsgportDelegate>;

  /// Replaces the current agent, which is not used again even if the new one goes first.
  void setAgent(std::weak_ptr<const Agent> agent);

  /// Only an error with a failure reason and a recovery suggestion is shown.
  void showFailure(const platform::ErrorObject& error) const;
  void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService& service) const;

 private:
  std::weak_ptr<const Agent> agent_;
};

}  // namespace peerlink
