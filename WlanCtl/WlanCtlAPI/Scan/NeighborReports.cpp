#include "WlanCtl/WlanCtlAPI/Scan/NeighborReports.h"

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

namespace wlanctl {
namespace {

constexpr auto listKey = "ORIG_RNR_CHANNEL_LIST";
constexpr auto hiddenKey = "ORIG_RNR_CHANNEL_FROM_HIDDEN_BSS";

std::optional<std::int32_t> computedShortSSID(const NetworkIdentity& identity) {
  return identity.ssid.empty() ? std::nullopt : std::optional{shortSSIDOf(identity.ssid)};
}

std::optional<std::int32_t> anyShortSSID(const NetworkIdentity& identity) {
  return identity.shortSSID ? identity.shortSSID : computedShortSSID(identity);
}

bool isFromHidden(const Value& channel) { return channel[hiddenKey] == true; }

/// A list holds either only hidden announcers or none, so its first entry decides.
bool hasOpenAnnouncer(std::span<const Value> list) { return !list.empty() && !isFromHidden(list.front()); }

}  // namespace

void NeighborReports::add(const NetworkIdentity& identity, const Dictionary& network) {
  const auto neighbors = entriesOf(network["RNR_IE"]["NEIGHBOR_AP_INFO_LIST"]);
  if (neighbors.empty()) return;
  const auto ownShortSSID = computedShortSSID(identity);
  Dictionary channel{{"CHANNEL", network["CHANNEL"]}, {"CHANNEL_FLAGS", network["CHANNEL_FLAGS"]}};
  if (identity.ssid.empty()) channel.set(hiddenKey, true);

  for (const auto& neighbor : neighbors) {
    for (const auto& entry : entriesOf(neighbor["TBTT_INFO_SET"])) {
      const auto* bssid = entry["BSSID"].get<std::string>();
      auto shortSSID = entry["SHORT_SSID"].as<std::int32_t>();
      if (!shortSSID && entry["SAME_SSID"] == true) shortSSID = ownShortSSID;
      if (bssid != nullptr && shortSSID && entry["COLOCATED_AP"] == true)
        announcers_[{*bssid, *shortSSID}].push_back(channel);
    }
  }
}

bool NeighborReports::addOriginatingChannels(const NetworkIdentity& identity, Dictionary& network) const {
  const auto shortSSID = anyShortSSID(identity);
  const auto found = shortSSID ? announcers_.find({macText(identity.bssid), *shortSSID}) : announcers_.end();
  if (found == announcers_.end()) return hasOpenAnnouncer(entriesOf(network[listKey]));

  network.add(listKey, Array{});
  auto* list = network.find(listKey)->get<Array>();
  if (list == nullptr) return false;
  for (const auto& channel : found->second) {
    if (isFromHidden(channel) && hasOpenAnnouncer(*list)) continue;
    if (!isFromHidden(channel) && !hasOpenAnnouncer(*list)) list->clear();
    if (std::ranges::count(*list, channel) == 0) list->push_back(channel);
  }
  return hasOpenAnnouncer(*list);
}

bool isAskedFor(const NetworkIdentity& identity, const ScanTarget& target) {
  const auto ssid = identity.ssid.empty() ? std::nullopt : std::optional{ssidText(identity.ssid)};
  if (target.isOneNetwork()) {
    return (!target.shortSSID || anyShortSSID(identity) == target.shortSSID) && (!target.ssid || ssid == target.ssid) &&
           (!target.bssid || identity.bssid == target.bssid);
  }
  return (ssid && target.ssids && std::ranges::count(*target.ssids, *ssid) != 0) ||
         (target.bssids && std::ranges::count(*target.bssids, identity.bssid) != 0);
}

}  // namespace wlanctl
