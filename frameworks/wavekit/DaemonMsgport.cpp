/*
 * Picks the cached networks that pass each filter of a query, in cache order.
 */
#include "frameworks/wavekit/DaemonMsgport.h"

namespace wavekit {

std::vector<RdNetwork> networksMatching(std::span<const CachedNetwork> cache, const CacheQuery& query) {
  const auto now = platform::now();
  std::vector<RdNetwork> networks;
  for (const auto& entry : cache) {
    if (query.channel && entry.network.channel != *query.channel) continue;
    // Both limits are inclusive: with a maxMissCount of 2, an entry missed twice stays and one
    // missed three times goes.
    if (now - platform::TimePoint{entry.heardAt} > query.maxAge || entry.missCount > query.maxMissCount) continue;
    if (entry.isSinceLastWake || !query.isSinceLastWake) networks.push_back(entry.network);
  }
  return networks;
}

}  // namespace wavekit
