#include "zevovaze/Joining/RdColocatedNetworkManager.h"

#include "platform/system/System.h"

namespace zevovaze {

RdColocatedNetworkManager::RdColocatedNetworkManager(const RdNetwork& joined,
                                                     std::span<const RdNetwork> colocatedNetworks) {
  const bool offersAllBands = isFeatureEnabled("LegacySSIDTransition");
  if (!offersAllBands) logger.log("[sigbase] SSID Transition: Legacy SSID networks not enabled");
  std::vector<std::string> names;
  for (const auto band : {Band::ghz2, Band::ghz5, Band::ghz6}) {
    if (band == joined.channel.band || (band != Band::ghz5 && !offersAllBands)) continue;
    const auto first = std::ranges::find(colocatedNetworks, band, [](const auto& each) { return each.channel.band; });
    if (first == colocatedNetworks.end()) continue;
    candidates_.push_back(*first);
    names.push_back(displayName(first->ssidData));
  }
  logger.log("Colocated networks={}", textOf(names));
}

std::optional<RdNetwork> RdColocatedNetworkManager::retrieveNextCandidate() {
  if (candidates_.empty()) {
    logger.log("Colocated networks array empty");
    return std::nullopt;
  }
  auto candidate = std::move(candidates_.back());
  candidates_.pop_back();
  return candidate;
}

}  // namespace zevovaze
