/*
 * Keeps a map from IPv6 address to MAC address and user count in step with the driver's neighbour
 * entries. `add` and `remove` do the counting, and `post` and `withdraw` ask the driver first, so
 * that a throw leaves the map's entries as they were.
 */
#include "PeerFabric/WiFiInterface/NeighborDiscoveryTable.h"

#include <algorithm>

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

bool NeighborDiscoveryTable::belongsToAnother(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) const {
  const auto entry = entries_.find(ipv6Address);
  if (entry != entries_.end()) return entry->second.macAddress != macAddress;
  return std::ranges::count(driver_.ipv6Addresses(), ipv6Address) > 0;
}

void NeighborDiscoveryTable::add(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) {
  const auto entry = entries_.find(ipv6Address);
  // The former users' count goes with their entry: after two calls of `add(A, ip)`, `add(B, ip)`
  // leaves one user, and a later `remove(A, ip)` does nothing.
  if (entry != entries_.end() && entry->second.macAddress != macAddress) withdraw(ipv6Address);
  if (!entries_.contains(ipv6Address)) post(macAddress, ipv6Address);
  ++entries_.at(ipv6Address).users;
}

void NeighborDiscoveryTable::remove(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) {
  const auto entry = entries_.find(ipv6Address);
  if (entry == entries_.end() || entry->second.macAddress != macAddress) return;
  auto& users = entry->second.users;
  if (users > 0) --users;  // There is none left if the driver has refused an earlier removal.
  if (users == 0) withdraw(ipv6Address);
}

void NeighborDiscoveryTable::removeAll() {
  // The counts are gone even if the driver throws below.
  entries_.clear();
  driver_.removeAllNeighborEntries();
}

void NeighborDiscoveryTable::post(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) {
  driver_.postPeerPresence(macAddress, ipv6Address);
  interfaceLogger.log("Posted peer presence for {} on {}", macAddress, driver_.interfaceName());
  entries_.emplace(ipv6Address, Entry{.macAddress = macAddress});
}

void NeighborDiscoveryTable::withdraw(const IPv6Address& ipv6Address) {
  // This has to be a copy, because the log line needs the address after the entry is erased.
  const auto macAddress = entries_.at(ipv6Address).macAddress;
  driver_.postPeerAbsence(macAddress, ipv6Address);
  entries_.erase(ipv6Address);
  interfaceLogger.log("Posted peer absence for {} on {}", macAddress, driver_.interfaceName());
}

}  // namespace peerlink
