#pragma once

namespace peerlink {

class WiFiInterface;
struct WiFiAddress;

/// Gives the interface a MAC address and the IPv6 link-local address that follows from it. The link is brought up
/// first, because the driver takes addresses only then.
void assignAddress(WiFiInterface& interface, const WiFiAddress& address);

/// Derives the link-local address from the MAC address that the interface really has: the driver may have refused a
/// new one.
void updateLinkLocalAddress(WiFiInterface& interface);

/// Takes over a MAC address that the driver has changed by itself. Gives false if the address is the expected one.
bool adoptReportedAddress(WiFiInterface& interface);

}  // namespace peerlink
