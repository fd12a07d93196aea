#include "peerlinkdCore/Activities/P2PActivityState.h"

#include <algorithm>

namespace peerlink {
namespace {

void answer(ActivityRequest& request, const ActivityOutcome& outcome, P2PActivityState::Effects& effects) {
  effects.answers.emplace_back(std::move(request.completion), outcome);
}

void answerAll(std::vector<ActivityRequest>& requests, const ActivityOutcome& outcome,
               P2PActivityState::Effects& effects) {
  for (auto& request : std::exchange(requests, {})) answer(request, outcome, effects);
}

}  // namespace

auto P2PActivityState::activate(ActivityRequest request) -> Effects {
  Effects effects;
  hold(std::move(request), effects);
  return effects;
}

auto P2PActivityState::deactivate(ActivityRequest request) -> Effects {
  Effects effects;
  release(std::move(request), effects);
  return effects;
}

auto P2PActivityState::deactivateAll(const ActivityClient& client) -> Effects {
  const auto isOfClient = [&](const auto& entry) { return entry.client == client; };
  std::erase_if(holders_, isOfClient);
  for (auto* requests : {&status_.holds, &status_.releasesOfHolds, &status_.otherReleases})
    std::erase_if(*requests, isOfClient);
  Effects effects;
  if (isOn() && holders_.empty()) enter(Phase::deactivationInProgress, effects);
  return effects;
}

auto P2PActivityState::forceDeactivate() -> Effects {
  Effects effects;
  failWaitingHolds(effects);
  if (isOn()) enter(Phase::deactivationInProgress, effects);
  return effects;
}

auto P2PActivityState::end() -> Effects {
  Effects effects;
  failWaitingHolds(effects);
  answerAll(status_.otherReleases, std::nullopt, effects);
  enter(Phase::deactivated, effects);
  return effects;
}

auto P2PActivityState::linkAnswered(Link link, ActivityOutcome outcome) -> Effects {
  Effects effects;
  if (!isInProgress()) return effects;
  (link == Link::nan ? status_.nanResult : status_.fennelResult).emplace(std::move(outcome));
  if (!status_.nanResult || !status_.fennelResult) return effects;

  const bool hasNANFailed = status_.nanResult->has_value();
  const ActivityOutcome combined = hasNANFailed ? *status_.fennelResult : std::nullopt;
  if (phase_ == Phase::activationInProgress) {
    finishActivation(std::exchange(status_, {}), combined, effects);
  } else {
    finishDeactivation(std::exchange(status_, {}), combined, effects);
  }
  return effects;
}

std::vector<ActivityClient> P2PActivityState::holders() const {
  std::vector<ActivityClient> clients;
  for (const auto& holder : holders_) clients.push_back(holder.client);
  return clients;
}

std::size_t P2PActivityState::references(const ActivityClient& client) const {
  const auto holder = std::ranges::find(holders_, client, &Holder::client);
  if (holder != holders_.end()) return holder->count;
  return std::ranges::count(status_.holds, client, &ActivityRequest::client) -
         std::ranges::count(status_.releasesOfHolds, client, &ActivityRequest::client);
}

void P2PActivityState::enter(Phase next, Effects& effects) {
  phase_ = next;
  holders_.clear();
  status_ = {};
  if (next == Phase::activationInProgress) effects.action = ActionRequired::activate;
  if (next == Phase::deactivationInProgress) effects.action = ActionRequired::deactivate;
}

void P2PActivityState::hold(ActivityRequest request, Effects& effects) {
  if (phase_ == Phase::deactivated) enter(Phase::activationInProgress, effects);
  if (isInProgress()) return status_.holds.push_back(std::move(request));

  auto holder = std::ranges::find(holders_, request.client, &Holder::client);
  if (holder == holders_.end()) holder = holders_.insert(holder, {request.client});
  if (std::exchange(holder->settings, request.settings) == request.settings || holder->count == 0) ++holder->count;
  answer(request, std::nullopt, effects);
}

void P2PActivityState::release(ActivityRequest request, Effects& effects) {
  if (isInProgress()) {
    auto& waiting = references(request.client) > 0 ? status_.releasesOfHolds : status_.otherReleases;
    return waiting.push_back(std::move(request));
  }
  const auto holder = std::ranges::find(holders_, request.client, &Holder::client);
  if (holder == holders_.end()) return answer(request, ActivityError{PeerlinkError::invalidRequest}, effects);
  if (--holder->count == 0) holders_.erase(holder);
  if (!holders_.empty()) return answer(request, std::nullopt, effects);
  enter(Phase::deactivationInProgress, effects);
  status_.otherReleases.push_back(std::move(request));
}

void P2PActivityState::failWaitingHolds(Effects& effects) {
  answerAll(status_.holds, ActivityError{PeerlinkError::invalidHandle}, effects);
  std::ranges::move(std::exchange(status_.releasesOfHolds, {}), std::back_inserter(status_.otherReleases));
}

void P2PActivityState::finishActivation(InProgressStatus waiting, const ActivityOutcome& outcome, Effects& effects) {
  if (outcome) {
    enter(Phase::deactivated, effects);
    answerAll(waiting.holds, outcome, effects);
    answerAll(waiting.releasesOfHolds, std::nullopt, effects);
    answerAll(waiting.otherReleases, std::nullopt, effects);
  } else if (waiting.holds.empty()) {
    enter(Phase::deactivationInProgress, effects);
    status_.otherReleases = std::move(waiting.otherReleases);
  } else {
    enter(Phase::activated, effects);
    replay(waiting, effects);
    answerAll(waiting.otherReleases, ActivityError{PeerlinkError::invalidRequest}, effects);
  }
}

/// A failure that a client has waited for is tried once more, and one that nobody has waited for is given up. Waiting
/// holds switch the activity on anew even after a failure, because a link forgets what it has failed to switch off.
void P2PActivityState::finishDeactivation(InProgressStatus waiting, const ActivityOutcome& outcome, Effects& effects) {
  const bool triesAgain = outcome && !waiting.otherReleases.empty() && waiting.holds.empty();
  answerAll(waiting.otherReleases, outcome, effects);
  enter(triesAgain ? Phase::deactivationInProgress : Phase::deactivated, effects);
  replay(waiting, effects);
}

void P2PActivityState::replay(InProgressStatus& waiting, Effects& effects) {
  for (auto& request : waiting.holds) hold(std::move(request), effects);
  for (auto& request : waiting.releasesOfHolds) release(std::move(request), effects);
}

}  // namespace peerlink
