#include "PeerFabric/WiFiInterface/NeighborDiscoveryTable.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

void NeighborDiscoveryTable::add(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) {
  if (!users_.contains({macAddress, ipv6Address})) {
    driver_.postPeerPresence(macAddress, ipv6Address);
    interfaceLogger.log("Posted peer presence for {} on {}", macAddress, driver_.interfaceName());
  }
  ++users_[{macAddress, ipv6Address}];
}

void NeighborDiscoveryTable::remove(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) {
  const auto entry = users_.find({macAddress, ipv6Address});
  if (entry == users_.end() || --entry->second > 0) return;
  users_.erase(entry);
  driver_.postPeerAbsence(macAddress, ipv6Address);
  interfaceLogger.log("Posted peer absence for {} on {}", macAddress, driver_.interfaceName());
}

void NeighborDiscoveryTable::removeAll() {
  users_.clear();
  driver_.removeAllNeighborEntries();
}

}  // namespace peerlink
