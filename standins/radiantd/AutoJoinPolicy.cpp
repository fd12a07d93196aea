#include "standins/radiantd/AutoJoinPolicy.h"

namespace standins::radiantd {
namespace {

constexpr auto timeForOthersJoin = 30s;
constexpr TimeInterval shortestStableLink = 10s;
/// After a change, this many searches ask and offer nothing. The network may only blink.
constexpr int silentSearches = 1;
constexpr int failuresOfUnreliable = 5;

TimeInterval pauseAfter(int failures) {
  constexpr auto shortestPause = 5s, longestPause = 300s;
  constexpr int mostDoublings = 6;
  if (failures <= 0) return {};
  return std::min(shortestPause * (1 << std::min(failures - 1, mostDoublings)), longestPause);
}

}  // namespace

void AutoJoinPolicy::wait(TimePoint until) {
  phase_ = Phase::waiting;
  searchAt_ = until;
}

auto AutoJoinPolicy::start(const Circumstances& now) -> Decision {
  fruitlessSearches_ = shortLinks_ = 0;
  // A network that kept failing gets one more try. While others are in range, nothing else would show its recovery.
  for (auto& [subject, count] : failures_) count = std::min(count, failuresOfUnreliable - 1);
  if (phase_ != Phase::searching) wait(now.time);  // If the change comes too late for this search, the next is soon.
  return proceed(now);
}

auto AutoJoinPolicy::retry(const Circumstances& now) -> Decision {
  // A join changes the known networks just before it ends.
  return phase_ == Phase::resting || now.link.isJoined() ? Decision{} : start(now);
}

auto AutoJoinPolicy::rest() -> Decision {
  phase_ = Phase::resting;
  fruitlessSearches_ = 0;
  declined_.clear();
  return {Action::withdraw};
}

auto AutoJoinPolicy::proceed(const Circumstances& now) -> Decision {
  if (phase_ != Phase::waiting || now.time < searchAt_ || now.isJoinerBusy) return {};
  if (now.link.isJoined() || !now.link.isPowerOn) return rest();
  if (now.link.isHeld || now.link.network) return {};
  if (!now.maySearch) return {Action::withdraw};
  phase_ = Phase::searching;
  hasMissedUser_ = false;
  return {Action::search};
}

auto AutoJoinPolicy::linkChanged(const Link& before, const Circumstances& now) -> Decision {
  const auto& link = now.link;
  const bool hasJoined = link.isJoined() && !before.isJoined(), hasLeft = before.isJoined() && !link.network;
  if (hasJoined) {
    joinedAt_ = now.time;
    joined_ = {};
    if (!now.isJoinerBusy) hasMissedUser_ = false;  // Another program has chosen this network.
  }
  if (!link.isPowerOn) return rest();
  if (phase_ == Phase::searching) {
    // A link that no join of the daemon explains is another program's.
    if (link.isHeld || (link.network && !now.isJoinerBusy)) wait(now.time);
  } else if (hasJoined && !now.isJoinerBusy) {
    return rest();
  } else if (!before.isPowerOn || link.powerChangeCount != before.powerChangeCount || (hasLeft && link.isHeld)) {
    return start(now);
  } else if (hasLeft && link.wasLostInvoluntarily) {
    const bool wasShort = now.time - joinedAt_ < shortestStableLink;
    shortLinks_ = wasShort ? shortLinks_ + 1 : 0;
    if (wasShort) failures_.insert(joined_);
    wait(now.time + pauseAfter(shortLinks_ - 1));
  } else if (hasLeft && link.wasLeftToJoin && !now.isJoinerBusy) {
    wait(now.time + timeForOthersJoin);  // Another program's join may come to nothing.
  }
  return proceed(now);
}

/// No join puts off the next search: a program that keeps trying in vain would keep the machine offline.
auto AutoJoinPolicy::joinWillBegin(const Join& join, const Circumstances& now) -> Decision {
  if (join.isAutomatic) return {};
  const bool isOnline = now.link.isJoined() && !now.isJoinerBusy;  // A link that is about to go does not count.
  isOnDetour_ = isOnline || phase_ != Phase::resting;
  if (isOnDetour_ && phase_ != Phase::waiting) wait(now.time);
  return {};
}

auto AutoJoinPolicy::joinEnded(const Join& join, const Outcome& outcome, const Circumstances& now) -> Decision {
  if (outcome) {
    if (phase_ != Phase::searching || !now.link.isPowerOn) return proceed(now);
    candidateFailed(*outcome, join, now);
    return tryNext(now);
  }
  if (now.isJoinerBusy) return {};  // A newer join is about to end this link.
  if (join.isAutomatic) {
    const auto subject = candidates_.back().subject();
    joined_ = {subject, failures_[subject] + 1};
    failures_.erase(subject);
  } else {
    hasMissedUser_ = false;
    shortLinks_ = 0;
    failures_.clear();
  }
  return rest();
}

auto AutoJoinPolicy::joinRevoked(const Circumstances& now) -> Decision { return isOnDetour_ ? start(now) : Decision{}; }

auto AutoJoinPolicy::networksHeard(std::optional<std::vector<Candidate>> networks, const Circumstances& now)
    -> Decision {
  if (phase_ != Phase::searching) return {};
  if (!networks) fruitlessSearches_ = 0;  // The next search is soon.
  locked_.clear();
  candidates_ = std::move(networks).value_or(std::vector<Candidate>{});
  std::erase_if(candidates_, [](const Candidate& one) {
    return one.profile.isDisabled || one.profile.isPocketshare || one.network.isIBSS ||
           !one.network.matchesKnownNetworkSecurity(one.profile.security);
  });
  return tryNext(now);
}

/// The network that the user has chosen last is the best unless it keeps failing, and of its access points the
/// strongest, unless that has just dropped the machine.
auto AutoJoinPolicy::tryNext(const Circumstances& now) -> Decision {
  if (candidates_.empty()) return endSearch(now);
  const auto unstable = shortLinks_ > 0 && now.lastNetwork ? now.lastNetwork->bssid : std::nullopt;
  const auto best = std::ranges::max_element(candidates_, {}, [&](const Candidate& one) {
    const auto failed = failures_.find(one.subject());
    const bool isReliable = failed == failures_.end() || failed->second < failuresOfUnreliable;
    return std::tuple{isReliable, one.chosenAt, one.network.bssid != unstable, one.network.rssi};
  });
  std::iter_swap(best, std::prev(candidates_.end()));
  const auto& next = candidates_.back();
  return {Action::join, next, mayAsk(next, now)};
}

void AutoJoinPolicy::candidateFailed(const ErrorObject& failure, const Join& join, const Circumstances& now) {
  const auto failed = std::move(candidates_.back());
  candidates_.pop_back();
  const bool lacksSecret = failure.code == rawValue(CredentialStatus::itemNotFound);
  failures_[failed.subject()] += lacksSecret ? 0 : 1;
  if (!failed.needsAccount()) {
    const bool hasPassword = familyOf(failed.profile.security) != SecurityFamily::open;
    if (hasPassword && mayBeWrongPassword(failure)) locked_.push_back(failed);
    return;
  }
  hasMissedUser_ |= !join.userID && lacksSecret;
  // Whoever else cancels the join ends the search first, so this is the user's answer.
  if (join.userID && failure.code == errors::cancelled) declined_.emplace(*join.userID, failed.subject());
  // The access points of a network share its accounts, and a server may lock one that fails too often.
  if (now.link.network || failure.code == errors::accessDenied) {
    std::erase_if(candidates_, [&](const Candidate& other) { return other.subject() == failed.subject(); });
  }
}

auto AutoJoinPolicy::endSearch(const Circumstances& now) -> Decision {
  const auto locked = std::ranges::find_if(locked_, [&](const Candidate& one) { return mayAsk(one, now); });
  const bool isSilent = fruitlessSearches_ < silentSearches, hasTried = !failures_.empty();
  // Only tries in vain must stay rare. A search alone disturbs nobody, and finds a router soon after its return. Many
  // such searches do not make the pause after the next try longer, because that router may refuse at first.
  constexpr TimeInterval longestPauseWithoutTry = 60s;
  const auto pause = pauseAfter(fruitlessSearches_ + 1);
  wait(now.time + (hasTried ? pause : std::min(pause, longestPauseWithoutTry)));
  if (hasTried || pause < longestPauseWithoutTry) ++fruitlessSearches_;
  failures_.clear();  // While no network lets the machine in, none is worse than the others.
  if (locked != locked_.end()) {
    asked_[*now.userID] = locked->subject();
    return {.action = Action::ask, .candidate = *locked, .userID = *now.userID};
  }
  return {isSilent || asked_.contains(now.userID.value_or(0)) ? Action::none : Action::offer};
}

/// This alone tells whom the machine may ask, and when.
bool AutoJoinPolicy::mayAsk(const Candidate& candidate, const Circumstances& now) const {
  // Another network must not silently take the place of the one whose account has just expired.
  const bool isLast = now.lastNetwork && now.lastNetwork->ssidData == candidate.network.ssidData;
  const bool isSilent = fruitlessSearches_ < silentSearches && !(candidate.needsAccount() && isLast);
  return now.userID && !isSilent && !asked_.contains(*now.userID) &&
         !declined_.contains({*now.userID, candidate.subject()});
}

auto AutoJoinPolicy::userCame(std::uint32_t userID, const Circumstances& now) -> Decision {
  std::erase_if(declined_, [&](const auto& question) { return question.first == userID; });
  const bool isJoined = now.link.isJoined();
  if (std::exchange(hasMissedUser_, false) && (isJoined || phase_ == Phase::searching)) {
    fruitlessSearches_ = 0;
    wait(now.time);
    return isJoined ? Decision{Action::leave} : proceed(now);
  }
  return retry(now);
}

auto AutoJoinPolicy::userAnswered(std::uint32_t userID, const Outcome& outcome, const Circumstances& now) -> Decision {
  const auto subject = asked_.extract(userID).mapped();
  const bool wasAsked = outcome && outcome->code != errors::busy;  // An agent asks its user one thing at a time.
  if (!wasAsked || phase_ == Phase::resting) return {};
  // A user whose answer has failed may be reading why, so the next search is silent. One who has declined needs another
  // way online at once.
  const bool hasDeclined = outcome->code == errors::cancelled;
  fruitlessSearches_ = hasDeclined ? silentSearches : 0;
  if (hasDeclined) declined_.emplace(userID, subject);
  if (hasDeclined && phase_ == Phase::waiting) wait(now.time);
  return proceed(now);
}

bool AutoJoinPolicy::isAsking(std::uint32_t userID, const SSID& ssid) const {
  const auto asked = asked_.find(userID);
  return asked != asked_.end() && asked->second == ssid;
}

}  // namespace standins::radiantd
