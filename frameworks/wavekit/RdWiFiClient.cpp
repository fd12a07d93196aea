/*
 * Keeps a local copy of the daemon's state and forwards a program's requests to the daemon. The
 * shared `State` is exported over the link, so the daemon calls its `update`, which replaces parts
 * of the copy and then raises events; the getters merely read that copy. Requests go out over one
 * link, and a user agent's reports over a second one that exists only if an agent was given.
 * Outcomes come back through `replyTo`, or through a handler of its own for `scan`. Once the link
 * is ended, `isValid` is false and neither requests nor handlers get through.
 */
#include "frameworks/wavekit/RdWiFiClient.h"

#include "frameworks/wavekit/DaemonMsgport.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/msgport/ServiceLink.h"

namespace wavekit {

using platform::weakly, platform::msgport::Answer, platform::msgport::ExportedObject, platform::msgport::ServiceLink;

/// Its own link keeps the state alive until the client ends that link.
struct RdWiFiClient::State final : DaemonObserver, std::enable_shared_from_this<State> {
  explicit State(EventHandler onEvent) : onEvent{std::move(onEvent)} {}

  // A field that is absent from the update leaves its copy as it was. Events are gathered first
  // and delivered after the whole copy has been replaced, so a handler that reads the client sees
  // the new state.
  void update(StateUpdate update) override {
    isConnected = true;
    std::vector<Event> events;
    // `std::exchange` copies the new interface into place and returns the old one, so
    // `update.interface` is still intact for the comparison.
    if (update.interface) events = eventsBetween(std::exchange(interface, *update.interface), *update.interface);
    if (update.profiles && *update.profiles != profiles) {
      profiles = *std::move(update.profiles);
      // If the events of the interface already end in this one, it is not sent twice in a row.
      if (events.empty() || events.back().type != EventType::preferences) events.push_back({EventType::preferences});
    }
    if (update.scanCache) scanCache = *std::move(update.scanCache);
    if (update.anqpElements) anqpElements = *std::move(update.anqpElements);
    // Moving the content out of an optional leaves it engaged, so these tests still hold here. One
    // event stands for both caches.
    if (update.scanCache || update.anqpElements) events.push_back({EventType::scanCacheUpdated});
    if (update.event) events.push_back(*update.event);
    for (const auto& event : events) {
      // This is tested again before each event, because the handler of the previous one may have
      // ended the link.
      if (isValid() && onEvent) onEvent(event);
    }
  }

  void loseDaemon(platform::msgport::Failure) {
    // If no update has come since the last loss, there is nothing to clear, and the handler does
    // not hear of `connectionLost` again.
    if (!isConnected) return;
    // The agent gives up what the daemon has asked it for, so the daemon must see a new agent.
    if (reports) reports->hangUp();
    StateUpdate nothing{.interface = RdInterface{}, .event = Event{EventType::connectionLost}};
    // An engaged but empty list clears the copy, whereas an absent one would leave the lost
    // daemon's data in place.
    nothing.profiles.emplace();
    nothing.scanCache.emplace();
    nothing.anqpElements.emplace();
    update(std::move(nothing));
    // `update` has just set this to true, so it can be cleared only after that call.
    isConnected = false;
  }

  // Wraps a completion for the daemon's answer. An answer that holds no `Outcome` is a failure of
  // the link and becomes `noAnswer()`. The completion is skipped if the state is gone or the
  // client has ended the link.
  Reply<> replyTo(Completion done) {
    return weakly(weak_from_this(), [done = std::move(done)](State& self, const Answer<Outcome>& answer) {
      const auto* outcome = std::get_if<Outcome>(&answer);
      if (self.isValid() && done) done(outcome != nullptr ? *outcome : noAnswer());
    });
  }

  template <auto method, class... Argument>
  void request(Argument&&... argument) {
    // After `invalidate` a request is dropped silently, and its completion does not run.
    if (isValid()) requests->connection().call<method>(std::forward<Argument>(argument)...);
  }

  /// A client that is no user agent has no link for reports. The daemon leaves them unanswered on the other one.
  template <auto method, class... Argument>
  void report(Argument&&... argument) {
    // `invalidate` clears both links, so testing the one for requests is enough.
    if (isValid()) (reports ? reports : requests)->connection().call<method>(std::forward<Argument>(argument)...);
  }

  // Numbers start at 1 and are given out here rather than by the daemon, so a caller can cancel an
  // association before any answer has come. They are unique only within one client.
  AssociationID newAssociation() { return AssociationID{++associationCount}; }
  static Outcome noAnswer() { return posixError(platform::errors::notConnected); }

  bool isValid() const { return requests != nullptr; }

  const EventHandler onEvent;
  std::shared_ptr<ServiceLink> requests;  ///< It is null once the client has ended the link.
  std::shared_ptr<ServiceLink> reports;
  // Becomes true with the first update, not when the link is opened.
  bool isConnected = false;
  std::uint64_t associationCount = 0;

  RdInterface interface;
  std::vector<RdNetworkProfile> profiles;
  std::vector<CachedNetwork> scanCache;
  std::vector<RdANQPElements> anqpElements;
};

RdWiFiClient::RdWiFiClient(const platform::SerialQueue& queue, EventHandler onEvent,
                           std::shared_ptr<UserAgent> userAgent)
    : state_{std::make_shared<State>(std::move(onEvent))} {
  // The link is opened here and not in the constructor of `State`, where `weak_from_this` would
  // still be empty.
  state_->requests =
      ServiceLink::open({daemonServiceName, daemonStartedNotice}, queue, ExportedObject::as<DaemonObserver>(state_),
                        {.lost = weakly(state_->weak_from_this(), &State::loseDaemon)});
  if (userAgent) {
    // This link gets no handler for a loss. `loseDaemon`, which the other link calls, hangs it up
    // as well.
    state_->reports = ServiceLink::open({daemonAgentServiceName, daemonStartedNotice}, queue,
                                        ExportedObject::as<UserAgent>(std::move(userAgent)));
  }
}

RdWiFiClient::~RdWiFiClient() { invalidate(); }

// The state owns the links while the link for requests holds the state, and the resets break that
// cycle. `state_` itself stays, so the getters still return the last copy. A second call does no
// harm, as when the destructor follows.
void RdWiFiClient::invalidate() {
  state_->requests.reset();
  state_->reports.reset();
}

// These references last as long as the client, but the next update replaces what they refer to.
// Copy whatever must outlive the current handler.
const RdInterface& RdWiFiClient::interface() const { return state_->interface; }
const std::vector<RdNetworkProfile>& RdWiFiClient::allNetworkProfiles() const { return state_->profiles; }
const std::vector<RdANQPElements>& RdWiFiClient::cachedANQPElements() const { return state_->anqpElements; }

std::vector<RdNetwork> RdWiFiClient::cachedNetworks(const CacheQuery& query) const {
  return networksMatching(state_->scanCache, query);
}

void RdWiFiClient::scan(ScanRequest request, ScanCompletion done) {
  using Result = std::tuple<Outcome, std::vector<RdNetwork>>;
  // Follows the rules of `replyTo`, but the answer also carries the networks. It is taken by value
  // so that the list can be moved on to `done`; on failure `done` gets an empty list with the
  // error.
  auto answered = [done = std::move(done)](State& self, Answer<Result> answer) {
    if (!self.isValid() || !done) return;
    auto* result = std::get_if<Result>(&answer);
    std::apply(done, result != nullptr ? std::move(*result) : Result{State::noAnswer(), {}});
  };
  state_->request<&DaemonRequests::scan>(std::move(request), weakly(state_->weak_from_this(), std::move(answered)));
}

// Only an outcome comes back here. The elements themselves reach the copy through `update`.
void RdWiFiClient::queryANQPElements(RdNetwork network, platform::TimeInterval maxAge, Completion done) {
  state_->request<&DaemonRequests::queryANQPElements>(std::move(network), maxAge.nanoseconds(),
                                                      state_->replyTo(std::move(done)));
}

// The number is returned at once, whatever becomes of the request, and `done` tells later how it
// ended.
AssociationID RdWiFiClient::associate(AssociationRequest request, Completion done) {
  const auto association = state_->newAssociation();
  state_->request<&DaemonRequests::associate>(association, std::move(request), state_->replyTo(std::move(done)));
  return association;
}

AssociationID RdWiFiClient::connectToTetherDevice(RdTetherDevice device, bool remember, Completion done) {
  const auto association = state_->newAssociation();
  state_->request<&DaemonRequests::connectToTetherDevice>(association, std::move(device), remember,
                                                          state_->replyTo(std::move(done)));
  return association;
}

void RdWiFiClient::cancelAssociation(AssociationID association) {
  state_->request<&DaemonRequests::cancelAssociation>(association);
}

// Both forms send the same request, and an absent name stands for whichever network the machine is
// on.
void RdWiFiClient::disassociate() { state_->request<&DaemonRequests::disassociate>(std::nullopt); }
void RdWiFiClient::disassociateFrom(SSID network) {
  state_->request<&DaemonRequests::disassociate>(std::move(network));
}

void RdWiFiClient::startEAPOL(AssociationID association, Credentials account, Completion done) {
  state_->request<&DaemonRequests::startEAPOL>(association, std::move(account), state_->replyTo(std::move(done)));
}

void RdWiFiClient::startIBSSMode(SSID ssid, std::uint8_t channel, Completion done) {
  state_->request<&DaemonRequests::startIBSSMode>(std::move(ssid), channel, state_->replyTo(std::move(done)));
}

void RdWiFiClient::performAutoJoin(std::uint32_t trigger) {
  state_->request<&DaemonRequests::performAutoJoin>(trigger);
}

void RdWiFiClient::rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Completion done) {
  state_->request<&DaemonRequests::rememberWiFiProfile>(std::move(profile), event, state_->replyTo(std::move(done)));
}

void RdWiFiClient::forgetWiFiProfile(SSID ssid, ProfileEvent event, Completion done) {
  state_->request<&DaemonRequests::forgetWiFiProfile>(std::move(ssid), event, state_->replyTo(std::move(done)));
}

void RdWiFiClient::setWiFiPasswordInSystemCredstore(SSID ssid, std::optional<Password> password, Completion done) {
  state_->request<&DaemonRequests::setSystemPassword>(std::move(ssid), std::move(password),
                                                      state_->replyTo(std::move(done)));
}

void RdWiFiClient::submitTelemMetric(platform::ByteString metric, std::uint32_t metricID, Completion done) {
  state_->request<&DaemonRequests::submitTelemMetric>(std::move(metric), metricID, state_->replyTo(std::move(done)));
}

void RdWiFiClient::userAgentWillShowJoinUI(std::optional<RdNetwork> network, double timestamp) {
  state_->report<&AgentReports::willShowJoinUI>(std::move(network), timestamp);
}

void RdWiFiClient::userAgentDidEndJoin() { state_->report<&AgentReports::didEndJoin>(); }
void RdWiFiClient::userAgentCanShowDialogs() { state_->report<&AgentReports::canShowDialogs>(); }

void RdWiFiClient::foundTetherDevices(std::vector<RdTetherDevice> devices) {
  state_->report<&AgentReports::foundTetherDevices>(std::move(devices));
}

// Unlike the other reports this one has a completion, which `replyTo` wraps just as for a request.
void RdWiFiClient::receivedAutoHotspotNotificationResponse(AutoHotspotResponse response, Completion done) {
  state_->report<&AgentReports::receivedAutoHotspotResponse>(std::move(response), state_->replyTo(std::move(done)));
}

}  // namespace wavekit
