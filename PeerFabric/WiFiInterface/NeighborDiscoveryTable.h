#pragma once

#include <map>

#include "PeerFabric/Driver/WiFiDriver.h"

namespace peerlink {

/// The IPv6 neighbour entries of one interface, counted by their users: the first `add` of a pair of addresses posts
/// the entry and the last `remove` takes it away. An IPv6 address has one entry, which goes to the MAC address that was
/// added last. Each operation throws what the driver throws.
class NeighborDiscoveryTable {
 public:
  explicit NeighborDiscoveryTable(WiFiDriver& driver) : driver_{driver} {}

  /// Tells whether the IPv6 address is our own or has an entry for another MAC address.
  bool belongsToAnother(const WiFiAddress& macAddress, const IPv6Address& ipv6Address) const;
  void add(const WiFiAddress& macAddress, const IPv6Address& ipv6Address);
  void remove(const WiFiAddress& macAddress, const IPv6Address& ipv6Address);
  /// Removes all entries of the interface, including those that an earlier daemon left behind.
  void removeAll();

 private:
  struct Entry {
    WiFiAddress macAddress;
    std::size_t users = 0;
  };

  void post(const WiFiAddress& macAddress, const IPv6Address& ipv6Address);
  void withdraw(const IPv6Address& ipv6Address);

  WiFiDriver& driver_;
  std::map<IPv6Address, Entry> entries_;
};

}  // namespace peerlink
