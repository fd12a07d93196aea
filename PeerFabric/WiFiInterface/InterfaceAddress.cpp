/*
 * Changes an interface's MAC address and then derives its IPv6 link-local address from whatever
 * the MAC address property holds afterwards.
 */
#include "PeerFabric/WiFiInterface/InterfaceAddress.h"

#include "PeerFabric/WiFiInterface/WiFiInterface.h"

namespace peerlink {

void assignAddress(WiFiInterface& interface, const WiFiAddress& address) {
  interface.linkState.set(WiFiInterfaceLinkState::linkUp);
  interface.macAddress.set(address);
  interface.macAddress.dropRefusedValue();  // Datapaths may soon use the address that the interface has now.
  updateLinkLocalAddress(interface);
  interfaceLogger.log("Updated {}", interface);
}

void updateLinkLocalAddress(WiFiInterface& interface) {
  // This sets the whole list, so addresses that were in it before are dropped.
  interface.ipv6Addresses.set({interface.macAddress.get().ipv6LinkLocalAddress()});
}

bool adoptReportedAddress(WiFiInterface& interface) {
  const auto expected = interface.macAddress.get();
  // A driver that reports no address counts as agreeing with the cache, and nothing changes.
  const auto reported = interface.driver().macAddress().value_or(expected);
  if (reported == expected) return false;
  interfaceLogger.logError("MAC address changed event with unexpected MAC address {}, expected {}", reported, expected);
  interface.macAddress.updateCachedValue(reported);
  updateLinkLocalAddress(interface);
  return true;
}

}  // namespace peerlink
