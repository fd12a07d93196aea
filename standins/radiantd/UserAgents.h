#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "platform/msgport/Proxy.h"
#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// The agents of the users who are logged in. Of several agents of one user, the newest gets the requests.
class UserAgents {
 public:
  /// The calls of an empty proxy go unanswered.
  using Agent = msgport::Proxy<UserAgent>;

  /// Returns false if the program may not be an agent.
  bool add(const std::shared_ptr<msgport::Connection>& agent);
  void remove(const msgport::Connection& agent);

  Agent of(std::optional<std::uint32_t> userID) const;
  /// Returns the user whom the daemon asks: the one who is active at the machine, or if that is not known or that user
  /// has no agent, the one whose agent came last.
  std::optional<std::uint32_t> consoleUser() const;
  Agent atConsole() const { return of(consoleUser()); }

 private:
  std::vector<std::shared_ptr<msgport::Connection>> agents_;  ///< The newest comes first.
};

/// Returns the outcome of a call to an agent, which is an error also if the agent has not answered.
inline Outcome outcomeOf(const msgport::Answer<Outcome>& answer) {
  const auto* outcome = std::get_if<Outcome>(&answer);
  return outcome != nullptr ? *outcome : posixError(errors::notConnected);
}

}  // namespace standins::radiantd
