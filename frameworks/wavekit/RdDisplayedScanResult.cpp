/*
 * Turns scan results, phones and profiles into the sorted rows of a network list. Access points
 * are first reduced to one per row key, then each is matched with a profile, which decides its
 * group, and at last the rows are sorted. The steps in between work with pointers and views into
 * the surroundings, while the finished rows hold copies.
 */
#include "frameworks/wavekit/RdDisplayedScanResult.h"

#include <algorithm>
#include <unordered_map>

#include <boost/container_hash/hash.hpp>

#include "frameworks/wavekit/Functions.h"
#include "platform/text/Displayable.h"
#include "platform/text/Unicode.h"

namespace wavekit {
namespace {

using platform::asText;

/// The access points that agree in all of this share a row.
using RowKey = std::tuple<std::string_view, SecurityFamily, bool>;

// The key borrows the bytes of the SSID, so the network must outlive the map that holds it.
RowKey rowKeyOf(const RdNetwork& network) {
  return {asText(network.ssidData), familyOf(network.securityType()), network.isIBSS};
}

/// Returns the access point that stands for each row, in the order in which the rows were first met.
std::vector<const RdNetwork*> representatives(const Surroundings& surroundings) {
  const auto* joined = surroundings.interface.network ? &*surroundings.interface.network : nullptr;
  std::vector<const RdNetwork*> chosen;
  std::unordered_map<RowKey, std::size_t, boost::hash<RowKey>> places;
  const auto offer = [&](const RdNetwork& network) {
    if (network.ssidData.empty()) return;
    // The map stores an index rather than a pointer into the vector, which may move its elements
    // as it grows.
    const auto [entry, isNew] = places.try_emplace(rowKeyOf(network), chosen.size());
    if (isNew) return chosen.push_back(&network);
    auto*& rival = chosen[entry->second];
    // The joined network is never displaced: joined at -70, it keeps its row against a namesake at
    // -50. Between two others -50 wins, and a tie keeps the first.
    if (rival != joined && network.rssi > rival->rssi) rival = &network;
  };
  // Offered first, so that it claims its row before any scan result with the same key.
  if (joined != nullptr) offer(*joined);
  for (const auto& network : surroundings.networks) offer(network);
  return chosen;
}

/// Finds a network's profile without a walk over all profiles and all ANQP answers.
class ProfileIndex {
 public:
  explicit ProfileIndex(const Surroundings& surroundings) {
    for (const auto& profile : surroundings.profiles) {
      if (profile.isPasspoint) passpointProfiles_.push_back(profile);
      // If two profiles share an SSID, emplace keeps the first.
      bySSID_.emplace(asText(profile.ssidData), &profile);
    }
    for (const auto& elements : surroundings.anqpElements) byBSSID_.emplace(asText(elements.bssid), &elements);
  }

  // A Passpoint network is looked up by the ANQP answer of its BSSID first, since its profile need
  // not share its SSID. Without a match there, the name decides, but only if the security fits
  // too.
  const RdNetworkProfile* find(const RdNetwork& network) const {
    if (network.isPasspoint && network.bssid) {
      const auto answer = byBSSID_.find(asText(*network.bssid));
      if (answer != byBSSID_.end()) {
        if (const auto* profile = RdFindPasspointNetworkProfile(passpointProfiles_, *answer->second)) return profile;
      }
    }
    const auto named = bySSID_.find(asText(network.ssidData));
    const bool fits = named != bySSID_.end() && network.matchesKnownNetworkSecurity(named->second->security);
    return fits ? named->second : nullptr;
  }

 private:
  std::vector<RdNetworkProfile> passpointProfiles_;
  std::unordered_map<std::string_view, const RdNetworkProfile*> bySSID_;
  std::unordered_map<std::string_view, const RdANQPElements*> byBSSID_;
};

// Sorts small keys instead of whole rows. Lower case puts "alpha" before "Beta", and the index
// keeps rows with equal group and name in their former order.
DisplayedScanResults sortedByGroupAndName(DisplayedScanResults rows) {
  std::vector<std::tuple<GroupTag, std::string, std::size_t>> order;
  for (const auto& row : rows) order.emplace_back(row.groupTag, platform::lowercased(row.displayName), order.size());
  std::ranges::sort(order);
  DisplayedScanResults sorted;
  sorted.reserve(rows.size());
  for (const auto& [group, name, index] : order) sorted.push_back(std::move(rows[index]));
  return sorted;
}

}  // namespace

RdDisplayedScanResult RdDisplayedScanResult::of(const RdNetwork& network) {
  // The qualifier is needed, because the plain name would mean the member here.
  return {.displayName = wavekit::displayName(network.ssidData), .groupTag = GroupTag::known, .network = network};
}

DisplayedScanResults displayedScanResults(const Surroundings& surroundings, bool noBSSID) {
  DisplayedScanResults rows;
  rows.reserve(surroundings.tetherDevices.size() + surroundings.networks.size());
  for (const auto& phone : surroundings.tetherDevices) {
    rows.push_back({.displayName = platform::displayable(phone.deviceName),
                    .groupTag = GroupTag::hotspots,
                    .tetherDevice = phone});
  }
  const ProfileIndex profiles{surroundings};
  for (const auto* network : representatives(surroundings)) {
    auto& row = rows.emplace_back(RdDisplayedScanResult::of(*network));
    // An IBSS network goes to its own group without a profile lookup, even if a profile has its
    // name.
    if (network->isIBSS) {
      row.groupTag = GroupTag::computerToComputer;
    } else if (const auto* profile = profiles.find(*network)) {
      // The group stays known, as set by RdDisplayedScanResult::of.
      row.profile = *profile;
    } else {
      row.groupTag = GroupTag::others;
    }
    // Only the row's copy loses its BSSIDs; the lookup above has used those of the original.
    if (noBSSID) removeBSSIDs(*row.network);
  }
  return sortedByGroupAndName(std::move(rows));
}

}  // namespace wavekit
