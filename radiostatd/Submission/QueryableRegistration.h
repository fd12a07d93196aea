#pragma once

#include <deque>
#include <vector>

#include "platform/queue/Timer.h"
#include "platform/sinks/TelemServerConnection.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// What a queryable registration needs of the engine. The calls come on the registration's queue.
class RSQueryableMessageDelegate {
 public:
  virtual bool hasConnectionForProcessToken(const std::string& token) = 0;
  /// Asks an instance of the client to submit a metric. `answer` takes its reply, or none when the instance has gone.
  virtual void submitQueriedMetric(const std::string& token, const Dictionary& identifier,
                                   std::function<void(std::optional<std::int64_t>)> answer) = 0;
  virtual void sendWakeUpNotificationForProcessWithName(const std::string& token) = 0;

 protected:
  ~RSQueryableMessageDelegate() = default;
};

/// The metrics of one client that the metrics service asks for when it wants them. A query is pending until the client
/// has submitted the metric. An absent client is woken every 30 s, and after 90 s the service gets an empty metric, so
/// each query is answered once. A restart of the daemon begins the 90 s anew. Make it with `std::make_shared`; call and
/// release it on its queue.
class RSTelemQueryableMessageRegistration : public std::enable_shared_from_this<RSTelemQueryableMessageRegistration> {
 public:
  static constexpr std::size_t mostMetrics = 256;
  static constexpr std::size_t mostPendingQueries = 32;  ///< Of one metric; one more times the oldest out.

  /// `didChange` is called after each change that must be persisted.
  RSTelemQueryableMessageRegistration(std::string token, TelemServerConnection connection, SerialQueue queue,
                                      RSQueryableMessageDelegate& delegate, std::function<void()> didChange);

  /// Registers the metric whose identifier stands under `queryableMetricKey`.
  std::optional<RSError> registerProcess(const Dictionary& identifier);
  /// An instance of the client has connected: it is asked again for all that is pending, unless an instance has
  /// promised it or may still reply.
  void newConnection();
  /// The service has accepted a metric of the client, which answers the oldest query for it.
  void messageSubmitted(std::uint32_t metricID);
  /// The client has lost its group: the service gets an empty metric for each pending query.
  void answerAllQueries();

  /// It holds dictionaries and numbers.
  Value archived() const;
  /// Registers the metrics of `archived()` with the service again and takes over their pending queries.
  void restore(const Value& stored);

 private:
  struct Metric {
    NoticeObserver registration;
    std::deque<TimePoint> pendingQueries;  ///< When each has come, oldest first.
    /// How many of these the client has agreed to serve. It would submit a metric twice if it were asked for it again.
    std::size_t promises = 0;
    TimePoint replyDue;  ///< It is set while an instance has yet to reply to the latest question.
  };

  std::optional<RSError> registerMetric(std::uint32_t metricID);
  void takeQuery(std::uint32_t metricID);
  void sendMetricQuery(std::uint32_t metricID);
  void notePromise(std::uint32_t metricID);
  void answerOldestQuery(std::uint32_t metricID);
  void removeOldestQuery(Metric& metric);
  std::vector<std::uint32_t> pendingMetrics() const;
  void armTick();
  void errorHandlingTick();

  const std::string token_;
  const TelemServerConnection connection_;
  const SerialQueue queue_;
  RSQueryableMessageDelegate& delegate_;
  const std::function<void()> didChange_;
  std::map<std::uint32_t, Metric> metrics_;
  Timer tick_;
  Timer restoreDelay_;
};

}  // namespace radiostatd
