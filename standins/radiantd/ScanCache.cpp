#include "standins/radiantd/ScanCache.h"

namespace standins::radiantd {
namespace {

constexpr std::size_t mostAccessPoints = 1000;
constexpr std::uint32_t mostMisses = 2;
constexpr TimeInterval longestCacheLife = 300s;
constexpr TimeInterval oldestRecordForJoin = 20s;

TimeInterval ageOf(const CachedNetwork& entry) { return now() - TimePoint{entry.heardAt}; }

}  // namespace

void ScanCache::merge(const ScanRequest& request, std::vector<Entry> heard) {
  for (auto& [bssid, entry] : entries_) {
    const bool wasInReach = !request.channel || *request.channel == entry.network.channel;
    const bool wasAsked = !entry.isHidden || std::ranges::count(request.ssids, entry.network.ssidData) > 0;
    if (wasInReach && wasAsked) ++entry.missCount;
  }
  std::erase_if(entries_, [](const auto& entry) {
    return entry.second.missCount > mostMisses || ageOf(entry.second) > longestCacheLife;
  });

  // The strongest get the room that is left.
  std::ranges::stable_sort(heard, std::greater{}, [](const Entry& entry) { return entry.network.rssi; });
  for (auto& entry : heard) {
    const auto bssid = entry.network.bssid;
    if (!bssid || (entries_.size() >= mostAccessPoints && !entries_.contains(*bssid))) continue;
    entry.heardAt = now().nanoseconds;
    entries_[*bssid] = std::move(entry);
  }
}

void ScanCache::markWake() {
  for (auto& [bssid, entry] : entries_) entry.isSinceLastWake = false;
}

std::vector<CachedNetwork> ScanCache::networks() const {
  std::vector<CachedNetwork> networks;
  for (const auto& [bssid, entry] : entries_) networks.push_back(entry);
  return networks;
}

const ScanCache::Entry* ScanCache::find(const RdNetwork& wanted) const {
  const auto rankOf = [&](const Entry& entry) {
    return std::pair{entry.network.bssid == wanted.bssid, entry.network.rssi};
  };
  const Entry* best = nullptr;
  for (const auto& [bssid, entry] : entries_) {
    const auto& network = entry.network;
    if (network.ssidData != wanted.ssidData || network.isIBSS != wanted.isIBSS) continue;
    if (!wanted.securities.empty() && !network.matchesKnownNetworkSecurity(wanted.securityType())) continue;
    if (entry.missCount > 0 || !entry.isSinceLastWake || ageOf(entry) > oldestRecordForJoin) continue;
    if (best == nullptr || rankOf(entry) > rankOf(*best)) best = &entry;
  }
  return best;
}

bool ScanCache::hasOtherHiddenAccessPoint(const RdNetwork& accessPoint) const {
  return std::ranges::any_of(entries_, [&](const auto& entry) {
    const auto& other = entry.second.network;
    return entry.second.isHidden && other.ssidData == accessPoint.ssidData && other.bssid != accessPoint.bssid;
  });
}

bool ScanCache::isOnlyOn6GHz(const SSID& ssid) const {
  return std::ranges::none_of(entries_, [&](const auto& entry) {
    return entry.second.network.ssidData == ssid && entry.second.network.channel.band != Band::ghz6;
  });
}

bool ScanCache::hasBandWithWPA2(const RdNetwork& accessPoint) const {
  return std::ranges::any_of(accessPoint.colocatedBSSIDs, [&](const MACAddress& bssid) {
    const auto heard = entries_.find(bssid);
    return heard != entries_.end() && heard->second.network.ssidData == accessPoint.ssidData &&
           heard->second.network.supportsSecurity(Security::wpa2Personal);
  });
}

}  // namespace standins::radiantd
