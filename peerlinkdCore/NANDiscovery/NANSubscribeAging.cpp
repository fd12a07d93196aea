#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"

namespace peerlink::NANSubscribe {
namespace {

constexpr TimeInterval agingInterval = 5s;
/// A service is stale after this long without a sign of it, or after the shorter time if its whole device is silent.
constexpr TimeInterval staleAfter = 20s;
constexpr TimeInterval staleAfterWhenSilent = 8s;
constexpr TimeInterval peerSilentAfter = 9s;
/// What a stale publisher has in which to answer, once the filter lets it.
constexpr TimeInterval answerMargin = 5s;

}  // namespace

/// The filter silences a whole device. That is safe only while its beacons, which name a service and not its
/// instances, can vouch for what it publishes.
bool Instance::mayFilter(const WiFiAddress& address) const {
  const auto* peer = discoveryInterface_.peers().find(address);
  return peer == nullptr || peer->publishCount(serviceID_) <= 1;
}

void Instance::addToBloomFilter(const WiFiAddress& address) {
  if (!mayFilter(address)) return;
  auto& addresses = bloomFilterGenerator_.macAddressList;
  if (addresses.size() < mostFilteredAddresses && addresses.insert(address).second) updateBloomFilter();
}

/// A known publisher that is left out of the filter must be heard, or it will count as lost.
bool Instance::silencesByAccident(const NANBloomFilter& filter) const {
  return std::ranges::any_of(discoveredPeers_, [&](const auto& entry) {
    const auto& address = entry.first.peerAddress;
    return !bloomFilterGenerator_.macAddressList.contains(address) && filter.contains(address);
  });
}

/// After a failure the next change tries again.
void Instance::updateBloomFilter() {
  if (!discoveryInterface_.components->preferences.subscribeFilterEnabled.get()) return;
  std::optional<NANBloomFilter> wanted;
  if (!bloomFilterGenerator_.macAddressList.empty()) wanted = bloomFilterGenerator_.generate();
  if (wanted && silencesByAccident(*wanted)) wanted.reset();
  if (wanted != configuration_.bloomFilter) update(configuration_, [&] { configuration_.bloomFilter = wanted; });
}

void Instance::updateAgingTimer() {
  const bool isIdle = discoveredPeers_.empty() && publishersAuthenticationStatus_.empty() &&
                      bloomFilterGenerator_.macAddressList.empty() && !configuration_.bloomFilter;
  if (isIdle || !isActive()) {
    agingDiscoveryResultTimer_ = {};
  } else if (!agingDiscoveryResultTimer_) {
    agingDiscoveryResultTimer_ = {agingInterval, nanMain(), agingInterval, [this] { ageOutDiscoveryResults(); }};
  }
}

void Instance::ageOutDiscoveryResults() {
  if (!isActive()) return;
  const auto self = shared_from_this();  // a client inside the daemon may end it while it is told
  std::erase_if(publishersAuthenticationStatus_, [](const auto& entry) { return entry.second.isExpired(); });

  std::set<WiFiAddress> filtered;
  std::vector<WiFiAddress> stale;
  std::vector<NANPeerServiceIdentifier> lost;
  for (const auto& [publisher, status] : publishersAuthenticationStatus_) filtered.insert(publisher.peerAddress);
  for (auto& [publisher, discovered] : discoveredPeers_) {
    const auto presence = age(publisher, discovered);
    if (presence == Presence::fresh) filtered.insert(publisher.peerAddress);
    if (presence != Presence::fresh) stale.push_back(publisher.peerAddress);
    if (presence == Presence::lost) lost.push_back(publisher);
  }
  for (const auto& address : stale) filtered.erase(address);
  std::erase_if(filtered, [this](const auto& address) { return !mayFilter(address); });
  while (filtered.size() > mostFilteredAddresses) filtered.erase(filtered.begin());
  bloomFilterGenerator_.macAddressList = std::move(filtered);
  updateBloomFilter();

  for (const auto& publisher : lost) {
    logger.log("{} aging out discovery result {}", *this, publisher);
    discoveredPeers_.erase(publisher);
    publishersAuthenticationStatus_.erase(publisher);
    reportLost(publisher);
  }
  updateAgingTimer();
}

/// A publisher in the filter is silent because we asked it to be, so it is let through once before it counts as lost.
/// That is noted for the service: another one of the same device may put the address back at once.
Instance::Presence Instance::age(const NANPeerServiceIdentifier& publisher, Discovered& discovered) const {
  const auto* peer = discoveryInterface_.peers().find(publisher.peerAddress);
  const auto* found = service(publisher);
  const auto sincePeer = peer != nullptr ? now() - peer->lastUpdated : TimeInterval{};
  const auto sinceService = found != nullptr ? now() - found->lastUpdated : TimeInterval::never();
  logger.logDebug("Considering aging out peer {}. Last saw peer {} ago and last saw service information {} ago.",
                  publisher, sincePeer, sinceService);

  const auto threshold = sincePeer > peerSilentAfter ? staleAfterWhenSilent : staleAfter;
  const bool wasLetThrough = std::exchange(discovered.wasLetThroughFilter, sinceService > threshold);
  if (sinceService <= threshold) {
    // New information that we have asked for in vain is asked for again only when the publisher speaks.
    return found->infoMarker().differsFrom(discovered.marker) ? Presence::stale : Presence::fresh;
  }
  if (!wasLetThrough && bloomFilterGenerator_.macAddressList.contains(publisher.peerAddress)) {
    logger.logInfo(
        "Reset the peer {} from the bloom filter because its been {} since we last saw the advertised service "
        "descriptor",
        publisher, sinceService);
    return Presence::stale;
  }
  return sinceService > threshold + answerMargin ? Presence::lost : Presence::stale;
}

}  // namespace peerlink::NANSubscribe
