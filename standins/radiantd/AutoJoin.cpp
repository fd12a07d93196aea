#include "standins/radiantd/AutoJoin.h"

#include "WlanCtl/Morvane80211Status.h"

namespace standins::radiantd {
namespace {

constexpr TimeInterval firstBackOff = 5s;
constexpr TimeInterval longestBackOff = 300s;
constexpr TimeInterval timeForOthersJoin = 30s;
constexpr TimeInterval quietTime = 5s;
constexpr TimeInterval shortestStableLink = 10s;
constexpr TimeInterval oldestUsableOperators = 300s;

bool meansWrongPassword(const ErrorObject& failure) {
  constexpr std::int64_t statuses[] = {
      kM11ParamErr,      kM11UnspecifiedFailureErr, kM11ChallengeFailureErr,
      kM11InvalidPMKErr, kM11SupplicantTimeoutErr,  rawValue(CredentialStatus::itemNotFound)};
  return std::ranges::count(statuses, failure.code) > 0;
}

TimeInterval backOffAfter(TimeInterval last) { return std::clamp(last + last, firstBackOff, longestBackOff); }

bool isAutomatic(const Join& join) { return join.origin == Join::Origin::autoJoin; }

}  // namespace

template <class Step>
auto AutoJoin::inThisRound(Step step) {
  return [this, round = stateCount_, step = std::move(step)](auto... result) mutable {
    if (round == stateCount_) step(std::move(result)...);
  };
}

void AutoJoin::enter(State next) {
  state_ = next;
  ++stateCount_;
  pause_ = {};
  daemon_.joiner.cancelIf(isAutomatic);
  daemon_.published.changeInterface(
      [&](RdInterface& interface) { interface.isAutoJoinBusy = next == State::searching; });
}

void AutoJoin::start() {
  backOff_ = {};
  if (state_ == State::searching) return;  // If that comes too late for this round, the next one is soon.
  enter(State::due);
  beginRoundIfDue();
}

void AutoJoin::rest() {
  enter(State::resting);
  backOff_ = {};
  askedAbout_.clear();
  hasMissedUser_ = false;
  if (isLastJoinStable()) pauseAfterLoss_ = {};
  daemon_.offers.setStranded(false);
}

void AutoJoin::retry() {
  if (state_ != State::resting) start();
}

void AutoJoin::pause(TimeInterval duration) {
  enter(State::pausing);
  pause_ = {duration, queue_, [this] {
              enter(State::due);
              beginRoundIfDue();
            }};
}

void AutoJoin::backOff() {
  backOff_ = backOffAfter(backOff_);
  pause(backOff_);
}

bool AutoJoin::isLastJoinStable() const { return now() - joinedAt_ >= shortestStableLink; }

/// An access point that admits the station and drops it again must not keep the machine joining without a pause.
void AutoJoin::recoverLostLink(const RdNetwork& lost) {
  quietSince_ = now();  // The network may only blink.
  if (isLastJoinStable()) {
    pauseAfterLoss_ = {};
  } else {
    unstableAccessPoint_ = lost.bssid;
  }
  const auto duration = std::exchange(pauseAfterLoss_, backOffAfter(pauseAfterLoss_));
  duration == TimeInterval{} ? start() : pause(duration);
}

void AutoJoin::userJoinEnded() {
  quietSince_ = now();
  retry();
}

void AutoJoin::userCanBeAsked(std::uint32_t userID) {
  std::erase_if(askedAbout_, [&](const auto& question) { return question.first == userID; });
  const bool isJoined = daemon_.link.isJoined();
  if (std::exchange(hasMissedUser_, false) && (isJoined || state_ == State::searching)) {
    // The machine has chosen its network without this user's accounts. A user who has none is asked nothing.
    quietSince_ = now();
    enter(State::due);
    if (isJoined) daemon_.joiner.leave();
  }
  retry();
}

void AutoJoin::linkChanged(const Link& before) {
  const auto& link = daemon_.link;
  if (!link.isPowerOn) return rest();
  if (link.isJoined() && !before.isJoined()) joinedAt_ = now();
  const bool hasLeft = before.isJoined() && !link.network;
  if (state_ == State::searching) {
    // A link that no join of the daemon explains is another program's.
    if (link.isHeld || (link.network && !daemon_.joiner.isBusy())) enter(State::due);
  } else if (link.isJoined() && !before.isJoined() && !daemon_.joiner.isBusy()) {
    rest();
  } else if (!before.isPowerOn || link.powerChangeCount != before.powerChangeCount || (hasLeft && link.isHeld)) {
    start();
  } else if (hasLeft && link.wasLostInvoluntarily) {
    recoverLostLink(*before.network);
  } else if (hasLeft && link.wasLeftToJoin && !daemon_.joiner.isBusy()) {
    pause(timeForOthersJoin);  // Another program's join may come to nothing.
  }
  beginRoundIfDue();
}

/// If the join comes to nothing, the machine goes back to a known network, unless it had left that on purpose. No join
/// puts off the next round: a program that keeps trying in vain would keep the machine offline.
void AutoJoin::joinWillBegin(Join& join) {
  const bool isOnline = daemon_.link.isJoined() && !daemon_.joiner.isBusy();  // One that is about to go does not count.
  join.isDetour = !isAutomatic(join) && (isOnline || state_ != State::resting);
  if (join.isDetour && state_ != State::pausing) enter(State::due);
}

void AutoJoin::joinEnded(const Join& join, const Outcome& outcome) {
  if (join.origin == Join::Origin::client) pauseAfterLoss_ = {};
  if (outcome) return beginRoundIfDue();
  if (daemon_.joiner.isBusy()) return;  // A newer join is about to end this link.
  // A login may change what the machine has chosen by itself, but not what somebody else has.
  const bool hasMissedUser = hasMissedUser_ && isAutomatic(join);
  rest();
  hasMissedUser_ = hasMissedUser;
}

void AutoJoin::joinRevoked(const Join& join) {
  if (join.isDetour) pause(firstBackOff);
}

void AutoJoin::beginRoundIfDue() {
  const auto& link = daemon_.link;
  if (state_ != State::due || daemon_.joiner.isBusy()) return;
  if (link.isJoined() || !link.isPowerOn) return rest();
  if (link.isHeld || link.network) return;

  ScanRequest request;
  bool isAnyEnabled = false;
  // There is a limit to the names that one scan looks for.
  auto profiles = daemon_.known.all();
  std::ranges::stable_sort(profiles, std::greater{},
                           [today = referenceTime()](const auto& profile) { return lastChosenAt(profile, today); });
  for (const auto& profile : profiles) {
    isAnyEnabled |= !profile.isDisabled;
    if (!profile.isDisabled && profile.mayBeHidden()) request.ssids.push_back(profile.ssidData);
  }
  if (!isAnyEnabled || !daemon_.settings.joinsAutomatically || !daemon_.settings.isServiceActive) {
    return daemon_.offers.setStranded(false);
  }
  enter(State::searching);
  roundBeganAt_ = now();
  hasMissedUser_ = false;
  daemon_.scanner.scan(std::move(request), inThisRound([this](const Outcome& failure, std::vector<RdNetwork> networks) {
                         failure ? pause(firstBackOff) : queryOperators(std::move(networks), 0);
                       }));
}

void AutoJoin::queryOperators(std::vector<RdNetwork> networks, std::size_t from) {
  const auto next = std::ranges::find_if(std::span{networks}.subspan(from), &RdNetwork::isPasspoint);
  const std::size_t index = next - std::span{networks}.begin();
  if (index == networks.size() || std::ranges::none_of(daemon_.known.all(), &RdNetworkProfile::isPasspoint)) {
    return chooseCandidates(networks);
  }
  const auto network = *next;
  daemon_.anqp.query(network, oldestUsableOperators,
                     inThisRound([this, networks = std::move(networks), index](const Outcome&) mutable {
                       queryOperators(std::move(networks), index + 1);
                     }));
}

/// The network that the user has chosen last is the best, and of its access points the strongest, unless that has just
/// dropped the machine.
void AutoJoin::chooseCandidates(const std::vector<RdNetwork>& networks) {
  candidates_.clear();
  withoutPassword_.clear();
  for (const auto& network : networks) {
    const auto* profile = daemon_.known.find(network.ssidData);
    if (const auto* operators = daemon_.anqp.find(network); profile == nullptr && operators != nullptr) {
      profile = RdFindPasspointNetworkProfile(daemon_.known.all(), *operators);
    }
    if (profile == nullptr || profile->isDisabled || network.isIBSS) continue;
    if (network.matchesKnownNetworkSecurity(profile->security)) candidates_.push_back({network, *profile});
  }
  const auto unstable = std::exchange(unstableAccessPoint_, std::nullopt);
  std::ranges::stable_sort(candidates_, {}, [unstable, today = referenceTime()](const Candidate& one) {
    return std::tuple{!one.profile.isPocketshare, lastChosenAt(one.profile, today), one.network.bssid != unstable,
                      one.network.rssi};
  });
  tryNextCandidate();
}

void AutoJoin::tryNextCandidate() {
  if (candidates_.empty()) return endRound();
  const auto candidate = std::move(candidates_.back());
  candidates_.pop_back();
  const auto& network = candidate.network;
  const auto family = familyOf(candidate.profile.security);

  // If the account of the network that was just lost has expired, another network must not take its place silently.
  const auto& lastJoined = daemon_.published.interface().lastJoinedNetwork;
  const bool wasJoinedLast = lastJoined && lastJoined->ssidData == network.ssidData;
  Join join{.origin = Join::Origin::autoJoin,
            .ticket = {.association = AssociationID{++joinCount_}},
            .userID = daemon_.agents.consoleUser(),
            .request = {.network = network, .authentication = authentication::System{}},
            .usesStoredAccountOnly = isQuietRound() && !wasJoinedLast};
  if (candidate.profile.isPasspoint) {
    join.request.authentication = authentication::Passpoint{candidate.profile.domainName};
  }
  const auto question = std::pair{join.userID.value_or(0), candidate.subject()};
  const bool mayAsk = join.userID && !askedAbout_.contains(question);
  if (family == SecurityFamily::enterprise && mayAsk) join.profile = candidate.profile;
  const bool lacksUser = family == SecurityFamily::enterprise && !join.userID;
  const auto ended = [=, this](const Outcome& failure) {
    if (!failure) return;  // A success has ended the round already.
    hasMissedUser_ |= lacksUser;
    // Whoever else cancels the join ends the round first, so this is the user's answer.
    if (failure->code == errors::cancelled) askedAbout_.insert(question);
    if (failure->code == errors::cancelled || failure->code == errors::poweredOff) return pause(firstBackOff);
    if (family == SecurityFamily::personal && meansWrongPassword(*failure)) withoutPassword_.push_back(network);
    // The access points of a network share its accounts, and a server may lock one that fails too often.
    if (family == SecurityFamily::enterprise && (daemon_.link.network || failure->code == errors::accessDenied)) {
      std::erase_if(candidates_, [&](const Candidate& other) { return other.subject() == question.second; });
    }
    queue_.async(inThisRound([this] { tryNextCandidate(); }));
  };
  daemon_.joiner.begin(std::move(join), inThisRound(ended));
}

bool AutoJoin::isQuietRound() const { return roundBeganAt_ - quietSince_ < quietTime; }

void AutoJoin::endRound() {
  const auto userID = daemon_.agents.consoleUser();
  const bool isAsking = userID && invitations_.contains(*userID);
  backOff();
  if (isAsking || isQuietRound()) return;
  // The user may have declined, or come to the machine, since the network was tried.
  const auto locked = std::ranges::find_if(withoutPassword_, [&](const RdNetwork& network) {
    return userID && !askedAbout_.contains({*userID, network.ssidData});
  });
  locked != withoutPassword_.end() ? invite(*userID, *locked) : daemon_.offers.setStranded(true);
}

void AutoJoin::invite(std::uint32_t userID, const RdNetwork& network) {
  invitations_[userID] = network.ssidData;
  const auto answered = [this, userID, ssid = network.ssidData](const msgport::Answer<Outcome>& answer) {
    invitations_.erase(userID);
    const auto failure = outcomeOf(answer);
    if (!failure) return;
    if (failure->code == errors::cancelled) {
      askedAbout_.emplace(userID, ssid);
      return retry();
    }
    // A user who has logged out, or whose access point has gone meanwhile, has not declined. They are asked again once
    // they could read why.
    quietSince_ = now();
  };
  daemon_.agents.of(userID).call<&UserAgent::joinWiFiNetworkWithUserAgent>(network, referenceTime(), answered);
}

}  // namespace standins::radiantd
