#include "peerlinkdCore/Activities/UserNotifier.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/desktop/Seat.h"
#include "platform/system/Users.h"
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

void UserNotifier::setAgent(const std::shared_ptr<const Agent>& agent) {
  std::erase_if(agents_, [&](const auto& weak) {
    const auto known = weak.lock();
    return !known || known->userID == agent->userID;
  });
  agents_.push_back(agent);
  agent->proxy.call<&RemoteAgent::configureNotifications>(notificationBundleIdentifier);
}

std::shared_ptr<const UserNotifier::Agent> UserNotifier::agentFor(std::uint32_t userID) const {
  const bool isForSystem = userID == platform::rootUserID;
  const auto addressee = isForSystem ? platform::activeUser() : userID;
  std::shared_ptr<const Agent> latest;
  for (const auto& weak : agents_) {
    auto agent = weak.lock();
    if (agent && agent->userID == addressee) return agent;
    if (agent && isForSystem) latest = std::move(agent);
  }
  return latest;
}

void UserNotifier::showFailure(const platform::ErrorObject& error, std::uint32_t userID) const {
  const auto agent = agentFor(userID);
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
  agent->proxy.call<&RemoteAgent::addNotificationRequest>(request, &logAnswerOfAgent);
}

void UserNotifier::showInfrastructureDisconnectOnRetroMode(
    const hopkit::FennelTrafficRegistrationService& service) const {
  if (const auto agent = agentFor(platform::rootUserID))
    agent->proxy.call<&RemoteAgent::showInfrastructureDisconnectOnRetroMode>(service, &logAnswerOfAgent);
}

}  // namespace peerlink
