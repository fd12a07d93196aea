#pragma once

#include "PeerFabric/Driver/WiFiDriver.h"
#include "PeerFabric/WiFiInterface/MutableDriverProperty.h"
#include "PeerFabric/WiFiInterface/NeighborDiscoveryTable.h"

namespace peerlink {

/// One network interface of the radio: its driver, and the settings that every interface has. The infrastructure, NAN
/// and Fennel interfaces derive from it, and their data and companion interfaces are plain instances. It belongs to the
/// queue of its owner.
class WiFiInterface {
  const std::shared_ptr<WiFiDriver> driver_;
  const std::string_view typeName_;

 public:
  explicit WiFiInterface(std::shared_ptr<WiFiDriver> driver) : WiFiInterface{"WiFiInterface", std::move(driver)} {}
  WiFiInterface(const WiFiInterface&) = delete;
  virtual ~WiFiInterface() = default;

  WiFiDriver& driver() const { return *driver_; }
  /// The kernel's index of the interface, or 0 when the kernel has no such interface.
  std::uint32_t interfaceIndex() const;
  std::string description() const;  ///< "NANInterface[nan0]<02:11:22:33:44:55>"

  const std::string interfaceName;
  MutableDriverProperty<WiFiInterfaceLinkState> linkState;
  MutableDriverProperty<WiFiAddress> macAddress;
  MutableDriverProperty<CountryCode> countryCode;
  MutableDriverProperty<std::optional<IPv4Address>> ipv4Address;
  MutableDriverProperty<std::vector<IPv6Address>> ipv6Addresses;
  NeighborDiscoveryTable neighborDiscoveryTable;

 protected:
  /// Whether the default of a setting that the driver does not report is written to the driver or only cached.
  enum class Defaults { written, onlyCached };

  WiFiInterface(std::string_view typeName, std::shared_ptr<WiFiDriver> driver, Defaults defaults = Defaults::written);
};

}  // namespace peerlink
