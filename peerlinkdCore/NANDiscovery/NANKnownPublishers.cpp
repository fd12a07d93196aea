#include "peerlinkdCore/NANDiscovery/NANKnownPublishers.h"

#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

constexpr auto subscribeLogger = loggerFor(LogCategory::subscribe);
constexpr TimeInterval agingInterval = 5s;
/// A service is stale after this long without a sign of it, or after the shorter time if its whole device is silent.
constexpr TimeInterval staleAfter = 20s;
constexpr TimeInterval staleAfterWhenSilent = 8s;
constexpr TimeInterval peerSilentAfter = 9s;
/// A silent publisher has this long to answer after its address has left the filter.
constexpr TimeInterval answerMargin = 5s;
/// A beacon names services but not their information, so a publisher in the filter cannot show that it has changed.
constexpr TimeInterval longestInFilter = 60s;
/// With this many entries, at least half belong to publishers that the peer table has dropped under a flood. Those are
/// then aged out at once, and not at the next tick.
constexpr std::size_t mostPublishers = 2 * NANPeerTable::mostServices;

}  // namespace

const NANPeer::Service* NANKnownPublishers::service(const NANPeerServiceIdentifier& publisher) const {
  const auto* peer = link_.peers().find(publisher.peerAddress);
  return peer == nullptr ? nullptr : peer->service(publisher.instanceID, serviceID_);
}

std::optional<NANPMK> NANKnownPublishers::pmk(const NANPeerServiceIdentifier& publisher) const {
  const auto status = publishersAuthenticationStatus.find(publisher);
  return status != publishersAuthenticationStatus.end() ? status->second.pmk() : std::nullopt;
}

bool NANKnownPublishers::isNews(const NANPeerServiceIdentifier& publisher, const Service::InfoMarker& marker) const {
  const auto known = discoveredPeers_.find(publisher);
  return known == discoveredPeers_.end() || marker.differsFrom(known->second.marker);
}

auto NANKnownPublishers::discover(const NANPeerServiceIdentifier& publisher, Service::InfoMarker marker)
    -> std::optional<Service::InfoMarker> {
  const auto [known, isNew] = discoveredPeers_.try_emplace(publisher);
  auto former = std::exchange(known->second, {std::move(marker)});
  return isNew ? std::nullopt : std::optional{std::move(former.marker)};
}

void NANKnownPublishers::addNeededPeers(NANPeerNeeds& needs) const {
  for (const auto& [publisher, discovered] : discoveredPeers_) {
    needs.try_emplace(publisher.peerAddress, NANPeerNeed::client);
  }
}

/// The filter silences a whole device, so only its beacons then show that it still publishes. Beacons name services and
/// not instances, so a device with several publishes of this service must stay out of the filter.
bool NANKnownPublishers::mayFilter(const WiFiAddress& address) const {
  const auto* peer = link_.peers().find(address);
  return peer == nullptr || peer->publishCount(serviceID_) <= 1;
}

void NANKnownPublishers::heard(const WiFiAddress& publisher, bool isAnswer) {
  if (isAnswer && mayFilter(publisher) && filteredSince_.size() < mostFilteredAddresses &&
      filteredSince_.try_emplace(publisher, now()).second) {
    updateBloomFilter();
  }
  updateAgingTimer();
  if (std::max(discoveredPeers_.size(), publishersAuthenticationStatus.size()) < mostPublishers) return;
  std::erase_if(publishersAuthenticationStatus, [this](const auto& entry) { return service(entry.first) == nullptr; });
  ageOutDiscoveryResults();
}

void NANKnownPublishers::clearBlacklist() {
  for (const auto& [publisher, status] : publishersAuthenticationStatus) {
    if (status.isBlacklisted()) filteredSince_.erase(publisher.peerAddress);
  }
  std::erase_if(publishersAuthenticationStatus, [](const auto& entry) { return entry.second.isBlacklisted(); });
  updateBloomFilter();
  updateAgingTimer();
}

void NANKnownPublishers::letThroughFilter(const WiFiAddress& publisher) {
  if (filteredSince_.erase(publisher) > 0) updateBloomFilter();
}

/// A false positive of the filter would silence a discovered publisher that was left out of it, which would then be
/// lost.
bool NANKnownPublishers::silencesByAccident(const NANBloomFilter& filter) const {
  return std::ranges::any_of(discoveredPeers_, [&](const auto& entry) {
    const auto& address = entry.first.peerAddress;
    return !filteredSince_.contains(address) && filter.contains(address);
  });
}

/// When the driver refuses the filter, the next change or tick tries again.
void NANKnownPublishers::updateBloomFilter() {
  if (!link_.components->preferences.subscribeFilterEnabled.get()) return;
  NANBloomFilter::Generator generator;
  for (const auto& [address, since] : filteredSince_) generator.macAddressList.insert(address);
  std::optional<NANBloomFilter> wanted;
  if (!filteredSince_.empty()) wanted = generator.generate();
  if (wanted && silencesByAccident(*wanted)) wanted.reset();
  if (wanted != owner_.bloomFilter()) owner_.setBloomFilter(wanted);
}

void NANKnownPublishers::updateAgingTimer() {
  const bool isIdle = discoveredPeers_.empty() && publishersAuthenticationStatus.empty() && filteredSince_.empty() &&
                      !owner_.bloomFilter();
  if (isIdle || !owner_.isActive()) {
    agingDiscoveryResultTimer_ = {};
  } else if (!agingDiscoveryResultTimer_) {
    agingDiscoveryResultTimer_ = {agingInterval, nanMain(), agingInterval, [this] { ageOutDiscoveryResults(); }};
  }
}

void NANKnownPublishers::ageOutDiscoveryResults() {
  if (!owner_.isActive()) return;
  std::erase_if(publishersAuthenticationStatus, [this](const auto& entry) {
    const auto& [publisher, status] = entry;
    return status.isExpired() || (status.isBlacklisted() && service(publisher) == nullptr);
  });

  std::set<WiFiAddress> known, stale;
  std::vector<NANPeerServiceIdentifier> lost;
  for (const auto& [publisher, status] : publishersAuthenticationStatus) known.insert(publisher.peerAddress);
  for (auto& [publisher, discovered] : discoveredPeers_) {
    const auto presence = age(publisher, discovered);
    (presence == Presence::fresh ? known : stale).insert(publisher.peerAddress);
    if (presence == Presence::lost) lost.push_back(publisher);
  }
  std::erase_if(filteredSince_, [&](const auto& entry) {
    const auto& [address, since] = entry;
    return !known.contains(address) || stale.contains(address) || !mayFilter(address) ||
           now() - since >= longestInFilter;
  });
  updateBloomFilter();

  for (const auto& publisher : lost) {
    discoveredPeers_.erase(publisher);
    publishersAuthenticationStatus.erase(publisher);
  }
  updateAgingTimer();
  owner_.publishersWereLost(lost);
}

/// A publisher in the filter is silent because we asked it to be, so it is let through once before it counts as lost.
/// This is noted for each service, because another service of the same device may put the address back at once.
NANKnownPublishers::Presence NANKnownPublishers::age(const NANPeerServiceIdentifier& publisher,
                                                     Discovered& discovered) const {
  const auto* peer = link_.peers().find(publisher.peerAddress);
  const auto* found = service(publisher);
  const auto sincePeer = peer != nullptr ? now() - peer->lastUpdated : TimeInterval{};
  const auto sinceService = found != nullptr ? now() - found->lastUpdated : TimeInterval::never();
  subscribeLogger.logDebug(
      "Considering aging out peer {}. Last saw peer {} ago and last saw service information {} ago.", publisher,
      sincePeer, sinceService);

  const auto threshold = sincePeer > peerSilentAfter ? staleAfterWhenSilent : staleAfter;
  const bool wasLetThrough = std::exchange(discovered.wasLetThroughFilter, sinceService > threshold);
  if (sinceService <= threshold) {
    // When a request for new information went unanswered, only another answer of the publisher makes us ask again.
    return found->infoMarker().differsFrom(discovered.marker) ? Presence::stale : Presence::fresh;
  }
  if (!wasLetThrough && filteredSince_.contains(publisher.peerAddress)) {
    subscribeLogger.logInfo(
        "Reset the peer {} from the bloom filter because its been {} since we last saw the advertised service "
        "descriptor",
        publisher, sinceService);
    return Presence::stale;
  }
  return sinceService > threshold + answerMargin ? Presence::lost : Presence::stale;
}

}  // namespace peerlink
