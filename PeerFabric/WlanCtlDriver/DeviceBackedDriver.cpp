#include "PeerFabric/WlanCtlDriver/DeviceBackedDriver.h"

#include "PeerFabric/Driver/FennelEvents.h"
#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"
#include "PeerFabric/MorvaneDevice/InternetSharing.h"
#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"
#include "PeerFabric/MorvaneDevice/SoftErrorReporter.h"

namespace peerlink {

std::string DeviceBackedDriver::createInterface(WiFiInterfaceRole role) {
  if (role == WiFiInterfaceRole::infrastructure) throw WiFiError{Morvane80211Status::notSupported};
  const auto name = role == WiFiInterfaceRole::lowLatency ? device().createLowLatencyInterface(interfaceName())
                                                          : device().createVirtualInterface(role);
  if (!name) throw WiFiError{Morvane80211Status::notSupported};
  return *name;
}

WiFiInterfaceRole DeviceBackedDriver::interfaceRole() const { return communicator_.interfaceRole; }

const std::string& DeviceBackedDriver::interfaceName() const { return communicator_.interfaceName; }

void DeviceBackedDriver::stopMonitoringEvents() { communicator_.stopMonitoringEvents(); }

std::optional<WiFiInterfaceLinkState> DeviceBackedDriver::linkState() const {
  return NetworkInterfaces::linkState(interfaceName());
}

void DeviceBackedDriver::setLinkState(WiFiInterfaceLinkState state) {
  NetworkInterfaces::setLinkState(interfaceName(), state);
}

std::optional<WiFiAddress> DeviceBackedDriver::macAddress() const {
  return NetworkInterfaces::macAddress(interfaceName());
}

void DeviceBackedDriver::setMACAddress(WiFiAddress address) {
  NetworkInterfaces::setMACAddress(interfaceName(), address);
}

std::optional<IPv4Address> DeviceBackedDriver::ipv4Address() const {
  return NetworkInterfaces::ipv4Address(interfaceName());
}

void DeviceBackedDriver::setIPv4Address(std::optional<IPv4Address> address) {
  NetworkInterfaces::setIPv4Address(interfaceName(), address);
}

std::vector<IPv6Address> DeviceBackedDriver::ipv6Addresses() const {
  return NetworkInterfaces::ipv6Addresses(interfaceName());
}

void DeviceBackedDriver::setIPv6Addresses(const std::vector<IPv6Address>& addresses) {
  NetworkInterfaces::setIPv6Addresses(interfaceName(), addresses);
}

void DeviceBackedDriver::addMulticastAddress(WiFiAddress address) {
  NetworkInterfaces::addMulticastAddress(interfaceName(), address);
}

void DeviceBackedDriver::removeMulticastAddress(WiFiAddress address) {
  NetworkInterfaces::removeMulticastAddress(interfaceName(), address);
}

std::optional<std::string> DeviceBackedDriver::interfaceNameForIndex(std::uint32_t index) const {
  return NetworkInterfaces::interfaceNameForIndex(index);
}

void DeviceBackedDriver::postPeerPresence(WiFiAddress peer, const IPv6Address& address) {
  device().networkInterfaces().addNeighbor(interfaceName(), peer, address);
}

void DeviceBackedDriver::postPeerAbsence(WiFiAddress peer, const IPv6Address& address) {
  device().networkInterfaces().removeNeighbor(interfaceName(), peer, address);
}

void DeviceBackedDriver::removeAllNeighborEntries() {
  device().networkInterfaces().removeAllNeighborEntries(interfaceName());
}

void DeviceBackedDriver::setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) {
  device().infrastructure().setNetworkChangeHandler(std::move(handler));
}

void DeviceBackedDriver::removeNetworkChangeHandler() { device().infrastructure().removeNetworkChangeHandler(); }

void DeviceBackedDriver::setPowerChangeHandler(std::function<void(bool isOn)> handler) {
  device().infrastructure().setPowerChangeHandler(std::move(handler));
}

bool DeviceBackedDriver::power() const { return device().infrastructure().power(); }

std::optional<WiFiNetwork> DeviceBackedDriver::currentNetwork() const {
  return device().infrastructure().currentNetwork();
}

void DeviceBackedDriver::associate(const std::string& ssid, const std::optional<std::string>& password) {
  device().infrastructure().associate(ssid, password);
}

void DeviceBackedDriver::disableInfrastructure(InfrastructureDisableReason reason) {
  device().infrastructure().disableInfrastructure(reason);
}

void DeviceBackedDriver::enableInfrastructure() { device().infrastructure().enableInfrastructure(); }

void DeviceBackedDriver::setLinkRecoveryDisabled(bool isDisabled) {
  device().infrastructure().setLinkRecoveryDisabled(isDisabled);
}

void DeviceBackedDriver::setVidcastingOverInfrastructure(bool isVidcasting) {
  device().infrastructure().setVidcastingOverInfrastructure(isVidcasting);
}

void DeviceBackedDriver::startProvidingInternetSharing(const std::string& upstreamInterface,
                                                       const std::string& sharingInterface, FailureHandler onFailure,
                                                       StartedHandler onStarted) {
  device().internetSharing().startProvidingInternetSharing(upstreamInterface, sharingInterface, std::move(onFailure),
                                                           std::move(onStarted));
}

void DeviceBackedDriver::stopProvidingInternetSharing() { device().internetSharing().stopProvidingInternetSharing(); }

void DeviceBackedDriver::startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                                        std::function<void()> onSatisfied) {
  device().internetSharing().startRequestingInternetSharing(sharingInterface, std::move(onFailure),
                                                            std::move(onSatisfied));
}

void DeviceBackedDriver::stopRequestingInternetSharing() { device().internetSharing().stopRequestingInternetSharing(); }

void DeviceBackedDriver::reportLeakedServiceRegistration(const FennelSoftErrorReport& report) {
  device().softErrorReporter().reportLeakedServiceRegistration(report.service.description(), report.anomalyBitmap,
                                                               report.wantsProblemReport);
}

}  // namespace peerlink
