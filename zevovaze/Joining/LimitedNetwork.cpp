#include "zevovaze/Joining/LimitedNetwork.h"

#include "frameworks/wavekit/ColocatedNetworks.h"
#include "platform/queue/Process.h"
#include "platform/settings/UserDefaults.h"
#include "zevovaze/Joining/Dialogs.h"
#include "zevovaze/Joining/JoinPaths.h"
#include "zevovaze/Joining/PendingJoin.h"
#include "zevovaze/Joining/RdColocatedNetworkManager.h"
#include "zevovaze/Joining/SetupMetrics.h"

namespace zevovaze {
namespace {

/// Maps the name of each network that has been joined to itself.
constexpr auto firstJoinsKey = "UserDismissedLimitedNetworkFirstJoins";

/// The first-run setup is a session of its own, under this account.
bool isFirstRunSetupInProgress() { return Process::current().environment("USER") == "morvane-setup"; }

}  // namespace

LimitedNetwork::LimitedNetwork(const Context& context, Dialogs& dialogs, PendingJoin& pendingJoin, JoinPaths& paths)
    : context_{context}, dialogs_{dialogs}, pendingJoin_{pendingJoin}, paths_{paths} {}

void LimitedNetwork::joinDidComplete(bool isAutoJoin) {
  const auto& interface = context_.wifi.interface();
  // A join that has failed during 802.1X or WPS leaves its link up for a moment, and must not count as the first.
  const auto current = interface.isJoined() ? interface.network : std::nullopt;
  if (current && !isAutoJoin && pendingJoin_.get()) {
    // The event has overtaken the outcome of the agent's own join, or another program has joined while the user fills
    // in a dialog. The option's dialog must cancel neither.
    return pendingJoin_.afterSuccess([this] { joinDidComplete(/*isAutoJoin=*/false); });
  }
  const bool isStandalone = currentNetworkIsStandalone();
  const bool isFirst = recordJoin(current ? current->ssid() : std::nullopt);
  if (!current) return;
  if (isFirstRunSetupInProgress()) {
    if (isStandalone) setupMetrics::submitSetupEvent(current->channel.band);
  } else if (!context_.isRescueimage && !isAutoJoin) {
    logger.log("Current network='{}' isStandaloneLimitedNetwork={:d}, isFirstJoinToNetwork={:d}",
               displayName(current->ssidData), isStandalone, isFirst);
    if (isStandalone && isFirst && context_.mayJoin()) offerOption(*current);
  }
}

bool LimitedNetwork::currentNetworkIsStandalone() const {
  const auto& interface = context_.wifi.interface();
  if (!interface.has(Capability::band6GHz)) return false;
  const auto& current = interface.network;
  if (const auto* profile =
          current ? RdFindNetworkProfile(context_.wifi.allNetworkProfiles(), current->ssidData) : nullptr) {
    logger.log("__currentNetworkIsStandaloneLimitedNetwork='{}' standalone='{:d}'", displayName(profile->ssidData),
               profile->isStandalone6G);
    return profile->isStandalone6G;
  }
  const auto last = interface.lastJoinedNetwork.value_or(RdNetwork{});
  logger.log("currentKnownNetwork profile is null, using lastNetworkJoined='{}', channel='{}'",
             displayName(last.ssidData), last.channel.number);
  return last.channel.band == Band::ghz6;
}

bool LimitedNetwork::recordJoin(const std::optional<std::string>& name) {
  if (!name) {
    logger.log("__isFirstJoinToSSID Exiting due to not having a valid SSID string");
    return false;
  }
  auto joined = context_.defaults.get<Dictionary>(firstJoinsKey).value_or(Dictionary{});
  logger.log("__isFirstJoinToSSID='{}' userLimitedNetworkInfoFirstJoinNetworks='{}'", *name, joined.description());
  if (!joined.add(*name, *name)) return false;
  context_.defaults.set(firstJoinsKey, std::move(joined));
  return true;
}

void LimitedNetwork::forgetFirstJoin(const SSID& ssid) {
  auto joined = context_.defaults.get<Dictionary>(firstJoinsKey).value_or(Dictionary{});
  logger.log("__removeNetworkNameFromLimitedNetworkFirstJoins='{}' limitedNetworkFirstJoinNetworks='{}'",
             displayName(ssid), joined.description());
  if (const auto name = stringFromData(ssid); name && joined.remove(*name)) {
    context_.defaults.set(firstJoinsKey, std::move(joined));
  }
}

void LimitedNetwork::offerOption(const RdNetwork& joined) {
  const auto name = displayName(joined.ssidData);
  const auto heard = context_.wifi.cachedNetworks({});
  if (heard.empty()) logger.log("No scan results found while checking colocated network for {}", name);
  const auto colocated = SgbColocatedNetworksMatchingScanResult(joined, heard, context_.wifi.allNetworkProfiles());
  logger.log("Number of colocated candidates found={}", colocated.size());
  if (colocated.empty()) return;

  RdColocatedNetworkManager manager{joined, colocated};
  logger.log("Number of candidates in colocated manager={}", manager.numberOfCandidates());
  logger.log("Showing limited network join option for colocated network {} due to being first join", name);
  DisplayedScanResults candidates;
  while (const auto next = manager.retrieveNextCandidate()) candidates.push_back(RdDisplayedScanResult::of(*next));
  if (candidates.empty()) return logger.log("No valid limited network colocated options");

  const auto onAnswer = [this, ssid = joined.ssidData, candidates](const wavepanes::Action& answer) {
    const bool isAccepted = answer.kind == wavepanes::Action::Kind::accept;
    setupMetrics::submitModalEvent(setupMetrics::Banner::limitedNetworkJoin, isAccepted ? "join" : "dismissed");
    if (isAccepted) return joinCandidates(ssid, candidates);
    logger.log("User declined join candidate {} for limited network {}", candidates.front().displayName,
               displayName(ssid));
  };
  dialogs_.show(wavepanes::RdLimitedNetworkOptionDialog{RdDisplayedScanResult::of(joined), candidates}, onAnswer);
}

void LimitedNetwork::joinCandidates(const SSID& joined, DisplayedScanResults candidates) {
  JoinDetails details{.scanResult = candidates.front(), .remember = true};
  candidates.erase(candidates.begin());
  const auto join = pendingJoin_.beginOwn(std::move(details), [this, joined, candidates](const Outcome& outcome) {
    if (outcome && !isCancellation(outcome) && !candidates.empty()) joinCandidates(joined, candidates);
  });
  if (join) paths_.borrowPassword(*join, joined, &JoinPaths::joinAgain);
}

}  // namespace zevovaze
