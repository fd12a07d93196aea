/*
 * Keeps the connections of entitled agents, newest first, and picks the one to ask. Both lookups
 * rely on that order, so a new agent must go to the front.
 */
#include "standins/radiantd/UserAgents.h"

#include "platform/desktop/Seat.h"
#include "platform/msgport/Entitlements.h"

namespace standins::radiantd {
namespace {

std::uint32_t userOfAgent(const std::shared_ptr<msgport::Connection>& agent) { return agent->peer().userID; }

}  // namespace

bool UserAgents::add(const std::shared_ptr<msgport::Connection>& agent) {
  if (!msgport::isEntitled(agent->peer(), userAgentEntitlement)) {
    logger.logError("Refusing {} as a user agent: it lacks {}", agent->peer().description(), userAgentEntitlement);
    return false;
  }
  agents_.insert(agents_.begin(), agent);
  return true;
}

void UserAgents::remove(const msgport::Connection& agent) {
  // Compares the connection and not the user, so another agent of the same user stays.
  std::erase_if(agents_, [&](const auto& known) { return known.get() == &agent; });
}

UserAgents::Agent UserAgents::of(std::optional<std::uint32_t> userID) const {
  // Without a user ID this matches no agent, and the caller gets an empty proxy.
  const auto found = std::ranges::find_if(agents_, [&](const auto& agent) { return userOfAgent(agent) == userID; });
  return found != agents_.end() ? Agent{*found} : Agent{};
}

std::optional<std::uint32_t> UserAgents::consoleUser() const {
  if (const auto active = activeUser(); of(active)) return active;
  return agents_.empty() ? std::nullopt : std::optional{userOfAgent(agents_.front())};
}

}  // namespace standins::radiantd
