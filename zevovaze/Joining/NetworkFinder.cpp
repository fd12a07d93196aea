#include "zevovaze/Joining/NetworkFinder.h"

#include "zevovaze/Joining/Join.h"

namespace zevovaze {
namespace {

struct SearchStep {
  bool isActiveScan = false;     ///< Otherwise the step reads the scan cache.
  bool isOnAllChannels = false;  ///< Otherwise it looks only for the same access point on the same channel.
};

/// The cheapest step comes first.
constexpr SearchStep searchSteps[] = {
    {.isActiveScan = false, .isOnAllChannels = false},
    {.isActiveScan = true, .isOnAllChannels = false},
    {.isActiveScan = false, .isOnAllChannels = true},
    {.isActiveScan = true, .isOnAllChannels = true},
};
constexpr std::chrono::seconds searchMaxCacheAge{20};

bool isSameNetwork(const RdNetwork& heard, const RdNetwork& wanted, SecurityMatch match, SearchStep step) {
  const bool isSameAccessPoint = heard.channel == wanted.channel && (!wanted.bssid || heard.bssid == wanted.bssid);
  return (step.isOnAllChannels || isSameAccessPoint) &&
         (wanted.ssidData.empty() || heard.ssidData == wanted.ssidData) && heard.isOpen() == wanted.isOpen() &&
         heard.isIBSS == wanted.isIBSS &&
         (match == SecurityMatch::openOrNot || heard.securityType() == wanted.securityType());
}

void search(RdWiFiClient& wifi, Join& join, SecurityMatch match, std::span<const SearchStep> steps,
            NetworkHandler done) {
  const auto& wanted = join.network();
  if (steps.empty() || (steps.front().isOnAllChannels && wanted.ssidData.empty())) return done(std::nullopt);

  const auto step = steps.front();
  auto examine = [&wifi, &join, match, steps, done = std::move(done)](const Outcome&,
                                                                      std::vector<RdNetwork> heard) mutable {
    std::erase_if(heard,
                  [&](const auto& network) { return !isSameNetwork(network, join.network(), match, steps.front()); });
    // A client that may not see BSSIDs cannot tell apart the access points that have one name and one channel.
    const auto best = std::ranges::max_element(heard, {}, [&](const RdNetwork& network) {
      return std::pair{network.securityType() == join.network().securityType(), network.rssi};
    });
    if (best != heard.end()) return done(std::move(*best));
    search(wifi, join, match, steps.subspan(1), std::move(done));
  };
  const auto channel = step.isOnAllChannels ? std::nullopt : std::optional{wanted.channel};
  if (step.isActiveScan) {
    ScanRequest request{.channel = channel};
    if (!wanted.ssidData.empty()) request.ssids = {wanted.ssidData};
    wifi.scan(std::move(request), join.then(std::move(examine)));
  } else {
    examine({}, wifi.cachedNetworks({.channel = channel, .maxAge = searchMaxCacheAge, .maxMissCount = 0}));
  }
}

bool fitsNamedNetwork(const RdNetwork& heard, const NamedNetwork& wanted) {
  const bool hasSecurity = wanted.security == Security::unknown || heard.matchesKnownNetworkSecurity(wanted.security);
  return heard.ssidData == wanted.name && hasSecurity && (wanted.allowsIBSS || !heard.isIBSS) &&
         (!wanted.minRSSI || heard.rssi >= *wanted.minRSSI);
}

}  // namespace

void findNetworkAgain(RdWiFiClient& wifi, Join& join, SecurityMatch match, NetworkHandler done) {
  const auto& wanted = join.details.scanResult.network;
  if (!wanted || (wanted->ssidData.empty() && !wanted->bssid) || wanted->channel.number == 0) return done(std::nullopt);
  search(wifi, join, match, searchSteps, std::move(done));
}

void findNamedNetwork(RdWiFiClient& wifi, NamedNetwork wanted, NetworkHandler done) {
  if (!stringFromData(wanted.name)) return done(std::nullopt);
  ScanRequest request{.ssids = {wanted.name}};
  wifi.scan(std::move(request),
            [wanted = std::move(wanted), done = std::move(done)](const Outcome&, std::vector<RdNetwork> heard) {
              std::erase_if(heard, [&](const RdNetwork& network) { return !fitsNamedNetwork(network, wanted); });
              const auto best = std::ranges::max_element(heard, [](const RdNetwork& first, const RdNetwork& second) {
                const auto order = compareSecurity(first.securityType(), second.securityType());
                return std::is_neq(order) ? std::is_lt(order) : first.rssi < second.rssi;
              });
              done(best == heard.end() ? std::nullopt : std::optional{*best});
            });
}

}  // namespace zevovaze
