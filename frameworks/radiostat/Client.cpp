/*
 * Passes the client's requests to the daemon and brings the answers back in typed form. A public
 * method wraps the caller's handler with `completing` or `converting` and hands it to
 * `Session::request`, which sends the call from the serial queue and turns a failure of the link
 * into an ordinary error. Calls in the other direction reach `Observer`, which passes them to the
 * callbacks in `Options` until the session closes it. The observer must exist before the link
 * opens, because the link exports it.
 */
#include "frameworks/radiostat/Client.h"

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/RadiostatMsgport.h"
#include "platform/base/TextForm.h"
#include "platform/msgport/ServiceLink.h"

namespace radiostat {
namespace {

using platform::Dictionary, platform::Value;
using platform::msgport::Connection, platform::msgport::Failure, platform::msgport::ServiceLink;
using Daemon = RSMsgportConnectionDelegate;
using WireHandler = std::function<void(WireResponse)>;

// Drops the result and passes on the error alone. The completion is tested when the answer comes,
// since callers may leave it empty.
WireHandler completing(Completion completion) {
  return [completion = std::move(completion)](WireResponse response) {
    if (completion) completion(std::move(response.error));
  };
}

/// `convert` makes the result from the dictionary in which it has travelled.
template <class T>
WireHandler converting(ResponseHandler<T> handler, std::optional<T> (*convert)(const Dictionary&)) {
  return [handler = std::move(handler), convert](WireResponse response) {
    // A result of another type gives a null pointer, and the handler then gets an empty result.
    // `result` points into `response`, so only the error is moved out of it.
    const auto* result = response.result.get<Dictionary>();
    // The error goes along even when there is a result, so a partly filled message keeps the
    // reason for its gaps.
    if (handler) handler({result ? convert(*result) : std::nullopt, std::move(response.error)});
  };
}

// The text is for people; programs compare the code that `connectionError` sets beside it.
// Failures without a case of their own get the platform's words.
std::string explanationOf(Failure failure) {
  switch (failure) {
    case Failure::noSuchService:
      return "radiostatd is not running";
    case Failure::refused:
      return fmt::format("radiostatd admits only programs with the entitlement {}", entitlements::base);
    case Failure::unanswered:
      return "radiostatd has dropped the request, as it does when the program lacks the request's entitlement";
    default:
      return fmt::format("The request to radiostatd has failed: {}", platform::textOf(failure));
  }
}

// Lets a request whose result is a plain dictionary go through `converting` like the others.
std::optional<Dictionary> asItCame(const Dictionary& result) { return result; }

// Leaves out an entry that does not convert, so one such template does not cost the caller the
// rest. The result is never nullopt, but an empty map when nothing converts.
std::optional<std::map<std::string, Message>> templatesIn(const Dictionary& model) {
  std::map<std::string, Message> templates;
  for (const auto& [key, form] : model) {
    // A value that is no dictionary is treated like an empty one.
    auto message = messageFromDictionary(form.as<Dictionary>().value_or(Dictionary{}));
    // `emplace` keeps the first message if two keys have the same description.
    if (message) templates.emplace(key.description(), *std::move(message));
  }
  return templates;
}

}  // namespace

// The domain differs from `errorDomain`, so this error equals no `ErrorCode`, whatever its number.
platform::ErrorObject connectionError(Failure failure) {
  return {.domain = "morvanesys.msgport", .code = platform::rawValue(failure), .description = explanationOf(failure)};
}

/// Takes the daemon's calls until the client has gone.
class Client::Observer final : public RSMsgportQueryableMessageDelegate {
 public:
  explicit Observer(Options options) : options_{std::move(options)} {}

  // Only sets a flag, because the observer may outlive the client. Calls that come later no longer
  // reach the callbacks.
  void close() { isClosed_ = true; }

  void configuredMessagesDidChange(MetricIDs configured, MetricIDs interested, GroupType) override {
    if (!isClosed_ && options_.configurationChanged) options_.configurationChanged(configured, interested);
  }

  // Replies on every path: `willSubmit` if the callback takes the metric on, otherwise 0, be it
  // for a missing identifier, a closed observer or an empty callback.
  void submitQueriedMetricWithIdentifierDict(Dictionary identifier, GroupType,
                                             platform::msgport::Reply<std::int64_t> reply) override {
    const auto metricID = identifier[queryableMetricKey].integer<std::uint32_t>();
    // The callback comes last, so it runs only with a known identifier and an open observer.
    // `metricID` is tested as an optional, so metric 0 counts as present.
    const bool isAccepted = metricID && !isClosed_ && options_.metricQueried && options_.metricQueried(*metricID);
    reply(isAccepted ? willSubmit : 0);
  }

 private:
  const Options options_;
  // Atomic, because the client may be destroyed on another thread than the one that brings the
  // daemon's calls.
  std::atomic<bool> isClosed_ = false;
};

/// A request keeps the link until it is sent.
class Client::Session {
 public:
  Session(platform::SerialQueue queue, Options options) : queue_{std::move(queue)} {
    // This and `takesCalls` must be read before the options are moved into the observer. The
    // `opened` handler keeps a copy, so a random token stays the same for the life of the session.
    const auto token = options.token.empty() ? platform::UUID::random().description() : options.token;
    // Only a client that takes calls is connected before its first request.
    const bool takesCalls = options.metricQueried || options.configurationChanged;
    observer_ = std::make_shared<Observer>(std::move(options));
    link_ = ServiceLink::open({serviceName, takesCalls ? wakeUpNotice : ""}, queue_,
                              platform::msgport::ExportedObject::as<RSMsgportQueryableMessageDelegate>(observer_),
                              {.opened = [token](Connection& connection) {
                                // Nobody waits for this answer, hence the empty reply.
                                connection.call<&Daemon::establishConnection>(token, Daemon::Reply{});
                              }});
  }
  // A queued request has its own share of the link, which can therefore outlive the session.
  // Closing the observer keeps late calls away from the callbacks.
  ~Session() { observer_->close(); }

  // Takes the arguments by value, because the call is made later, when the caller's variables may
  // be gone.
  template <auto method, class... Argument>
  void request(WireHandler handler, Argument... argument) const {
    Daemon::Reply reply = [handler = std::move(handler)](platform::msgport::Answer<WireResponse> answer) {
      // The answer is either a failure of the link or the daemon's response. Both become a
      // `WireResponse`, so the handlers deal with one form only.
      const auto* failure = std::get_if<Failure>(&answer);
      handler(failure ? WireResponse{.error = connectionError(*failure)} : std::get<WireResponse>(std::move(answer)));
    };
    // Captures the link and not `this`, since the session may be destroyed before the queue gets
    // here. `mutable` lets the body move the captured arguments out.
    queue_.async([link = link_, reply = reply.release(), ... argument = std::move(argument)]() mutable {
      // Asks for the connection at the time of sending, not when the request was made.
      link->connection().template call<method>(std::move(argument)..., std::move(reply));
    });
  }

 private:
  const platform::SerialQueue queue_;
  std::shared_ptr<Observer> observer_;
  std::shared_ptr<ServiceLink> link_;
};

// Without options the token is random and the daemon's calls find no callback.
Client::Client(platform::SerialQueue queue) : Client{std::move(queue), {}} {}

Client::Client(platform::SerialQueue queue, Options options)
    : session_{std::make_unique<Session>(std::move(queue), std::move(options))} {}

// Stands here because `unique_ptr` needs the complete `Session` to destroy it.
Client::~Client() = default;

void Client::registerMessageGroup(GroupType group, Completion completion) const {
  session_->request<&Daemon::registerMessageGroup>(completing(completion), group);
}

void Client::getNewMessage(std::string key, GroupType group, ResponseHandler<Message> handler) const {
  // A dictionary that `messageFromDictionary` refuses gives an empty result, with whatever error
  // came along.
  session_->request<&Daemon::getNewMessageForKey>(converting(handler, messageFromDictionary), key, group);
}

void Client::getMessagesModel(GroupType group, ResponseHandler<std::map<std::string, Message>> handler) const {
  session_->request<&Daemon::getMessagesModel>(converting(handler, templatesIn), group);
}

void Client::ingestMessage(const Message& message, Completion completion) const {
  // The message is turned into a dictionary before this returns, so the caller may change it at
  // once.
  session_->request<&Daemon::ingestMessage>(completing(completion), toDictionary(message));
}

void Client::getMessageForUUID(std::string uuid, ResponseHandler<Message> handler) const {
  session_->request<&Daemon::getMessageForUUID>(converting(handler, messageFromDictionary), uuid);
}

void Client::submitMessage(const Message& message, GroupType group, Completion completion) const {
  session_->request<&Daemon::submitMessage>(completing(completion), toDictionary(message), group);
}

void Client::submitRadiostatMessage(RSMessage message, Completion completion) const {
  session_->request<&Daemon::submitRadiostatMessage>(completing(completion), std::move(message));
}

void Client::registerQueryableMetric(std::uint32_t metricID, Completion completion) const {
  // Wraps the number under the same key by which `Observer` reads it from the daemon's question.
  session_->request<&Daemon::registerForQueryableMessage>(
      completing(completion), Dictionary{{queryableMetricKey, metricID}}, GroupType::metricsService);
}

void Client::requestConfiguration(Completion completion) const {
  // The completion gets at most an error; the configuration itself comes through
  // `Observer::configuredMessagesDidChange`.
  session_->request<&Daemon::clientConfigChangeDelegateSet>(completing(completion), GroupType::metricsService);
}

void Client::queryNetworkActivity(ResponseHandler<Message> handler) const {
  session_->request<&Daemon::triggerQueryForNWActivity>(converting(handler, messageFromDictionary),
                                                        ReplyStyle::whenDone);
}

void Client::reportNetworkActivity(Completion completion) const {
  // Calls the same daemon method as `queryNetworkActivity`; the style tells the two apart, and
  // `completing` ignores any result.
  session_->request<&Daemon::triggerQueryForNWActivity>(completing(completion), ReplyStyle::atOnce);
}

void Client::convertWiFiStatsIntoPercentile(Dictionary statistics, std::int64_t analysisGroup,
                                            ResponseHandler<Dictionary> handler) const {
  session_->request<&Daemon::convertWiFiStatsIntoPercentile>(converting(handler, asItCame), std::move(statistics),
                                                             analysisGroup, Dictionary{});
}

void Client::triggerDatapathDiagnostics(const Message& notice, ReplyStyle style, Completion completion) const {
  // The daemon's method takes the style before the notice, the reverse of this method's
  // parameters.
  session_->request<&Daemon::triggerDatapathDiagnosticsAndCollectUpdates>(completing(completion), style,
                                                                          toDictionary(notice));
}

void Client::trigger11axPerfStudy(Completion completion) const {
  session_->request<&Daemon::trigger11axPerfStudy>(completing(completion));
}

void Client::getDpsStats(ResponseHandler<Dictionary> handler) const {
  session_->request<&Daemon::getDpsStats>(converting(handler, asItCame));
}

void Client::getUsageStats(ResponseHandler<Dictionary> handler) const {
  session_->request<&Daemon::getUsageStats>(converting(handler, asItCame));
}

void Client::trapCrashMiniTracerDumpReady(std::string interfaceName, Completion completion) const {
  session_->request<&Daemon::trapCrashMiniTracerDumpReady>(completing(completion), interfaceName);
}

void Client::lqmRuinlogNotify(std::string interfaceName, Completion completion) const {
  session_->request<&Daemon::lqmRuinlogNotify>(completing(completion), interfaceName);
}

void Client::lqmRuinlogReceiveBlock(platform::ByteString block, std::string interfaceName,
                                    Completion completion) const {
  session_->request<&Daemon::lqmRuinlogReceiveBlock>(completing(completion), std::move(block), interfaceName);
}

void Client::setDeviceAnalyticsConfiguration(Dictionary configuration, Completion completion) const {
  session_->request<&Daemon::setDeviceAnalyticsConfiguration>(completing(completion), std::move(configuration));
}

void Client::getDeviceAnalyticsConfiguration(ResponseHandler<Dictionary> handler) const {
  session_->request<&Daemon::getDeviceAnalyticsConfiguration>(converting(handler, asItCame));
}

void Client::summarizeDeviceAnalyticsForNetwork(std::string network, std::uint64_t maxAgeInDays,
                                                ResponseHandler<Dictionary> handler) const {
  session_->request<&Daemon::summarizeDeviceAnalyticsForNetwork>(converting(handler, asItCame), network, maxAgeInDays);
}

void Client::triggerDeviceAnalyticsStoreMigration(Completion completion) const {
  session_->request<&Daemon::triggerDeviceAnalyticsStoreMigration>(completing(completion));
}

void Client::killDaemon(Completion completion) const { session_->request<&Daemon::killDaemon>(completing(completion)); }

void Client::clearMessageStore(Completion completion) const {
  session_->request<&Daemon::clearMessageStore>(completing(completion));
}

void Client::sendMemoryPressureRequest(Completion completion) const {
  session_->request<&Daemon::sendMemoryPressureRequest>(completing(completion));
}

void Client::issueCountertapManagementCommand(ManagementCommand command, ResponseHandler<Dictionary> handler) const {
  // Nothing here reads the result, so a caller must look at "Success" itself and not only at the
  // error.
  session_->request<&Daemon::issueCountertapManagementCommand>(converting(handler, asItCame), command);
}

}  // namespace radiostat
