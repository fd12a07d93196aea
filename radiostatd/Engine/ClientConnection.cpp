#include "radiostatd/Engine/ClientConnection.h"

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/RadiostatMsgport.h"
#include "frameworks/radiostat/Templates.h"
#include "platform/msgport/Connection.h"
#include "platform/msgport/Entitlements.h"
#include "platform/sinks/EventSink.h"
#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Engine/ManagementCommands.h"
#include "radiostatd/Engine/RSEngine.h"
#include "radiostatd/Engine/RequestTable.h"
#include "radiostatd/Percentiles/DistributionStore.h"

namespace radiostatd {
namespace {

WireResponse response(const std::optional<RSError>& error, Value result = {}) {
  return {std::move(result), error ? std::optional{error->object()} : std::nullopt};
}

WireResponse response(const Outcome<Message>& outcome) {
  return response(outcome.error, outcome.result ? toDictionary(*outcome.result) : Value{});
}

WireResponse response(const Outcome<Dictionary>& outcome) {
  return response(outcome.error, outcome.result ? *outcome.result : Value{});
}

Studies::Completion completionOf(msgport::Reply<WireResponse> reply) {
  return [reply = std::move(reply)](std::optional<RSError> error) mutable { reply(response(error)); };
}

/// Reads a message that a client has sent. The outcome has either the message or an error.
Outcome<Message> clientMessage(const Value& form) {
  if (form.isNull()) {
    logger.logError("A client tried to submit a NULL message");
    return {.error = ErrorCode::lacksRequiredArgument};
  }
  auto message = form.get<Dictionary>() ? messageFromDictionary(*form.get<Dictionary>()) : std::nullopt;
  if (!message) return {.error = ErrorCode::submissionModelFailure};
  return {.result = std::move(message)};
}

/// Sends one analytics event with those of the metric's values that have the option `sendAsEvent`.
void sendAsAnalyticsEvent(const RSMessage& metric) {
  Dictionary payload;
  for (const auto& [key, entry] : metric.metricInfo) {
    const bool isMarked = entry[kRSMessageOptions].number<std::uint64_t>().value_or(0) & RSMessage::sendAsEvent;
    if (isMarked && !entry[kRSMessageValue].isNull()) payload.set(key, entry[kRSMessageValue]);
  }
  if (!payload.empty()) eventSink::send(metric.metricName, payload);
}

void logConnection(std::string_view event, const msgport::Peer& peer) {
  logger.log("Msgport: {} Msgport CONNECTION [pid={}, euid={}, egid={}] {}", event, peer.processID, peer.userID,
             peer.groupID, peer.executable);
}

/// The daemon's end of one client's connection, which keeps it alive. It checks each request against its rule in
/// `RequestTable.h`, hands it to a part of the engine, and answers.
class ClientConnection final : public RSMsgportConnectionDelegate {
 public:
  ClientConnection(RSEngine& engine, const std::shared_ptr<msgport::Connection>& connection)
      : engine_{engine}, connection_{connection}, peer_{connection->peer()} {}

  // Tokens and groups

  void establishConnection(std::optional<std::string> token, Reply reply) override {
    if (token && (token->empty() || token->size() > longestToken))
      return reply(response(ErrorCode::lacksRequiredArgument));
    if (!begin(requests::establishConnection, reply)) return;
    if (!token) {
      logger.logDebug("Msgport: Connection from pid={} without token. Generating a token for the reply",
                      peer_.processID);
    }
    token_ = token ? *token : UUID::random().description();
    logger.log("Msgport: Token: {} is for: {}", trimTokenForLogging(token_), peer_);
    reply({.result = token ? Value{} : token_});
    engine_.clients.add(token_, connection_.lock());
    engine_.registrations.clientDidConnect(token_);
  }

  void registerMessageGroup(GroupType group, Reply reply) override {
    if (!engine_.registrations.holds(token_, group) && !token_.empty()) count(requests::registerMessageGroup);
    confirm(std::move(reply), registerGroup(group));
  }

  void registerForQueryableMessage(Dictionary identifier, GroupType group, Reply reply) override {
    if (!admit(requests::registerForQueryableMessage, reply)) return;
    if (identifier.size() != 1) return reply(response(ErrorCode::incorrectNumberOfQueryableIdentifiers));
    count(requests::registerForQueryableMessage);
    auto error = engine_.registrations.addQueryable(token_, group, identifier);
    if (error == RSError{ErrorCode::queryableMetricsAlreadyRegisteredForProcess}) error.reset();
    confirm(std::move(reply), error);
  }

  void clientConfigChangeDelegateSet(GroupType group, Reply reply) override {
    if (!admit(requests::clientConfigChangeDelegateSet.in(group), reply)) return;
    if (engine_.registrations.tellConfiguration(token_, group)) {
      count(requests::clientConfigChangeDelegateSet);
    } else {
      logger.log("Submitter is not of Telem type, so config changes don't make sense.");
    }
    reply({});
  }

  // Messages

  void getNewMessageForKey(std::string key, GroupType group, Reply reply) override {
    if (begin(requests::getNewMessageForKey.in(group), reply)) reply(response(engine_.messages.newMessage(group, key)));
  }

  void getMessagesModel(GroupType group, Reply reply) override {
    if (!begin(requests::getMessagesModel.in(group), reply)) return;
    const auto model = readModel(group);
    Dictionary templates;
    for (const auto& [key, message] : model.templates) templates.set(key, toDictionary(message));
    reply(response(model.isComplete ? std::nullopt : std::optional<RSError>{ErrorCode::fileSystemError}, templates));
  }

  void ingestMessage(Value form, Reply reply) override {
    if (!begin(requests::ingestMessage, reply)) return;
    const auto [message, error] = clientMessage(form);
    if (!message) return reply(response(error));
    // The store would drop every other message to make room for this one, and then this one too.
    if (archiveOf(*message).size() > RSMessageTelemStore::capacity) {
      return reply(response(ErrorCode::submissionModelFailure));
    }
    engine_.store.updateMessage(*message);
    engine_.saving.whenSaved([reply = std::move(reply)](bool isOnDisk) mutable {
      reply(response(isOnDisk ? std::nullopt : std::optional<RSError>{ErrorCode::fileSystemError}));
    });
  }

  void getMessageForUUID(std::string uuid, Reply reply) override {
    if (!begin(requests::getMessageForUUID, reply)) return;
    const auto message = engine_.store.messageForUUID(uuid);
    reply(message ? WireResponse{toDictionary(*message)} : response(ErrorCode::messageNoMessageForUUID));
  }

  void clearMessageStore(Reply reply) override {
    if (!begin(requests::clearMessageStore, reply)) return;
    engine_.store.clearMessageStore();
    confirm(std::move(reply));
  }

  void submitMessage(Value form, GroupType group, Reply reply) override {
    if (!begin(requests::submitMessage.in(group), reply)) return;
    const auto [message, error] = clientMessage(form);
    confirm(std::move(reply), message ? engine_.registrations.submit(token_, group, *message) : error);
  }

  void submitRadiostatMessage(RSMessage metric, Reply reply) override {
    if (!begin(requests::submitRadiostatMessage, reply)) return;
    if (metric.metricName == kRSMessageMetricNameLinkChange) {
      engine_.messages.populator.signalPotentialNewCTPChannels();  // This needs no values.
    } else if (metric.metricName.empty() || metric.metricInfo.empty()) {
      logger.logError("NULL metricName or NULL metricInfo");
      return reply(response(ErrorCode::lacksRequiredArgument));
    }
    if (metric.options & RSMessage::sendAsEvent) sendAsAnalyticsEvent(metric);
    reply({});
  }

  // Network activity

  void triggerQueryForNWActivity(ReplyStyle style, Reply reply) override {
    constexpr auto group = GroupType::networkActivity;
    if (style != ReplyStyle::atOnce) {
      if (!begin(requests::triggerQueryForNWActivity.in(group), reply)) return;
      const auto activity = engine_.queryNetworkActivity();
      if (activity.error) {
        logger.logError("Reply style 1, returning with NWA status {}", *activity.error);
      } else {
        logger.logDebug("Reply style 1, returning with NWA status Success");
      }
      return reply(response(activity));
    }
    if (!begin(requests::triggerQueryForNWActivity, reply)) return;
    reply({});
    if (registerGroup(group).has_value()) return;
    const auto [activity, error] = engine_.queryNetworkActivity();
    const bool hasReadings = error != RSError{ErrorCode::internalError};
    if (hasReadings) engine_.registrations.submit(token_, group, *activity);
  }

  /// No distribution depends on the group's target.
  void convertWiFiStatsIntoPercentile(Dictionary statistics, std::int64_t analysisGroup, Dictionary /*groupTarget*/,
                                      Reply reply) override {
    if (!begin(requests::convertWiFiStatsIntoPercentile, reply)) return;
    if (const auto distribution = NWActivityDistributionStoreDescriptor::withGroup(analysisGroup)) {
      const auto percentiles = distribution->findInterpolatedPercentileFromWiFiStats(statistics);
      if (!percentiles.error) return reply(response(percentiles));
    } else {
      logger.logError("Failed to create NWActivityDistributionStoreDescriptor");
    }
    logger.logError("Failed to reply percentileWiFiStats");
    reply(response(ErrorCode::internalError));
  }

  // Studies

  void triggerDatapathDiagnosticsAndCollectUpdates(ReplyStyle style, Value form, Reply reply) override {
    const auto& rule = requests::triggerDatapathDiagnostics;
    if (!begin(style == ReplyStyle::whenDone ? rule.in(GroupType::datapathDiagnostics) : rule, reply)) return;
    auto [notice, error] = clientMessage(form);
    if (!notice) return reply(response(error));
    if (archiveOf(*notice).size() > Studies::largestNotice) return reply(response(ErrorCode::submissionModelFailure));
    engine_.studies.triggerDatapathDiagnostics(*std::move(notice), style, completionOf(std::move(reply)));
  }

  void trigger11axPerfStudy(Reply reply) override {
    if (!begin(requests::trigger11axPerfStudy, reply)) return;
    if (token_.empty()) {
      logger.logError("Told to trigger 11ax perf study, but didn't get a process token.");
      return reply(response(ErrorCode::internalError));
    }
    const auto submit = [&registrations = engine_.registrations, token = token_](const Message& metric) {
      return registrations.submit(token, GroupType::metricsService, metric);
    };
    engine_.studies.trigger11AXPerfStudy(submit, completionOf(std::move(reply)));
  }

  void getDpsStats(Reply reply) override {
    if (begin(requests::getDpsStats, reply)) reply({engine_.studies.dpsStats()});
  }

  // Dumps of the firmware. These requests are notices: the answer only acknowledges.

  void trapCrashMiniTracerDumpReady(std::string interfaceName, Reply reply) override {
    serveDump(requests::trapCrashMiniTracerDumpReady, "trap crash mini tracer dump", interfaceName, reply,
              &RSMorvane80211::grabAndSubmitFWTrapInfo);
  }

  void lqmRuinlogNotify(std::string interfaceName, Reply reply) override {
    serveDump(requests::lqmRuinlogNotify, "lqmRuinlog", interfaceName, reply, &RSMorvane80211::grabAndSubmitLqmMetrics);
  }

  void lqmRuinlogReceiveBlock(ByteString block, std::string interfaceName, Reply reply) override {
    serveDump(requests::lqmRuinlogReceiveBlock, "lqmRuinlog", interfaceName, reply,
              [&](RSMorvane80211& interface) { return interface.submitLqmMetrics(block); });
  }

  // Device analytics

  void setDeviceAnalyticsConfiguration(Dictionary configuration, Reply reply) override {
    if (!begin(requests::setDeviceAnalyticsConfiguration, reply)) return;
    reply(response(engine_.deviceAnalytics.setConfiguration(configuration)));
  }

  void getDeviceAnalyticsConfiguration(Reply reply) override {
    if (begin(requests::getDeviceAnalyticsConfiguration, reply)) reply({engine_.deviceAnalytics.configuration()});
  }

  void summarizeDeviceAnalyticsForNetwork(std::string network, std::uint64_t maxAgeInDays, Reply reply) override {
    if (!begin(requests::summarizeDeviceAnalyticsForNetwork, reply)) return;
    reply({engine_.deviceAnalytics.summarizeForNetwork(network, maxAgeInDays)});
  }

  void triggerDeviceAnalyticsStoreMigration(Reply reply) override {
    const auto logResult = [](RSError error) {
      logger.log("Result for triggerDeviceAnalyticsStoreMigrationAndReply via Msgport - Error: {}", error.reason());
    };
    if (!begin(requests::triggerDeviceAnalyticsStoreMigration, reply)) return logResult(ErrorCode::notRegistered);
    logResult(ErrorCode::unsupportedByEndpoint);
    reply(response(ErrorCode::unsupportedByEndpoint));
  }

  // Maintenance

  void getUsageStats(Reply reply) override {
    if (begin(requests::getUsageStats, reply)) reply({engine_.usageSnapshot()});
  }

  void sendMemoryPressureRequest(Reply reply) override {
    if (!begin(requests::sendMemoryPressureRequest, reply)) return;
    engine_.handleMemoryWarning(/*isCritical=*/true);
    reply({});
  }

  void issueCountertapManagementCommand(ManagementCommand command, Reply reply) override {
    if (!begin(requests::issueCountertapManagementCommand, reply)) return;
    reply(response(runManagementCommand(engine_, command)));
    logger.log("msgportConnection _issueCountertapManagementCommand complete");
  }

  void killDaemon(Reply reply) override {
    if (!begin(requests::killDaemon, reply)) return;
    reply({});
    engine_.terminate();
  }

 private:
  /// Admits the request and counts it. When it gives false, `reply` has been dealt with.
  bool begin(const RequestRule& rule, Reply& reply) {
    if (!admit(rule, reply)) return false;
    count(rule);
    return true;
  }

  bool admit(const RequestRule& rule, Reply& reply) const {
    if (!rule.entitlement.empty() && !msgport::isEntitled(peer_, rule.entitlement)) {
      logger.logError("Msgport: ERROR: {} ({}) is not entitled with {}, rejecting its request",
                      trimTokenForLogging(token_), peer_.processID, rule.entitlement);
      if (rule.explainsRefusal) reply(response(ErrorCode::clientNotEntitled));
      return false;
    }
    if (!rule.announcement.empty()) logger.log("{}", rule.announcement);
    if (isRegisteredFor(rule)) return true;
    logger.logError("token {} not registered, bailing", trimTokenForLogging(token_));
    reply(response(ErrorCode::notRegistered));
    return false;
  }

  bool isRegisteredFor(const RequestRule& rule) const {
    switch (rule.needs) {
      case RequestRule::Needs::nothing:
        return true;
      case RequestRule::Needs::token:
        return !token_.empty();
      case RequestRule::Needs::anyGroup:
        return engine_.registrations.holdsAnyGroup(token_);
      case RequestRule::Needs::group:
        return engine_.registrations.holds(token_, rule.group);
    }
    return false;
  }

  /// Answers a request that changes what outlives the daemon, as soon as the change does. On a full disk the change
  /// holds all the same.
  void confirm(Reply reply, std::optional<RSError> error = {}) {
    engine_.saving.whenSaved([reply = std::move(reply), error](bool) mutable { reply(response(error)); });
  }

  void count(const RequestRule& rule) { engine_.usage.count(rule.counter); }

  std::optional<RSError> registerGroup(GroupType group) {
    if (!token_.empty()) return engine_.registrations.add(token_, group);
    logger.logError("couldn't get process name for connection");
    return ErrorCode::internalError;
  }

  void serveDump(const RequestRule& rule, std::string_view dump, const std::string& interfaceName, Reply& reply,
                 const std::function<bool(RSMorvane80211&)>& submit) {
    if (!begin(rule, reply)) return;
    if (const auto interface = RSMorvane80211::withInterfaceName(interfaceName)) {
      submit(*interface);
    } else {
      logger.logError("No Morvane80211 wrapper to process {} with!", dump);
    }
    reply({});
  }

  RSEngine& engine_;
  const std::weak_ptr<msgport::Connection> connection_;
  const msgport::Peer peer_;
  std::string token_;  ///< Empty before the handshake. No group is ever held under the empty token.
};

}  // namespace

bool acceptClient(RSEngine& engine, const std::shared_ptr<msgport::Connection>& connection) {
  if (!msgport::isEntitled(connection->peer(), entitlements::base)) {
    logger.logError("Msgport: Connection from client not entitled, will not accept {}", connection->peer());
    return false;
  }
  connection->setExportedObject(
      msgport::ExportedObject::as<RSMsgportConnectionDelegate>(std::make_shared<ClientConnection>(engine, connection)));
  connection->setInvalidationHandler([&engine, &ended = *connection](msgport::Failure) {
    logConnection("INVALIDATED", ended.peer());
    engine.clients.remove(ended);
  });
  connection->resume();
  logConnection("ADDED", connection->peer());
  return true;
}

}  // namespace radiostatd
