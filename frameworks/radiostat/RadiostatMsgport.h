#pragma once

#include "frameworks/radiostat/GroupType.h"
#include "frameworks/radiostat/RSMessage.h"
#include "frameworks/radiostat/Requests.h"
#include "platform/msgport/Reply.h"

/// What travels between `Client` and the daemon. `Client.h` says what each request does. A metric message travels as
/// the dictionary of `toDictionary`, because only a `Value` is read with a limit on its depth.
namespace radiostat {

/// The answer to every request. It may hold a result, an error, both or neither.
struct WireResponse {
  platform::Value result;
  std::optional<platform::ErrorObject> error;
};
BOOST_DESCRIBE_STRUCT(WireResponse, (), (result, error))

/// The daemon's side.
struct RSMsgportConnectionDelegate {
  using Dictionary = platform::Dictionary;
  using Value = platform::Value;
  using Reply = platform::msgport::Reply<WireResponse>;

  static constexpr std::string_view protocolName = "RSMsgportConnectionDelegate";
  virtual ~RSMsgportConnectionDelegate() = default;

  /// A client's first request. The result is a new token when the client has brought none.
  virtual void establishConnection(std::optional<std::string> token, Reply reply) = 0;
  virtual void registerMessageGroup(GroupType group, Reply reply) = 0;
  virtual void getMessageForUUID(std::string uuid, Reply reply) = 0;
  virtual void getNewMessageForKey(std::string key, GroupType group, Reply reply) = 0;
  virtual void getMessagesModel(GroupType group, Reply reply) = 0;
  virtual void submitMessage(Value message, GroupType group, Reply reply) = 0;
  virtual void submitRadiostatMessage(RSMessage message, Reply reply) = 0;
  virtual void ingestMessage(Value message, Reply reply) = 0;
  virtual void registerForQueryableMessage(Dictionary identifier, GroupType group, Reply reply) = 0;
  virtual void clientConfigChangeDelegateSet(GroupType group, Reply reply) = 0;
  virtual void triggerQueryForNWActivity(ReplyStyle style, Reply reply) = 0;
  virtual void convertWiFiStatsIntoPercentile(Dictionary statistics, std::int64_t analysisGroup, Dictionary groupTarget,
                                              Reply reply) = 0;
  virtual void triggerDatapathDiagnosticsAndCollectUpdates(ReplyStyle style, Value message, Reply reply) = 0;
  virtual void getDpsStats(Reply reply) = 0;
  virtual void getUsageStats(Reply reply) = 0;
  virtual void killDaemon(Reply reply) = 0;
  virtual void clearMessageStore(Reply reply) = 0;
  virtual void trapCrashMiniTracerDumpReady(std::string interfaceName, Reply reply) = 0;
  virtual void lqmRuinlogNotify(std::string interfaceName, Reply reply) = 0;
  virtual void lqmRuinlogReceiveBlock(platform::ByteString block, std::string interfaceName, Reply reply) = 0;
  virtual void trigger11axPerfStudy(Reply reply) = 0;
  virtual void setDeviceAnalyticsConfiguration(Dictionary configuration, Reply reply) = 0;
  virtual void getDeviceAnalyticsConfiguration(Reply reply) = 0;
  virtual void summarizeDeviceAnalyticsForNetwork(std::string network, std::uint64_t maxAgeInDays, Reply reply) = 0;
  virtual void triggerDeviceAnalyticsStoreMigration(Reply reply) = 0;
  virtual void sendMemoryPressureRequest(Reply reply) = 0;
  virtual void issueCountertapManagementCommand(ManagementCommand command, Reply reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RSMsgportConnectionDelegate, (),
                      (establishConnection, registerMessageGroup, getMessageForUUID, getNewMessageForKey,
                       getMessagesModel, submitMessage, submitRadiostatMessage, ingestMessage,
                       registerForQueryableMessage, clientConfigChangeDelegateSet, triggerQueryForNWActivity,
                       convertWiFiStatsIntoPercentile, triggerDatapathDiagnosticsAndCollectUpdates, getDpsStats,
                       getUsageStats, killDaemon, clearMessageStore, trapCrashMiniTracerDumpReady, lqmRuinlogNotify,
                       lqmRuinlogReceiveBlock, trigger11axPerfStudy, setDeviceAnalyticsConfiguration,
                       getDeviceAnalyticsConfiguration, summarizeDeviceAnalyticsForNetwork,
                       triggerDeviceAnalyticsStoreMigration, sendMemoryPressureRequest,
                       issueCountertapManagementCommand))

/// The client's side.
struct RSMsgportQueryableMessageDelegate {
  static constexpr std::string_view protocolName = "RSMsgportQueryableMessageDelegate";
  /// The answer of a client that is going to submit the metric. Any other number is a refusal.
  static constexpr std::int64_t willSubmit = 1;

  virtual ~RSMsgportQueryableMessageDelegate() = default;

  virtual void configuredMessagesDidChange(std::vector<std::uint32_t> configured, std::vector<std::uint32_t> interested,
                                           GroupType group) = 0;
  virtual void submitQueriedMetricWithIdentifierDict(platform::Dictionary identifier, GroupType group,
                                                     platform::msgport::Reply<std::int64_t> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RSMsgportQueryableMessageDelegate, (),
                      (configuredMessagesDidChange, submitQueriedMetricWithIdentifierDict))

}  // namespace radiostat
