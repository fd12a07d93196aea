#pragma once

#include <functional>
#include <memory>

#include "PeerFabric/Addresses/IPAddress.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Channels/CountryCode.h"
#include "PeerFabric/Driver/WiFiDriverCapabilities.h"
#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"

namespace peerlink {

class DriverEvent;
class RadioDriver;

/// The driver of one network interface of the radio, owned by that interface's object and used on its queue. Every
/// operation blocks until the driver has answered and throws `WiFiError` when it refuses, unless it says otherwise.
class WiFiDriver {
 public:
  virtual ~WiFiDriver() = default;

  virtual WiFiDriverCapabilities capabilities() const = 0;
  virtual WiFiInterfaceRole interfaceRole() const = 0;
  virtual const std::string& interfaceName() const = 0;
  virtual std::string description() const = 0;

  /// Creates an interface on the same radio and gives its driver. The call may block for 30 seconds.
  virtual std::shared_ptr<RadioDriver> createVirtualInterface(WiFiInterfaceRole role) = 0;
  /// Deletes the interface, which destroying the driver object does not do.
  virtual void deleteVirtualInterface() = 0;

  /// `handler` runs on the queue of the interface's role and must not own this driver. Throws when a handler is already
  /// set.
  virtual void startMonitoringEvents(std::function<void(const DriverEvent&)> handler) = 0;
  virtual void stopMonitoringEvents() = 0;

  /// None when the system has no such interface.
  virtual std::optional<WiFiInterfaceLinkState> linkState() const = 0;
  virtual void setLinkState(WiFiInterfaceLinkState state) = 0;
  virtual std::optional<WiFiAddress> macAddress() const = 0;
  virtual void setMACAddress(WiFiAddress address) = 0;
  virtual std::optional<IPv4Address> ipv4Address() const = 0;
  virtual void setIPv4Address(std::optional<IPv4Address> address) = 0;
  virtual std::vector<IPv6Address> ipv6Addresses() const = 0;
  virtual void setIPv6Addresses(const std::vector<IPv6Address>& addresses) = 0;
  virtual void addMulticastAddress(WiFiAddress address) = 0;
  virtual void removeMulticastAddress(WiFiAddress address) = 0;
  virtual std::optional<std::string> interfaceNameForIndex(std::uint32_t index) const = 0;

  /// These two give none and an empty list when the driver does not answer.
  virtual std::optional<CountryCode> countryCode() const = 0;
  virtual std::vector<ChannelInformation> supportedChannels() const = 0;
  virtual void setCountryCode(CountryCode code) = 0;

  /// These add and remove the peer's IPv6 neighbour entry.
  virtual void postPeerPresence(WiFiAddress peer, const IPv6Address& address) = 0;
  virtual void postPeerAbsence(WiFiAddress peer, const IPv6Address& address) = 0;
  virtual void removeAllNeighborEntries() = 0;

  virtual void writeDriverLogMessage(std::string_view message) = 0;
};

}  // namespace peerlink
