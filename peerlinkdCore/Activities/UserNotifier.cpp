#include "peerlinkdCore/Activities/UserNotifier.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/value/UUID.h"

namespace peerlink {
namespace {

using RemoteAgent = hopkit::PeerlinkUIAgentMsgportDelegate;

constexpr char notificationBundleIdentifier[] = "morvanesys.peerlinkd.UserNotification";

void logAnswerOfAgent(const platform::msgport::Answer<RemoteAgent::Outcome>& answer) {
  constexpr auto logger = loggerFor(LogCategory::msgport);
  const auto* outcome = std::get_if<RemoteAgent::Outcome>(&answer);
  if (outcome != nullptr && !*outcome) return logger.log("Successfully added notification request");
  logger.logError("Failed to add notification request: {}",
                  outcome != nullptr ? (*outcome)->description : textOf(std::get<platform::msgport::Failure>(answer)));
}

}  // namespace

void UserNotifier::setAgent(std::weak_ptr<const Agent> agent) {
  agent_ = std::move(agent);
  if (const auto current = agent_.lock())
    current->call<&RemoteAgent::configureNotifications>(notificationBundleIdentifier);
}

void UserNotifier::showFailure(const platform::ErrorObject& error) const {
  const auto agent = agent_.lock();
  if (!agent || !error.failureReason || !error.recoverySuggestion) return;
  const hopkit::NotificationRequest request{.identifier = textOf(platform::UUID::random()),
                                            .title = error.description,
                                            .subtitle = *error.failureReason,
                                            .body = *error.recoverySuggestion,
                                            .iconName = "Alert",
                                            .playsDefaultSound = true,
                                            .ignoresDoNotDisturb = true,
                                            .ignoresDowntime = true,
                                            .hidesDate = true,
                                            .hidesTime = true};
  agent->call<&RemoteAgent::addNotificationRequest>(request, &logAnswerOfAgent);
}

void UserNotifier::showInfrastructureDisconnectOnRetroMode(
    const hopkit::FennelTrafficRegistrationService& service) const {
  if (const auto agent = agent_.lock())
    agent->call<&RemoteAgent::showInfrastructureDisconnectOnRetroMode>(service, &logAnswerOfAgent);
}

}  // namespace peerlink
