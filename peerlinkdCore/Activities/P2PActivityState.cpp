#include "peerlinkdCore/Activities/P2PActivityState.h"

#include <algorithm>

namespace peerlink {
namespace {

/// A client that has gone is not answered.
void answer(ActivityRequest& request, const ActivityOutcome& outcome, P2PActivityState::Effects& effects) {
  if (std::exchange(request.client, nullptr)) effects.answers.emplace_back(std::move(request.completion), outcome);
}

}  // namespace

auto P2PActivityState::activate(ActivityRequest request) -> Effects {
  waiting_.push_back({std::move(request), /*isHold=*/true});
  return takeRequests({});
}

auto P2PActivityState::deactivate(ActivityRequest request) -> Effects {
  waiting_.push_back({std::move(request), /*isHold=*/false});
  return takeRequests({});
}

auto P2PActivityState::deactivateAll(const ActivityClient& client) -> Effects {
  const auto isOfClient = [&](const auto& entry) { return entry.client == client; };
  std::erase_if(holders_, isOfClient);
  std::erase_if(waiting_, isOfClient);
  if (isOfClient(current_)) current_.client = nullptr;
  return takeRequests({});
}

auto P2PActivityState::forceDeactivate() -> Effects { return takeRequests(abandonRequests()); }

auto P2PActivityState::end() -> Effects {
  auto effects = abandonRequests();
  answer(current_, std::nullopt, effects);
  current_ = {};
  phase_ = Phase::deactivated;
  return effects;
}

auto P2PActivityState::linkAnswered(const ActivityOutcome& outcome) -> Effects {
  Effects effects;
  if (!isInProgress()) return effects;
  auto request = std::exchange(current_, {});
  if (!request.isHold) {
    phase_ = Phase::deactivated;
    // A failure that a client has waited for is tried once more, and one that nobody has waited for is given up. A
    // waiting hold switches the activity on anew in any case, because a link forgets what it has failed to switch off.
    if (outcome && request.client && !isWantedAgain()) enter(Phase::deactivationInProgress, {}, effects);
  } else if (outcome) {
    phase_ = phase_ == Phase::updateInProgress ? Phase::activated : Phase::deactivated;
  } else {
    phase_ = Phase::activated;
    configuration_ = request.configuration;
    if (request.client) count(request);
  }
  answer(request, outcome, effects);
  return takeRequests(std::move(effects));
}

auto P2PActivityState::findHolder(const ActivityClient& client) const -> const Holder* {
  const auto found = std::ranges::find(holders_, client, &Holder::client);
  return found != holders_.end() ? &*found : nullptr;
}

void P2PActivityState::enter(Phase next, Request request, Effects& effects) {
  phase_ = next;
  current_ = std::move(request);
  effects.action = current_.isHold ? ActionRequired::activate : ActionRequired::deactivate;
}

/// Takes the waiting requests up to one that needs the link. An activity that nobody holds after that is switched off.
auto P2PActivityState::takeRequests(Effects effects) -> Effects {
  while (!isInProgress() && !waiting_.empty()) {
    auto request = std::move(waiting_.front());
    waiting_.pop_front();
    request.isHold ? hold(std::move(request), effects) : release(std::move(request), effects);
  }
  if (phase_ == Phase::activated && holders_.empty()) enter(Phase::deactivationInProgress, {}, effects);
  return effects;
}

void P2PActivityState::hold(Request request, Effects& effects) {
  if (phase_ == Phase::deactivated) return enter(Phase::activationInProgress, std::move(request), effects);
  if (!request.configuration.hasSimilarOptionsTo(configuration_))
    return enter(Phase::updateInProgress, std::move(request), effects);
  count(request);
  answer(request, std::nullopt, effects);
}

void P2PActivityState::release(Request request, Effects& effects) {
  // The activity has been refused or switched off since the client asked.
  if (phase_ == Phase::deactivated) return answer(request, std::nullopt, effects);
  const auto holder = std::ranges::find(holders_, request.client, &Holder::client);
  if (holder == holders_.end()) return answer(request, ActivityError{PeerlinkError::invalidRequest}, effects);
  if (--holder->count == 0) holders_.erase(holder);
  if (holders_.empty() && !isWantedAgain()) return enter(Phase::deactivationInProgress, std::move(request), effects);
  answer(request, std::nullopt, effects);
}

bool P2PActivityState::isWantedAgain() const { return std::ranges::any_of(waiting_, &Request::isHold); }

void P2PActivityState::count(const Request& request) {
  auto holder = std::ranges::find(holders_, request.client, &Holder::client);
  if (holder == holders_.end()) holder = holders_.insert(holder, {request.client});
  const auto settings = request.configuration.settings();
  if (std::exchange(holder->settings, settings) == settings || holder->count == 0) ++holder->count;
}

/// An operation of the link that is under way remains so, but nobody waits for an activation any more.
auto P2PActivityState::abandonRequests() -> Effects {
  Effects effects;
  holders_.clear();
  if (current_.isHold) answer(current_, ActivityError{PeerlinkError::invalidHandle}, effects);
  for (auto& request : std::exchange(waiting_, {}))
    answer(request, request.isHold ? ActivityOutcome{PeerlinkError::invalidHandle} : std::nullopt, effects);
  return effects;
}

}  // namespace peerlink
