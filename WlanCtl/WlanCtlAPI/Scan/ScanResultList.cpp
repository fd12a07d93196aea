/*
 * Turns the driver's scan records into a list of results, one record at a time. add drops what the
 * scan did not ask for, compares the rest with the entries already held and appends what it keeps,
 * so the newest entry is at the back, and lendNews relies on that. applyNeighborReports judges the
 * results by what the whole list announces. take and lendNews both move the dictionaries out, but
 * lendNews puts them back.
 */
#include "WlanCtl/WlanCtlAPI/Scan/ScanResultList.h"

#include "WlanCtl/WlanCtlAPI/Scan/NeighborReports.h"
#include "platform/drvbus/ChannelFlags.h"

namespace wlanctl {
namespace {

/// Recognises the encrypted network of an Opportunistic Wireless Encryption (OWE) transition pair. Clients reach it
/// through the pair's open network.
bool isHiddenOWE(const ScanRecord& record, const Dictionary& network) {
  constexpr std::int32_t owe = 18;
  return (record.flags & ScanRecord::oweMultipleSSID) != 0 &&
         std::ranges::count(entriesOf(network["RSN_IE"]["IE_KEY_RSN_AUTHSELS"]), Value{owe}) != 0;
}

/// Tells whether `record` may belong to a network of this mode.
bool agrees(APMode mode, const ScanRecord& record) {
  // An entry of unknown mode accepts any record, but a record with neither mode bit agrees with no
  // entry whose mode is known.
  if (mode == APMode::unknown) return true;
  return (record.capabilities & (mode == APMode::ibss ? ScanRecord::ibss : ScanRecord::ess)) != 0;
}

}  // namespace

ScanResultList::ScanResultList(const ScanParameters& parameters, const ScanFeatures& features, bool isDirected)
    : parameters_{parameters}, features_{features}, isDirected_{isDirected} {}

void ScanResultList::add(const ScanRecord& record) {
  auto identity = NetworkIdentity::fromRecord(record, features_);
  if (!identity || (identity->isClosed() && !parameters_.includesClosed)) return;
  if (identity->isFromFILSDiscovery && (parameters_.flags & ScanParameters::includesFILSDiscovery) == 0) return;

  Entry entry{*std::move(identity), apModeOf(record), record.rssi,
              hasFlag(record.channel.flags, drvbus::ChannelFlag::band6GHz)};
  const auto isSameNetwork = [&](const Entry& other) {
    return !entry.identity.ssid.empty() && other.identity.ssid == entry.identity.ssid && agrees(other.mode, record);
  };
  // The first result that is a duplicate or a merge partner decides.
  const auto rival = std::ranges::find_if(entries_, [&](const Entry& other) {
    return other.identity == entry.identity || (parameters_.merges && isSameNetwork(other));
  });
  const bool hasRival = rival != entries_.end();
  // A duplicate is dropped even if it is stronger. A merge partner is replaced only by a better
  // result, so of two equals the first stays.
  if (hasRival && (rival->identity == entry.identity || !entry.isBetterThan(*rival))) return;

  // The OWE check reads the described network. It has to come before the erasure, or a hidden
  // network would remove its rival and then not be listed itself.
  describeNetwork(record, entry.identity, features_, entry.network);
  if (isHiddenOWE(record, entry.network)) return;
  if (isDirected_) entry.network.set("SCAN_DIRECTED", true);
  if (hasRival) entries_.erase(rival);
  entries_.push_back(std::move(entry));
}

void ScanResultList::applyNeighborReports() {
  if (!features_.reads6GHzElements || (parameters_.flags & ScanParameters::includesOriginatingChannels) == 0) return;
  NeighborReports reports;
  for (const auto& entry : entries_) reports.add(entry.identity, entry.network);

  const auto& target = parameters_.target;
  std::vector<Entry> wanted;
  for (auto& entry : entries_) {
    const bool isAnnounced = entry.is6GHz && reports.addOriginatingChannels(entry.identity, entry.network);
    // A result that was asked for stays even without an announcement. If the target is one
    // network, nothing else does.
    const bool stays = isAskedFor(entry.identity, target) || (!target.isOneNetwork() && (!entry.is6GHz || isAnnounced));
    if (stays) wanted.push_back(std::move(entry));
  }
  if (wanted.size() < entries_.size()) logger.log("removing scan result {}", entries_.size() - wanted.size());
  entries_ = std::move(wanted);
}

Array ScanResultList::take() {
  Array results;
  for (auto& entry : entries_) results.emplace_back(std::move(entry.network));
  return results;
}

void ScanResultList::lendNews(const std::function<void(Value&)>& use) {
  // Looking at the last entry is enough, since add puts new ones at the back, also when they
  // replace an older one.
  if (entries_.empty() || !std::exchange(entries_.back().isNew, false)) return;
  Value results = take();
  use(results);
  // The callback may have changed the array. That can spoil its own results, but must not break the list.
  auto entry = entries_.begin();
  for (auto& result : *results.get<Array>()) {
    if (entry == entries_.end()) break;
    if (auto* network = result.get<Dictionary>()) entry->network = std::move(*network);
    ++entry;
  }
}

}  // namespace wlanctl
