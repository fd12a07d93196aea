#pragma once

#include "frameworks/hopkit/Error.h"
#include "frameworks/hopkit/PeerlinkUIAgentMsgportDelegate.h"
#include "platform/queue/SerialQueue.h"

namespace hopkit {

/// Shows the daemon's notifications to the user, for as long as this object exists. The program needs
/// `uiAgentEntitlement`. A user's agent is told of that user's failed requests, and the agent of the user at the
/// machine of all else; of a user's agents the daemon uses only the one that came last. The agent offers itself again
/// whenever a daemon starts or the connection is lost. Handlers run on the given queue, on which the object must also
/// be destroyed or invalidated; none is called after that.
///
///     PeerlinkUIAgent agent{queue, {.addNotification = [](const NotificationRequest& request, auto done) {
///       std::puts(request.title.c_str());
///       done(std::nullopt);
///     }}};
class PeerlinkUIAgent {
 public:
  /// Takes no error if the notification is shown. The daemon only logs the answer.
  using Done = platform::msgport::Reply<std::optional<platform::ErrorObject>>;

  /// Each handler may be left out.
  struct Handlers {
    /// The daemon has accepted the agent, and names the identity under which its notifications are to appear.
    std::function<void(const std::string& bundleIdentifier)> configure;
    std::function<void(const NotificationRequest&, Done)> addNotification;
    std::function<void(const std::vector<std::string>& identifiers)> removeNotifications;
    /// An infrastructure link was disconnected so that the service need not run in retro mode.
    std::function<void(const FennelTrafficRegistrationService&, Done)> showInfrastructureDisconnect;
    /// The daemon is not running, has refused the agent or has gone. The agent waits for the next one.
    std::function<void(const Error&)> disconnected;
  };

  PeerlinkUIAgent(const platform::SerialQueue& queue, Handlers handlers);
  PeerlinkUIAgent(PeerlinkUIAgent&&) = default;
  PeerlinkUIAgent& operator=(PeerlinkUIAgent&&) = default;

  /// Ends the agent before it is destroyed.
  void invalidate() { state_.reset(); }

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}  // namespace hopkit
