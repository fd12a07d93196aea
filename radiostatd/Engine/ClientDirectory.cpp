/*
 * Keeps the connections of each client token in a multimap and makes the daemon's calls to its
 * clients through them. A connection stands under one token at a time, while a token can have
 * several connections. A change of configuration goes to every connection of the token, a metric
 * query only to the latest. A token without a connection gets a wake-up notice in the first case
 * and an empty answer in the second.
 */
#include "radiostatd/Engine/ClientDirectory.h"

#include "frameworks/radiostat/RadiostatMsgport.h"
#include "frameworks/radiostat/Requests.h"
#include "platform/msgport/Connection.h"
#include "platform/notices/Notices.h"

namespace radiostatd {

void ClientDirectory::add(const std::string& token, std::shared_ptr<msgport::Connection> connection) {
  // Removing first means that a connection that registers again, under the same token or another,
  // is moved and not held twice. The parameter keeps it alive meanwhile.
  remove(*connection);
  // A multimap puts a new entry behind those with an equal key, and submitQueriedMetric relies on
  // this to find the latest one.
  connections_.emplace(token, std::move(connection));
}

void ClientDirectory::remove(const msgport::Connection& connection) {
  std::erase_if(connections_, [&](const auto& entry) { return entry.second.get() == &connection; });
}

void ClientDirectory::tellConfiguration(const std::string& token, GroupType group,
                                        const TelemConfiguration& configuration) const {
  const auto [first, end] = connections_.equal_range(token);
  if (first == end) {
    logger.logDebug("Msgport: Couldn't find an established connection matching proc name: {} and group type: {}",
                    trimTokenForLogging(token), numberOf(group));
    postNotice(wakeUpNotice);
    return;
  }
  logger.logDebug(R"(Msgport: Updating {} with new "configured" and "interested" messages)",
                  trimTokenForLogging(token));
  for (const auto& [_, connection] : std::ranges::subrange{first, end}) {
    connection->call<&RSMsgportQueryableMessageDelegate::configuredMessagesDidChange>(configuration.configured,
                                                                                      configuration.interested, group);
  }
}

void ClientDirectory::submitQueriedMetric(const std::string& token, const Dictionary& identifier,
                                          std::function<void(std::optional<std::int64_t>)> answer) {
  const auto [first, end] = connections_.equal_range(token);
  if (first == end) return answer(std::nullopt);
  // The range is not empty here, so the step back from its end is valid and gives the connection
  // added last.
  std::prev(end)->second->call<&RSMsgportQueryableMessageDelegate::submitQueriedMetricWithIdentifierDict>(
      identifier, GroupType::metricsService, [answer = std::move(answer)](msgport::Answer<std::int64_t> reply) {
        if (const auto* number = std::get_if<std::int64_t>(&reply)) return answer(*number);
        const auto failure = std::get<msgport::Failure>(reply);
        logger.log("Msgport: error on request (_sendMetricQueryForMetricWithID), erroring out due to: {}",
                   textOf(failure));
        // A client that drops the question is still there, so it has refused.
        answer(failure == msgport::Failure::unanswered ? std::optional<std::int64_t>{0} : std::nullopt);
      });
}

void ClientDirectory::sendWakeUpNotificationForProcessWithName(const std::string& token) {
  if (!connections_.contains(token)) postNotice(wakeUpNotice);
}

}  // namespace radiostatd
