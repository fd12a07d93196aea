#include "peerlinkdCore/Activities/RegistrationActivity.h"

#include <algorithm>

#include "frameworks/hopkit/ResponderMsgport.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

std::string RegistrationActivity::description() const {
  return fmt::format("traffic registration for {} to {}", key().service, key().peer);
}

void RegistrationActivity::activate(const Configuration& configuration, const ActivityClient& client,
                                    ActivityCompletion completion) {
  const bool addsReference = configuration.hasSimilarOptionsTo(expected()) || state().references(client) == 0;
  wanted_ = configuration;
  auto counted = [this, change = OptionChange{configuration, client, std::move(completion), addsReference}](
                     const ActivityOutcome& outcome) mutable {
    if (outcome || !needsUpdate(change)) return change.completion(outcome);
    nextUpdate_.push_back(std::move(change));
  };
  Activity::activate({client, std::move(counted), addsReference});
}

/// Gives what the link will have once all that is under way has succeeded.
auto RegistrationActivity::expected() const -> const Configuration& {
  if (!state().isOn()) return wanted_;
  return runningUpdates_.empty() ? given_ : runningUpdates_.back().back().configuration;
}

void RegistrationActivity::revoke() {
  notifyHolders();
  forceDeactivate();
}

void RegistrationActivity::endedByLink() {
  // An operation that is still under way reaches the link after its decision, and would register the traffic again.
  if (state().phase() == P2PActivityState::Phase::activationInProgress || (state().isOn() && !runningUpdates_.empty()))
    runOnFennel(fennelOperation(false), [](const ActivityOutcome&) {});
  notifyHolders();
  for (const auto& update : std::exchange(runningUpdates_, {})) {
    for (const auto& change : update) change.completion(ActivityError{PeerlinkError::invalidHandle});
  }
  end();
}

LinkOperation<FennelActivityControls> RegistrationActivity::fennelOperation(bool isOn) {
  if (isOn) given_ = wanted_;
  const auto call =
      isOn ? &FennelActivityControls::setTrafficRegistration : &FennelActivityControls::clearTrafficRegistration;
  return {.run = [call, registration = given_](FennelActivityControls& fennel) { (fennel.*call)(registration); },
          .done = (isOn ? "set " : "cleared ") + description(),
          .attempt = (isOn ? "set " : "clear ") + description()};
}

/// Options that equal the link's still need an update if they must undo one that is running or about to run.
bool RegistrationActivity::needsUpdate(const OptionChange& change) const {
  return !change.configuration.hasSimilarOptionsTo(given_) || !runningUpdates_.empty() || !nextUpdate_.empty();
}

void RegistrationActivity::answersWereGiven() {
  if (nextUpdate_.empty()) return;
  auto update = std::exchange(nextUpdate_, {});
  const auto latest = update.back().configuration;
  const bool isInForce = runningUpdates_.empty() && latest.hasSimilarOptionsTo(given_);
  // If the clients have released the registration already, an update would revive it.
  if (isInForce || !state().isOn()) {
    for (const auto& change : update) change.completion(std::nullopt);
    return;
  }
  runningUpdates_.push_back(std::move(update));
  runOnFennel({.run = [latest](FennelActivityControls& fennel) { fennel.updateTrafficRegistration(latest); },
               .done = fmt::format("updated traffic registration options for {} to {}", key().service, key().peer),
               .attempt = "set " + description()},
              [this](const ActivityOutcome& outcome) { finishUpdate(outcome); });
}

/// The Fennel queue is serial, so updates are answered in order.
void RegistrationActivity::finishUpdate(const ActivityOutcome& outcome) {
  const auto update = std::move(runningUpdates_.front());
  runningUpdates_.pop_front();
  if (!outcome) given_ = update.back().configuration;
  for (const auto& change : update) {
    if (outcome && change.hasGainedReference) takeReferenceBack(change.client);
    change.completion(outcome);
  }
}

/// If the client's next request only changes the options, the outcome of that one decides about the reference.
void RegistrationActivity::takeReferenceBack(const ActivityClient& client) {
  for (auto& update : runningUpdates_) {
    const auto next = std::ranges::find(update, client, &OptionChange::client);
    if (next == update.end()) continue;
    if (std::exchange(next->hasGainedReference, true)) break;
    return;
  }
  if (state().isOn()) deactivate({client});
}

void RegistrationActivity::notifyHolders() const {
  for (const auto& holder : state().holders()) notifyInvalidatedTrafficRegistration(given_, *holder);
}

void notifyInvalidatedTrafficRegistration(const RegistrationActivity::Configuration& configuration,
                                          const MsgportSession& client) {
  using Delegate = hopkit::FennelServiceDiscoveryManagerMsgportDelegate;
  client.remoteObjectProxy<Delegate>().call<&Delegate::invalidatedActiveTrafficRegistration>(configuration);
}

}  // namespace peerlink
