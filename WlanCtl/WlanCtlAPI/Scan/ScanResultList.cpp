#include "WlanCtl/WlanCtlAPI/Scan/ScanResultList.h"

#include "WlanCtl/WlanCtlAPI/Scan/NeighborReports.h"
#include "platform/drvbus/ChannelFlags.h"

namespace wlanctl {
namespace {

/// Recognises the encrypted network of an Opportunistic Wireless Encryption (OWE) transition pair. Clients reach it
/// through the pair's open network.
bool isHiddenOWE(const ScanRecord& record, const Dictionary& network) {
  constexpr std::int32_t owe = 18;
  const auto* suites = network["RSN_IE"]["IE_KEY_RSN_AUTHSELS"].get<Array>();
  return (record.flags & ScanRecord::oweMultipleSSID) != 0 && suites != nullptr &&
         std::ranges::count(*suites, Value{owe}) != 0;
}

}  // namespace

ScanResultList::ScanResultList(const ScanParameters& parameters, const ScanFeatures& features, bool isDirected)
    : parameters_{parameters}, features_{features}, isDirected_{isDirected} {}

void ScanResultList::add(const ScanRecord& record) {
  auto identity = NetworkIdentity::fromRecord(record, features_);
  if (!identity || (identity->isClosed() && !parameters_.includesClosed)) return;
  if (identity->isFromFILSDiscovery && (parameters_.flags & ScanParameters::includesFILSDiscovery) == 0) return;

  // If the record has both a duplicate and a merge partner, the one that is earlier in the list decides.
  const auto duplicate = firstDuplicate(*identity);
  const auto partner = firstMergePartner(identity->ssid, record.capabilities);
  if (duplicate != nowhere && duplicate <= partner) return;
  Entry entry{*std::move(identity), apModeOf(record), record.rssi,
              hasFlag(record.channel.flags, drvbus::ChannelFlag::band6GHz)};
  if (partner != nowhere && !entry.isBetterThan(entries_.at(partner))) return;

  describeNetwork(record, entry.identity, features_, entry.network);
  if (isHiddenOWE(record, entry.network)) return;
  if (isDirected_) entry.network.set("SCAN_DIRECTED", true);
  if (partner != nowhere) remove(partner);
  insert(std::move(entry));
}

ScanResultList::Place ScanResultList::firstDuplicate(const NetworkIdentity& identity) const {
  const auto found = byIdentity_.lower_bound({identity, 0});
  return found != byIdentity_.end() && found->first == identity ? found->second : nowhere;
}

ScanResultList::Place ScanResultList::firstMergePartner(const ByteString& ssid, std::uint16_t capabilities) const {
  if (!parameters_.merges || ssid.empty()) return nowhere;
  const auto firstIn = [&](APMode mode) {
    const auto found = bySSID_.lower_bound({ssid, mode, 0});
    return found != bySSID_.end() && get<0>(*found) == ssid && get<1>(*found) == mode ? get<2>(*found) : nowhere;
  };
  return std::min({firstIn(APMode::unknown), (capabilities & ScanRecord::ibss) != 0 ? firstIn(APMode::ibss) : nowhere,
                   (capabilities & ScanRecord::ess) != 0 ? firstIn(APMode::infrastructure) : nowhere});
}

void ScanResultList::insert(Entry entry) {
  const auto place = nextPlace_++;
  byIdentity_.emplace(entry.identity, place);
  bySSID_.emplace(entry.identity.ssid, entry.mode, place);
  entries_.emplace_hint(entries_.end(), place, std::move(entry));
}

void ScanResultList::remove(Place place) {
  const auto& entry = entries_.at(place);
  byIdentity_.erase({entry.identity, place});
  bySSID_.erase({entry.identity.ssid, entry.mode, place});
  entries_.erase(place);
}

void ScanResultList::applyNeighborReports() {
  if (!features_.reads6GHzElements || (parameters_.flags & ScanParameters::includesOriginatingChannels) == 0) return;
  NeighborReports reports;
  for (const auto& [place, entry] : entries_) reports.add(entry.identity, entry.network);

  const auto& target = parameters_.target;
  std::vector<Place> unwanted;
  for (auto& [place, entry] : entries_) {
    const bool isAnnounced = entry.is6GHz && reports.addOriginatingChannels(entry.identity, entry.network);
    const bool stays = isAskedFor(entry.identity, target) || (!target.isOneNetwork() && (!entry.is6GHz || isAnnounced));
    if (!stays) unwanted.push_back(place);
  }
  if (!unwanted.empty()) logger.log("removing scan result {}", unwanted.size());
  for (const auto place : unwanted) remove(place);
}

Array ScanResultList::take() {
  Array results;
  for (auto& [place, entry] : entries_) results.emplace_back(std::move(entry.network));
  return results;
}

void ScanResultList::lend(const std::function<void(Value&)>& use) {
  Value results = take();
  use(results);
  // The callback may have changed the array. That can spoil its own results, but must not break the list.
  auto entry = entries_.begin();
  for (auto& result : *results.get<Array>()) {
    if (entry == entries_.end()) break;
    if (auto* network = result.get<Dictionary>()) entry->second.network = std::move(*network);
    ++entry;
  }
}

}  // namespace wlanctl
