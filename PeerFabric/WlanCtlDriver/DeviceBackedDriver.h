#pragma once

#include "PeerFabric/Driver/RadioDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/MorvaneDevice/DriverCommunicator.h"
#include "platform/drvbus/DriverCodes.h"

namespace peerlink {

/// The part of a driver object that is the same for every back end: the interface as the network stack sees it, the
/// infrastructure connection and internet sharing, which it forwards to the device, and the numbered requests and
/// events that every driver knows.
class DeviceBackedDriver : public RadioDriver {
 public:
  WiFiInterfaceRole interfaceRole() const override;
  const std::string& interfaceName() const override;
  void deleteVirtualInterface() override;
  void startMonitoringEvents(std::function<void(const DriverEvent&)> handler) override;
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

  std::optional<CountryCode> countryCode() const override;
  std::vector<ChannelInformation> supportedChannels() const override;
  void setCountryCode(CountryCode code) override;
  void writeDriverLogMessage(std::string_view message) override;
  PreferenceDefaults::EnableUserspaceP2POptions userspaceP2POptions() const override;
  void setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions options) override;

  void setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) override;
  void removeNetworkChangeHandler() override;
  void setPowerChangeHandler(std::function<void(bool isOn)> handler) override;
  bool power() const override;
  std::optional<WiFiNetwork> currentNetwork() const override;
  std::optional<WiFiNetwork> homeNetwork() const override;
  void associate(const std::string& ssid, const std::optional<std::string>& password) override;
  void disableInfrastructure(InfrastructureDisableReason reason) override;
  void enableInfrastructure(InfrastructureDisableReason reason) override;
  void setLinkRecoveryDisabled(bool isDisabled) override;
  void setVidcastingOverInfrastructure(bool isVidcasting) override;

  void startProvidingInternetSharing(const std::string& upstreamInterface, const std::string& sharingInterface,
                                     FailureHandler onFailure, StartedHandler onStarted) override;
  void stopProvidingInternetSharing() override;
  void startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                      std::function<void()> onSatisfied) override;
  void stopRequestingInternetSharing() override;

  void reportLeakedServiceRegistration(const FennelSoftErrorReport& report) override;

  std::size_t maximumServiceInfoSize() const override;
  void updatePublish(const NANPublish::Configuration& configuration) override { publish(configuration); }
  void updateSubscribe(const NANSubscribe::Configuration& configuration) override { subscribe(configuration); }

 protected:
  DeviceBackedDriver(std::string interfaceName, WiFiInterfaceRole role, std::shared_ptr<WlanCtlCommandSender> device)
      : communicator_{std::move(interfaceName), role, std::move(device)} {}

  WlanCtlCommandSender& device() const { return *communicator_.commandSender; }
  DriverCommunicator& communicator() { return communicator_; }

  /// Asks the device to create the interface and gives its name. Throws `notSupported` when that fails.
  std::string createInterface(WiFiInterfaceRole role);

  using Request = platform::drvbus::Request;

  /// The driver receives `record` as input and overwrites it with its answer.
  template <class Record>
  Record get(Request request, Record record = {}) const {
    device().get(rawValue(request), platform::mutableBytesOf(record), interfaceName());
    return record;
  }

  template <class Record>
  std::optional<Record> tryGet(Request request) const {
    return answerTo([&] { return get<Record>(request); });
  }

  /// Gives a record of zeros when the driver does not answer.
  template <class Record>
  Record getOrZeros(Request request) const {
    return tryGet<Record>(request).value_or(Record{});
  }

  template <class Record>
  void set(Request request, const Record& record) {
    static_assert(std::has_unique_object_representations_v<Record>, "hidden padding would leak the daemon's memory");
    setBytes(request, platform::bytesOf(record));
  }

  void setBytes(Request request, ByteView bytes) { device().set(rawValue(request), bytes, interfaceName()); }

 private:
  DriverCommunicator communicator_;
};

}  // namespace peerlink
