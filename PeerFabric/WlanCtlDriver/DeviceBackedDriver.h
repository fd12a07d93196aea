#pragma once

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/MorvaneDevice/DriverCommunicator.h"

namespace peerlink {

/// The part of a driver object that is the same for every back end: the interface as the network stack sees it, the
/// infrastructure connection and internet sharing. It forwards all of these calls to the device.
class DeviceBackedDriver : public RadioDriver {
 public:
  WiFiInterfaceRole interfaceRole() const override;
  const std::string& interfaceName() const override;
  void stopMonitoringEvents() override;
  std::optional<WiFiInterfaceLinkState> linkState() const override;
  void setLinkState(WiFiInterfaceLinkState state) override;
  std::optional<WiFiAddress> macAddress() const override;
  void setMACAddress(WiFiAddress address) override;
  std::optional<IPv4Address> ipv4Address() const override;
  void setIPv4Address(std::optional<IPv4Address> address) override;
  std::vector<IPv6Address> ipv6Addresses() const override;
  void setIPv6Addresses(const std::vector<IPv6Address>& addresses) override;
  void addMulticastAddress(WiFiAddress address) override;
  void removeMulticastAddress(WiFiAddress address) override;
  std::optional<std::string> interfaceNameForIndex(std::uint32_t index) const override;
  void postPeerPresence(WiFiAddress peer, const IPv6Address& address) override;
  void postPeerAbsence(WiFiAddress peer, const IPv6Address& address) override;
  void removeAllNeighborEntries() override;

  void setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) override;
  void removeNetworkChangeHandler() override;
  void setPowerChangeHandler(std::function<void(bool isOn)> handler) override;
  bool power() const override;
  std::optional<WiFiNetwork> currentNetwork() const override;
  void associate(const std::string& ssid, const std::optional<std::string>& password) override;
  void disableInfrastructure(InfrastructureDisableReason reason) override;
  void enableInfrastructure() override;
  void setLinkRecoveryDisabled(bool isDisabled) override;
  void setVidcastingOverInfrastructure(bool isVidcasting) override;

  void startProvidingInternetSharing(const std::string& upstreamInterface, const std::string& sharingInterface,
                                     FailureHandler onFailure, StartedHandler onStarted) override;
  void stopProvidingInternetSharing() override;
  void startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                      std::function<void()> onSatisfied) override;
  void stopRequestingInternetSharing() override;

  void reportLeakedServiceRegistration(const FennelSoftErrorReport& report) override;

 protected:
  DeviceBackedDriver(std::string interfaceName, WiFiInterfaceRole role, std::shared_ptr<WlanCtlCommandSender> device)
      : communicator_{std::move(interfaceName), role, std::move(device)} {}

  WlanCtlCommandSender& device() const { return *communicator_.commandSender; }
  DriverCommunicator& communicator() { return communicator_; }

  /// Asks the device to create the interface and gives its name. Throws `notSupported` when that fails.
  std::string createInterface(WiFiInterfaceRole role);

 private:
  DriverCommunicator communicator_;
};

}  // namespace peerlink
