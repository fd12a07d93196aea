#include "standins/radiantd/AutoJoin.h"

namespace standins::radiantd {

auto AutoJoin::circumstances() const -> Policy::Circumstances {
  const auto& settings = daemon_.settings;
  return {.time = now(),
          .link = daemon_.link,
          .lastNetwork = daemon_.published.interface().lastJoinedNetwork,
          .isJoinerBusy = daemon_.joiner.isBusy(),
          .maySearch = settings.joinsAutomatically && settings.isServiceActive &&
                       !std::ranges::all_of(daemon_.known.all(), &RdNetworkProfile::isDisabled),
          .userID = daemon_.agents.consoleUser()};
}

void AutoJoin::carryOut(const Policy::Decision& decision) {
  const bool isSearching = policy_.phase() == Policy::Phase::searching;
  const bool isPausing = policy_.phase() == Policy::Phase::waiting && policy_.searchAt() > now();
  pause_ = isPausing ? Timer{policy_.searchAt() - now(), queue_, [this] { proceed(); }} : Timer{};
  if (!isSearching) daemon_.joiner.cancelIf(std::mem_fn(&Join::isAutomatic));
  daemon_.published.changeInterface([&](RdInterface& interface) { interface.isAutoJoinBusy = isSearching; });

  switch (decision.action) {
    case Policy::Action::none:
      return;
    case Policy::Action::search:
      return search();
    case Policy::Action::join:
      return join(*decision.candidate, decision.mayAsk);
    case Policy::Action::ask:
      return ask(decision.userID, decision.candidate->network);
    case Policy::Action::offer:
      return daemon_.offers.offer();
    case Policy::Action::withdraw:
      return daemon_.offers.withdraw();
    case Policy::Action::leave:
      return daemon_.joiner.leave();
  }
}

void AutoJoin::search() {
  // There is a limit to the names that one scan looks for.
  auto profiles = daemon_.known.all();
  std::ranges::stable_sort(profiles, std::greater{}, lastChosenAt);
  ScanRequest request;
  for (const auto& profile : profiles) {
    if (!profile.isDisabled && profile.mayBeHidden()) request.ssids.push_back(profile.ssidData);
  }
  daemon_.scanner.scan(std::move(request), [this, search = ++stepCount_](const Outcome& failure, auto networks) {
    if (search != stepCount_) return;
    if (failure) return carryOut(policy_.networksHeard(std::nullopt, circumstances()));
    queryOperators(networks, withUnknownOperator(networks));
  });
}

auto AutoJoin::withUnknownOperator(std::vector<RdNetwork> networks) const -> std::vector<RdNetwork> {
  if (std::ranges::none_of(daemon_.known.all(), &RdNetworkProfile::isPasspoint)) return {};
  std::erase_if(networks, [this](const auto& network) {
    return !network.isPasspoint || daemon_.known.find(network.ssidData) != nullptr;
  });
  std::ranges::stable_sort(networks, std::greater{}, &RdNetwork::rssi);
  networks.resize(std::min(networks.size(), ANQPCache::mostAnswers));
  return networks;
}

void AutoJoin::queryOperators(std::vector<RdNetwork> networks, std::vector<RdNetwork> unasked) {
  constexpr auto oldestUsableAnswer = 300s;
  if (unasked.empty()) return carryOut(policy_.networksHeard(knownAmong(networks), circumstances()));
  const auto network = std::move(unasked.back());
  unasked.pop_back();
  auto queryNext = [this, search = stepCount_, networks = std::move(networks),
                    unasked = std::move(unasked)](const Outcome&) mutable {
    if (search == stepCount_) queryOperators(std::move(networks), std::move(unasked));
  };
  daemon_.anqp.query(network, oldestUsableAnswer, std::move(queryNext));
}

auto AutoJoin::knownAmong(const std::vector<RdNetwork>& networks) const -> std::vector<Policy::Candidate> {
  std::vector<Policy::Candidate> known;
  for (const auto& network : networks) {
    const auto* profile = daemon_.known.find(network.ssidData);
    if (const auto* operators = daemon_.anqp.find(network); profile == nullptr && operators != nullptr) {
      profile = RdFindPasspointNetworkProfile(daemon_.known.all(), *operators);
    }
    if (profile != nullptr) known.push_back({network, *profile, lastChosenAt(*profile)});
  }
  return known;
}

void AutoJoin::join(const Policy::Candidate& candidate, bool mayAsk) {
  const auto& profile = candidate.profile;
  Join join{.isAutomatic = true,
            .ticket = {.association = AssociationID{++stepCount_}},
            .userID = daemon_.agents.consoleUser(),
            .request = {.network = candidate.network, .authentication = authentication::System{}},
            .usesStoredAccountOnly = !mayAsk};
  if (profile.isPasspoint) join.request.authentication = authentication::Passpoint{profile.domainName};
  if (candidate.needsAccount()) join.profile = profile;
  daemon_.joiner.begin(std::move(join), [](const Outcome&) {});
}

void AutoJoin::ask(std::uint32_t userID, const RdNetwork& network) {
  const auto answered = [this, userID](const msgport::Answer<Outcome>& answer) {
    carryOut(policy_.userAnswered(userID, outcomeOf(answer), circumstances()));
  };
  daemon_.agents.of(userID).call<&UserAgent::joinWiFiNetworkWithUserAgent>(network, referenceTime(), answered);
}

}  // namespace standins::radiantd
