/*
 * Keeps a queue of unanswered queries for each metric and sees that each leaves it, either through
 * a metric from the client or through an empty one. `takeQuery` records a query, arms the tick and
 * asks the client; its reply may turn the query into a promise, and `messageSubmitted` then
 * removes the oldest. The tick answers queries that are too old and wakes a client that has no
 * connection, whose `newConnection` repeats the questions. Throughout, `promises` must not exceed
 * the number of pending queries, since the difference of the two is taken unsigned.
 */
#include "radiostatd/Submission/QueryableRegistration.h"

#include "frameworks/radiostat/RadiostatMsgport.h"

namespace radiostatd {
namespace {

constexpr auto tickDelay = 30s;
// Age is checked only at ticks, so an answer can come later than this. With ticks every 30 s from
// 0 s, a query that came at 10 s is 80 s old at the 90 s tick and is answered at 120 s, when it is
// 110 s old.
constexpr auto queryTimeout = 90s;
constexpr auto longestReply = 5s;  // An instance that takes longer hangs.
/// Clients get this long to connect to a restarted daemon before the tick is armed.
constexpr auto delayAfterRestore = 2s;

constexpr auto pendingQueriesKey = "_pendingRequests";
constexpr auto promisesKey = "_promises";

}  // namespace

RSTelemQueryableMessageRegistration::RSTelemQueryableMessageRegistration(std::string token,
                                                                         TelemServerConnection connection,
                                                                         SerialQueue queue,
                                                                         RSQueryableMessageDelegate& delegate,
                                                                         std::function<void()> didChange)
    : token_{std::move(token)},
      connection_{connection},
      queue_{std::move(queue)},
      delegate_{delegate},
      didChange_{std::move(didChange)} {}

std::optional<RSError> RSTelemQueryableMessageRegistration::registerProcess(const Dictionary& identifier) {
  // A missing or unsuitable identifier becomes 0, which `registerMetric` refuses.
  return registerMetric(identifier[queryableMetricKey].number<std::uint32_t>().value_or(0));
}

std::optional<RSError> RSTelemQueryableMessageRegistration::registerMetric(std::uint32_t metricID) {
  if (metricID == 0) return ErrorCode::lacksRequiredArgument;
  if (metrics_.contains(metricID)) return ErrorCode::queryableMetricsAlreadyRegisteredForProcess;
  if (metrics_.size() >= mostMetrics) return ErrorCode::incorrectNumberOfQueryableIdentifiers;

  logger.logDebug("registering process: {} for identifier: {:#x}", trimTokenForLogging(token_), metricID);
  metrics_[metricID].registration =
      connection_.registerQueriableMetric(metricID, queue_, [this, metricID] { takeQuery(metricID); });
  return std::nullopt;
}

void RSTelemQueryableMessageRegistration::newConnection() {
  for (const auto& [metricID, metric] : metrics_) {
    // A cleared `replyDue` lies in the past and does not hold back the question.
    if (now() < metric.replyDue) continue;
    // Three pending queries with one promise lead to two questions. `replyDue` is checked once per
    // metric, before this loop, because the first question already sets it again.
    for (auto count = metric.pendingQueries.size() - metric.promises; count > 0; --count) sendMetricQuery(metricID);
  }
}

void RSTelemQueryableMessageRegistration::messageSubmitted(std::uint32_t metricID) {
  if (metricID == 0) return logger.logDebug("Submitted message with no metric ID, can't be queryable");
  const auto metric = metrics_.find(metricID);
  if (metric == metrics_.end() || metric->second.pendingQueries.empty()) {
    logger.logDebug("No pending queryable request for {:#x}", metricID);
    return;
  }
  // Submissions do not say which query they answer, so the oldest one is taken.
  removeOldestQuery(metric->second);
  logger.logDebug("received indication that {:#x} was submitted async, remove from pending", metricID);
}

void RSTelemQueryableMessageRegistration::answerAllQueries() {
  // `pendingMetrics` returns a list of its own, so emptying the queues does not disturb this loop.
  for (const auto metricID : pendingMetrics()) {
    while (!metrics_.at(metricID).pendingQueries.empty()) answerOldestQuery(metricID);
  }
}

Value RSTelemQueryableMessageRegistration::archived() const {
  Dictionary stored;
  for (const auto& [metricID, metric] : metrics_) {
    // Only the number of queries is stored and not their times, so `restore` has to stamp them
    // anew.
    stored.set(metricID, Dictionary{{pendingQueriesKey, metric.pendingQueries.size()}, {promisesKey, metric.promises}});
  }
  return stored;
}

void RSTelemQueryableMessageRegistration::restore(const Value& stored) {
  for (const auto& [key, entry] : stored.as<Dictionary>().value_or(Dictionary{})) {
    const auto metricID = key.value().integer<std::uint32_t>().value_or(0);
    // An error means that the entry is skipped. This also covers keys that are no number, which
    // have become 0 above.
    if (registerMetric(metricID)) continue;
    logger.logDebug("Did reregister for queryable metric with id: {:#x} for process id: {}", metricID,
                    trimTokenForLogging(token_));
    auto& [registration, pending, promises, replyDue] = metrics_[metricID];
    // Stored counts are not relied on: 40 pending queries with 35 promises become 32 and 32, which
    // keeps both the limit and the rule that promises do not exceed queries.
    pending.resize(std::min(mostPendingQueries, entry[pendingQueriesKey].integer<std::size_t>().value_or(0)), now());
    promises = std::min(pending.size(), entry[promisesKey].integer<std::size_t>().value_or(0));
  }
  if (!pendingMetrics().empty()) restoreDelay_ = Timer{delayAfterRestore, queue_, [this] { armTick(); }};
}

void RSTelemQueryableMessageRegistration::takeQuery(std::uint32_t metricID) {
  logger.logDebug("Handler block instance got a request for queryable metric with ID: {}", metricID);
  auto& pending = metrics_.at(metricID).pendingQueries;
  // With 32 queries waiting, the oldest gets an empty metric first, so the queue never grows
  // beyond the limit.
  if (pending.size() == mostPendingQueries) answerOldestQuery(metricID);
  pending.push_back(now());
  // The query is reported for persisting before the client is asked.
  didChange_();
  armTick();
  sendMetricQuery(metricID);
}

void RSTelemQueryableMessageRegistration::sendMetricQuery(std::uint32_t metricID) {
  const auto client = trimTokenForLogging(token_);
  // The query stays pending here. It is sent again when the client connects, and until then the
  // tick keeps waking the client or ends the wait.
  if (!delegate_.hasConnectionForProcessToken(token_)) {
    return logger.logError("Msgport: No RSMsgportConnection for process: {} (re metric id: {:#x})", client, metricID);
  }
  logger.logDebug("Msgport: Asking process with token: {} for metric with ID: {:#x}", client, metricID);
  // Set before the question goes out, so that even an immediate answer would clear it and not be
  // overwritten.
  metrics_.at(metricID).replyDue = now() + longestReply;
  delegate_.submitQueriedMetric(token_, {{queryableMetricKey, metricID}},
                                weakly(weak_from_this(), [metricID](auto& self, std::optional<std::int64_t> reply) {
                                  // Metrics are never taken out of `metrics_`, so the lookup still
                                  // succeeds when the answer comes late.
                                  auto& metric = self.metrics_.at(metricID);
                                  metric.replyDue = {};
                                  if (reply == RSMsgportQueryableMessageDelegate::willSubmit)
                                    self.notePromise(metricID);
                                  const bool isOpen = metric.pendingQueries.size() > metric.promises;
                                  // Only a missing reply is followed by another question, and this
                                  // ends when no connection is left. A reply other than
                                  // `willSubmit` leaves the query to a new connection or to the
                                  // timeout.
                                  if (!reply && isOpen) self.sendMetricQuery(metricID);  // to another instance
                                }));
}

void RSTelemQueryableMessageRegistration::notePromise(std::uint32_t metricID) {
  auto& [registration, pending, promises, replyDue] = metrics_.at(metricID);
  if (promises == pending.size()) return;  // The client has been faster with the metric.
  ++promises;
  didChange_();
}

void RSTelemQueryableMessageRegistration::answerOldestQuery(std::uint32_t metricID) {
  logger.logError(
      "Submitting an empty metric for metricID: {:#x} - this shouldn't happen if the client is living up to its "
      "responsibilities",
      metricID);
  // The query is removed even if the service does not take the metric. Otherwise the loops that
  // call this until a queue is empty or young enough would not end.
  if (!connection_.submitMetric(metricID, {})) logger.logError("FAILED to submit the empty metric {:#x}", metricID);
  removeOldestQuery(metrics_.at(metricID));
}

void RSTelemQueryableMessageRegistration::removeOldestQuery(Metric& metric) {
  // Callers must make sure that the queue is not empty.
  metric.pendingQueries.pop_front();
  // A promise is taken to belong to the oldest query. Three queries with two promises become two
  // with one, and without promises only the queue shrinks, so promises never outnumber queries.
  if (metric.promises > 0) --metric.promises;
  didChange_();
}

std::vector<std::uint32_t> RSTelemQueryableMessageRegistration::pendingMetrics() const {
  std::vector<std::uint32_t> pending;
  for (const auto& [metricID, metric] : metrics_) {
    if (!metric.pendingQueries.empty()) pending.push_back(metricID);
  }
  return pending;
}

void RSTelemQueryableMessageRegistration::armTick() {
  // One tick serves all metrics, so a query that comes while it is armed just waits for it.
  if (tick_) return logger.logDebug("Error handling tick block already pending, won't kick another");
  logger.logDebug("Kicking off error handling tick in: {} seconds", tickDelay.count());
  tick_ = Timer{tickDelay, queue_, [this] { errorHandlingTick(); }};
}

void RSTelemQueryableMessageRegistration::errorHandlingTick() {
  logger.logDebug("_errorHandlingTick, pending requests: {}", pendingMetrics().size());
  // Answering a query changes only the queue inside a metric and not the map, so this iteration
  // stays valid.
  for (const auto& [metricID, metric] : metrics_) {
    const auto& pending = metric.pendingQueries;
    // The oldest query is in front, so the first one that is young enough ends the search.
    while (!pending.empty() && now() - pending.front() > queryTimeout) {
      logger.logError("found a timedout  message id: {:#x}", metricID);
      answerOldestQuery(metricID);
      logger.logDebug(
          "Request for queryable message with id: {:#x} TIMED OUT. No response from responsible process so submitting "
          "an empty metric to keep the endpoint happy.",
          metricID);
    }
  }

  // `armTick` does nothing while `tick_` is set, so it has to be cleared before the next one is
  // armed.
  tick_ = {};
  const auto unanswered = pendingMetrics();
  logger.logDebug("RSTelemQueryableMessageRegistration, error handling tick. Pending requests: {}", unanswered.size());
  // With nothing pending the ticks stop, until `takeQuery` arms one again.
  if (unanswered.empty()) return;
  armTick();
  const auto metricIDs = fmt::format("{:#x}", fmt::join(unanswered, " "));
  // A connected client needs no wakeup, as queries are sent to it when they come in or when it
  // connects.
  if (delegate_.hasConnectionForProcessToken(token_)) {
    logger.logDebug(
        "Have an active RSMsgportConnection for process with token {} for processing metric ID: {} - won't send wakeup",
        trimTokenForLogging(token_), metricIDs);
  } else {
    logger.logDebug("added a wakeup for message id: {}", metricIDs);
    logger.logDebug("sending a wakeup to process: {}", trimTokenForLogging(token_));
    delegate_.sendWakeUpNotificationForProcessWithName(token_);
  }
}

}  // namespace radiostatd
