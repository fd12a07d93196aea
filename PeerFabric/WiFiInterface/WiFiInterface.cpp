/*
 * Builds an interface's settings from what its driver reports at construction, and binds each
 * setting to the driver call that writes it. Later changes go through those properties, not
 * through this code.
 */
#include "PeerFabric/WiFiInterface/WiFiInterface.h"

#include "platform/net/Stack.h"

namespace peerlink {
namespace {

// With `writesDefault` the property's own constructor notices a missing report and writes the
// default; otherwise the default is chosen here and merely cached. Both returns construct the
// property in place, since it can be neither copied nor moved.
template <class Value>
MutableDriverProperty<Value> propertyWithDefault(std::string_view type, std::optional<Value> reported,
                                                 Value defaultValue, bool writesDefault,
                                                 typename MutableDriverProperty<Value>::Updater updater) {
  if (!writesDefault) return {type, reported.value_or(defaultValue), std::move(updater)};
  return {type, reported, defaultValue, std::move(updater)};
}

}  // namespace

// `driver_` is declared before the settings, so their initializers can use it. The updaters share
// ownership of the driver, whereas the neighbour table has just a reference to it. A country code
// of `xz` is cached without reaching the driver.
WiFiInterface::WiFiInterface(std::string_view typeName, std::shared_ptr<WiFiDriver> driver, Defaults defaults)
    : driver_{std::move(driver)},
      typeName_{typeName},
      interfaceName{driver_->interfaceName()},
      linkState{propertyWithDefault("WiFiInterfaceLinkState", driver_->linkState(), WiFiInterfaceLinkState::linkDown,
                                    defaults == Defaults::written,
                                    std::bind_front(&WiFiDriver::setLinkState, driver_))},
      macAddress{propertyWithDefault("WiFiAddress", driver_->macAddress(), WiFiAddress::randomLocallyAdministered(),
                                     defaults == Defaults::written,
                                     std::bind_front(&WiFiDriver::setMACAddress, driver_))},
      countryCode{"CountryCode", driver_->countryCode().value_or(CountryCode::xz),
                  [driver = driver_](CountryCode code) {
                    // This code stands for an unknown country, and the radio may well know where it is.
                    if (code != CountryCode::xz) driver->setCountryCode(code);
                  }},
      ipv4Address{"IPv4Address", driver_->ipv4Address(), std::bind_front(&WiFiDriver::setIPv4Address, driver_)},
      ipv6Addresses{"IPv6Address list", driver_->ipv6Addresses(),
                    std::bind_front(&WiFiDriver::setIPv6Addresses, driver_)},
      neighborDiscoveryTable{*driver_} {
  interfaceLogger.log("Created {}", *this);
}

std::uint32_t WiFiInterface::interfaceIndex() const {
  // Looked up by name at each call, so no index is stored that could become outdated.
  return platform::net::Stack::current().indexForName(interfaceName);
}

std::string WiFiInterface::description() const {
  return fmt::format("{}[{}]<{}>", typeName_, interfaceName, macAddress);
}

}  // namespace peerlink
