#pragma once

#include <mutex>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"
#include "platform/net/RoutingSocket.h"

namespace peerlink {

/// The radio's interfaces as the network stack sees them: flags, addresses, multicast groups and neighbour entries. Any
/// queue may call. A failed change throws `WiFiError` with the error number, and a failed getter gives nothing.
class NetworkInterfaces {
 public:
  /// The link counts as up only when the interface is both up and running.
  static std::optional<WiFiInterfaceLinkState> linkState(const std::string& name);
  static void setLinkState(const std::string& name, WiFiInterfaceLinkState state);

  static std::optional<WiFiAddress> macAddress(const std::string& name);
  static void setMACAddress(const std::string& name, const WiFiAddress& address);

  static std::optional<IPv4Address> ipv4Address(const std::string& name);
  static void setIPv4Address(const std::string& name, const std::optional<IPv4Address>& address);

  static std::vector<IPv6Address> ipv6Addresses(const std::string& name);
  /// Replaces the link-local address by the first of `addresses`, if there is one. The others are not used.
  static void setIPv6Addresses(const std::string& name, const std::vector<IPv6Address>& addresses);

  static void addMulticastAddress(const std::string& name, const WiFiAddress& address);
  static void removeMulticastAddress(const std::string& name, const WiFiAddress& address);

  static std::optional<std::string> interfaceNameForIndex(std::uint32_t index);

  /// An entry makes a peer reachable at once, without IPv6 neighbour discovery. The scope of `address`, if it has one,
  /// overrules `name`. Adding an existing entry or removing a missing one succeeds.
  void addNeighbor(const std::string& name, const WiFiAddress& peer, const IPv6Address& address);
  void removeNeighbor(const std::string& name, const WiFiAddress& peer, const IPv6Address& address);
  /// Removes all entries but the interface's own. An entry that cannot be removed is logged.
  void removeAllNeighborEntries(const std::string& name);

 private:
  void sendNeighborMessage(platform::net::NeighborMessage message);

  std::mutex mutex_;
  platform::net::RoutingSocket ndpSocket_;
  std::uint32_t ndpSequenceNumber_ = 0;
};

}  // namespace peerlink
