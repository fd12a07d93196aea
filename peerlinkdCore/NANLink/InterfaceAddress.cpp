#include "peerlinkdCore/NANLink/InterfaceAddress.h"

#include "PeerFabric/WiFiInterface/WiFiInterface.h"
#include "peerlinkdCore/NANLink/NANLinkLog.h"

namespace peerlink {

void assignAddress(WiFiInterface& interface, const WiFiAddress& address) {
  interface.linkState.set(WiFiInterfaceLinkState::linkUp);
  interface.macAddress.set(address);
  updateLinkLocalAddress(interface);
  linkLogger.log("Updated {}", interface);
}

void updateLinkLocalAddress(WiFiInterface& interface) {
  interface.ipv6Addresses.set({interface.macAddress.get().ipv6LinkLocalAddress()});
}

}  // namespace peerlink
