#pragma once

#include <map>

#include "PeerFabric/Driver/WiFiDriver.h"

namespace peerlink {

/// The IPv6 neighbour entries of one interface, counted by their users: the first `add` of a pair of addresses posts
/// the entry and the last `remove` takes it away. Each operation throws what the driver throws.
class NeighborDiscoveryTable {
 public:
  explicit NeighborDiscoveryTable(WiFiDriver& driver) : driver_{driver} {}

  void add(const WiFiAddress& macAddress, const IPv6Address& ipv6Address);
  void remove(const WiFiAddress& macAddress, const IPv6Address& ipv6Address);
  /// Removes all entries of the interface, including those that an earlier daemon left behind.
  void removeAll();

 private:
  WiFiDriver& driver_;
  std::map<std::pair<WiFiAddress, IPv6Address>, std::size_t> users_;
};

}  // namespace peerlink
