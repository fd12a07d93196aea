#pragma once

#include <vector>

#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "platform/msgport/Reply.h"
#include "platform/value/ErrorObject.h"

namespace hopkit {

/// A UI agent needs this entitlement, which lets it do nothing else at the daemon.
inline constexpr std::string_view uiAgentEntitlement = "morvanesys.wifi.agent";

/// A notification that the daemon wants the user to see at once.
struct NotificationRequest {
  std::string identifier;
  std::string title;
  std::string subtitle;
  std::string body;
  std::string iconName;
  bool playsDefaultSound = false;
  bool ignoresDoNotDisturb = false;
  bool ignoresDowntime = false;
  bool hidesDate = false;
  bool hidesTime = false;
};
BOOST_DESCRIBE_STRUCT(NotificationRequest, (),
                      (identifier, title, subtitle, body, iconName, playsDefaultSound, ignoresDoNotDisturb,
                       ignoresDowntime, hidesDate, hidesTime))

/// The daemon's calls to the user's agent, which shows notifications on its behalf.
struct PeerlinkUIAgentMsgportDelegate {
  static constexpr std::string_view protocolName = "PeerlinkUIAgentMsgportDelegate";
  using Outcome = std::optional<platform::ErrorObject>;  ///< It is none on success.
  virtual ~PeerlinkUIAgentMsgportDelegate() = default;

  virtual void configureNotifications(const std::string& bundleIdentifier) = 0;
  virtual void addNotificationRequest(const NotificationRequest& request, platform::msgport::Reply<Outcome> reply) = 0;
  virtual void removeNotifications(const std::vector<std::string>& identifiers) = 0;
  /// The infrastructure link was disconnected so that `service` need not run in retro mode.
  virtual void showInfrastructureDisconnectOnRetroMode(const FennelTrafficRegistrationService& service,
                                                       platform::msgport::Reply<Outcome> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkUIAgentMsgportDelegate, (),
                      (configureNotifications, addNotificationRequest, removeNotifications,
                       showInfrastructureDisconnectOnRetroMode))

}  // namespace hopkit
