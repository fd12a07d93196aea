#pragma once

#include <functional>
#include <map>

#include "frameworks/radiostat/Error.h"
#include "frameworks/radiostat/GroupType.h"
#include "frameworks/radiostat/Message.h"
#include "frameworks/radiostat/RSMessage.h"
#include "frameworks/radiostat/Requests.h"
#include "platform/msgport/Reply.h"
#include "platform/queue/SerialQueue.h"

namespace radiostat {

/// A message that is only partly filled comes with the error that says what is missing.
template <class T>
struct Response {
  std::optional<T> result;
  std::optional<platform::ErrorObject> error;  ///< Compare it with an `ErrorCode` or with `connectionError()`.
};

template <class T>
using ResponseHandler = std::function<void(Response<T>)>;
/// Gets no error when all went well. It may be empty.
using Completion = std::function<void(std::optional<platform::ErrorObject>)>;

/// The error of a request that the daemon has not answered: it is not running, or the client lacks an entitlement.
platform::ErrorObject connectionError(platform::msgport::Failure failure);

/// Talks to the analytics daemon, from any thread. Requests are served in the order in which they were made, so one
/// need not wait for the answer to another. Each handler runs once on the given queue. After the daemon has restarted,
/// the next request connects again.
///
///     Client client{queue};
///     client.registerMessageGroup(GroupType::networkActivity);
///     client.queryNetworkActivity([](Response<Message> activity) {
///       if (activity.error) return complain(activity.error->description);
///       print(activity.result->sub("NWA_controllerStats").u32("NWACS_channel"));
///     });
///
/// Most requests need a registered group. One client at a time holds a group: whoever registers it takes it over, and
/// the former holder loses all of its groups.
class Client {
 public:
  using Dictionary = platform::Dictionary;
  using MetricIDs = std::vector<std::uint32_t>;

  struct Options {
    /// The client's lasting identity, under which the daemon keeps its registrations; a random one when it is empty.
    std::string token;
    /// Learns which metrics the metrics service collects.
    std::function<void(const MetricIDs& configured, const MetricIDs& interested)> configurationChanged;
    /// Is asked for a metric of `registerQueryableMetric`. It gives true if it is going to submit that metric.
    std::function<bool(std::uint32_t metricID)> metricQueried;
  };

  explicit Client(platform::SerialQueue queue);
  Client(platform::SerialQueue queue, Options options);
  Client(const Client&) = delete;
  /// Closes the connection. Requests that were made are still sent, but their handlers may get an error. A program that
  /// ends right after this can lose them, so it should first wait for the last answer.
  ~Client();

  void registerMessageGroup(GroupType group, Completion completion = {}) const;

  // Metric messages

  /// Makes a message from a template, filled from the driver's statistics where the daemon knows how. A key without a
  /// template gives neither a message nor an error.
  void getNewMessage(std::string key, GroupType group, ResponseHandler<Message> handler) const;
  /// Gives all templates of a group by their keys.
  void getMessagesModel(GroupType group, ResponseHandler<std::map<std::string, Message>> handler) const;
  /// Leaves a message with the daemon until it is submitted, or newer ones need its room. After `fileSystemError` the
  /// daemon has it in memory only.
  void ingestMessage(const Message& message, Completion completion = {}) const;
  /// Gives a message that was ingested.
  void getMessageForUUID(std::string uuid, ResponseHandler<Message> handler) const;
  void submitMessage(const Message& message, GroupType group, Completion completion = {}) const;
  /// Needs `GroupType::radiostat`.
  void submitRadiostatMessage(RSMessage message, Completion completion = {}) const;

  // These need `GroupType::metricsService`.

  /// Lets the metrics service ask for a metric through `Options::metricQueried`.
  void registerQueryableMetric(std::uint32_t metricID, Completion completion = {}) const;
  /// Has `Options::configurationChanged` called with the current configuration.
  void requestConfiguration(Completion completion = {}) const;

  // These need `GroupType::networkActivity`.

  /// Gives the message "NWA": the counters of the interfaces, of the access point and of the controller.
  void queryNetworkActivity(ResponseHandler<Message> handler) const;
  /// Has the daemon fill and submit that message itself. It registers the group if need be.
  void reportNetworkActivity(Completion completion = {}) const;
  /// Places each named statistic in a reference distribution, as a percentile from 1 to 99. Only analysis group 0 has a
  /// distribution.
  void convertWiFiStatsIntoPercentile(Dictionary statistics, std::int64_t analysisGroup,
                                      ResponseHandler<Dictionary> handler) const;

  // Studies

  /// Hands a notice to the studies: "DPSN" starts the study of a datapath stall (DPS), "RSTTELEMSWFN" that of slow
  /// Wi-Fi. `ReplyStyle::whenDone` needs `GroupType::datapathDiagnostics`.
  void triggerDatapathDiagnostics(const Message& notice, ReplyStyle style, Completion completion = {}) const;
  /// Measures the 802.11ax link for 30 seconds. Needs `entitlements::performanceStudy`.
  void trigger11axPerfStudy(Completion completion = {}) const;
  /// Gives the budgets and statistics of stall recovery.
  void getDpsStats(ResponseHandler<Dictionary> handler) const;
  /// Gives the daemon's counters of its own work.
  void getUsageStats(ResponseHandler<Dictionary> handler) const;

  // These need `entitlements::firmwareTrap`. Each has a dump written as a crash log, and is only acknowledged.

  void trapCrashMiniTracerDumpReady(std::string interfaceName, Completion completion = {}) const;
  /// LQM is the driver's link quality monitor.
  void lqmRuinlogNotify(std::string interfaceName, Completion completion = {}) const;
  void lqmRuinlogReceiveBlock(platform::ByteString block, std::string interfaceName, Completion completion = {}) const;

  // These need `GroupType::radiostat`. No device analytics are kept: a summary is empty, a migration unsupported.

  void setDeviceAnalyticsConfiguration(Dictionary configuration, Completion completion = {}) const;
  void getDeviceAnalyticsConfiguration(ResponseHandler<Dictionary> handler) const;
  void summarizeDeviceAnalyticsForNetwork(std::string network, std::uint64_t maxAgeInDays,
                                          ResponseHandler<Dictionary> handler) const;
  void triggerDeviceAnalyticsStoreMigration(Completion completion = {}) const;

  // These need `entitlements::test`.

  void killDaemon(Completion completion = {}) const;
  void clearMessageStore(Completion completion = {}) const;
  void sendMemoryPressureRequest(Completion completion = {}) const;
  /// Also needs `GroupType::networkActivity`. The result says "Success", and after some failures "Details".
  void issueCountertapManagementCommand(ManagementCommand command, ResponseHandler<Dictionary> handler) const;

 private:
  class Observer;
  class Session;

  const std::unique_ptr<Session> session_;
};

}  // namespace radiostat
