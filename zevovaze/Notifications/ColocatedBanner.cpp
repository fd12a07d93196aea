/*
 * Suggests that the user move to another network of the joined router, with one banner at a time.
 * A check takes the first candidate that the user has not yet answered for, skips it if its banner
 * is recent, and otherwise posts it. An answer is recorded in the user defaults under the
 * network's name, then either starts the join or runs the check again for the next candidate. The
 * network on offer is kept in suggested_, which ties an answer to its banner.
 */
#include "zevovaze/Notifications/ColocatedBanner.h"

#include "frameworks/wavekit/ColocatedNetworks.h"
#include "platform/settings/UserDefaults.h"
#include "platform/system/System.h"
#include "platform/value/UUID.h"
#include "zevovaze/Joining/Joining.h"
#include "zevovaze/Notifications/Banners.h"

namespace zevovaze {
namespace {

constexpr char joinBundle[] = "morvanesys.wifi.usernotifications.join";
constexpr char colocatedCategory[] = "colocatedssid";
constexpr char joinColocatedAction[] = "joincolocated";
constexpr char dismissedColocatedKey[] = "UserDismissedColocatedSSIDTimestamps";

/// For this long a banner is not repeated, and outlasts a change of network.
constexpr TimeInterval bannerIsRecent = 20s;

/// Every candidate has a name that is text.
std::string signatureOf(const RdNetwork& candidate) { return candidate.ssid().value_or(""); }

}  // namespace

ColocatedBanner::ColocatedBanner(const Context& context, Joining& joining)
    : context_{context},
      joining_{joining},
      center_{joinBundle, context.queue,
              [this](const Notification&, const auto& action) { didReceiveResponse(action); }} {}

void ColocatedBanner::checkForColocatedNetworks() {
  if (!isFeatureEnabled("AskToJoin6E") || !context_.mayJoin()) return;
  const auto candidate = firstCandidateNotDismissed();
  if (!candidate) return;

  const auto signature = signatureOf(*candidate);
  // After this, an entry in the map means a recent banner: one from 25 seconds ago is erased,
  // while one from 5 seconds ago stays and stops the repeat.
  std::erase_if(joinBannerDispatchTimestamps_, [](const auto& entry) { return now() - entry.second > bannerIsRecent; });
  if (joinBannerDispatchTimestamps_.contains(signature)) {
    return logger.log("Dropping banner notification due to last banner just dispatched {}", signature);
  }
  const bool isPosted = show(*candidate);
  logger.log("Dispatching colocated SSID notification for {}, posted = {:d}", signature, isPosted);
  // Recorded only for a posted banner, or a refusal by show would block the next attempt for
  // twenty seconds.
  if (isPosted) joinBannerDispatchTimestamps_[signature] = now();
}

void ColocatedBanner::ssidDidChange() {
  const auto posted = joinBannerDispatchTimestamps_.find(signatureOf(suggested_));
  if (posted == joinBannerDispatchTimestamps_.end() || now() - posted->second >= bannerIsRecent) withdraw();
}

std::optional<RdNetwork> ColocatedBanner::firstCandidateNotDismissed() const {
  const auto& wifi = context_.wifi;
  const auto& joined = wifi.interface().network;
  const auto candidates =
      joined ? SgbColocatedNetworksMatchingScanResult(*joined, wifi.cachedNetworks({}), wifi.allNetworkProfiles())
             : std::vector<RdNetwork>{};
  if (candidates.empty()) logger.log("No valid colocated SSID candidates");

  const auto dismissed = context_.defaults.get<Dictionary>(dismissedColocatedKey).value_or(Dictionary{});
  for (const auto& candidate : candidates) {
    const auto signature = signatureOf(candidate);
    // The mere presence of an entry counts, not its date, so a dismissal does not expire.
    if (dismissed[signature].isNull()) return candidate;
    logger.log("Colocated SSID candidate already dismissed by user ({}), dismiss signature ({})", dismissed[signature],
               signature);
  }
  return std::nullopt;
}

bool ColocatedBanner::show(const RdNetwork& candidate) {
  // Must come before the assignment: changing suggested_ under a standing banner would apply its
  // answer to the wrong network.
  if (!center_.isEmpty()) return false;
  suggested_ = candidate;
  center_.add({.identifier = textOf(UUID::random()),
               .category = colocatedCategory,
               .title = localized("kWiFiLocJoinColocatedSSIDTitle"),
               .body = localized("kWiFiLocJoinColocatedSSIDBody", displayName(candidate.ssidData)),
               .icon = wifiIcon,
               .actions = {{joinColocatedAction, localized("kWiFiLocJoinButton")}}},
              &logFailureToAdd);
  return true;
}

void ColocatedBanner::didReceiveResponse(const std::optional<std::string>& action) {
  const bool shouldJoin = action == joinColocatedAction;
  // No action at all means a dismissal. An unknown action leaves no record, so the network can be
  // suggested again.
  if (action && !shouldJoin) return;
  const auto signature = signatureOf(suggested_);
  logger.log("Join banner is dismissed {}with signature: {}, action: {}", shouldJoin ? "due to join " : "", signature,
             action.value_or("dismiss"));
  auto dismissed = context_.defaults.get<Dictionary>(dismissedColocatedKey).value_or(Dictionary{});
  // A join is recorded too, so that network is not suggested again. This has to precede the new
  // check, which would otherwise find the same candidate and never reach the next.
  dismissed.set(signature, Date{referenceTime()});
  context_.defaults.set(dismissedColocatedKey, std::move(dismissed));

  if (shouldJoin) return joining_.joinColocatedNetwork(suggested_);
  checkForColocatedNetworks();
}

}  // namespace zevovaze
