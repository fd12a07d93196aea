#pragma once

#include <map>

#include "PeerFabric/Driver/InfrastructureWiFiDriver.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"

namespace peerlink {

/// A driver without a radio, for what the virtual radio cannot be made to do: lose a status, refuse a request but carry
/// it out, or report a thousand peers. It records its calls and never reports anything by itself.
class ScriptedDriver final : public NANWiFiDriver, public InfrastructureWiFiDriver {
 public:
  struct FollowUp {
    NANPeerServiceIdentifier peer;
    NANGenericServiceProtocol message;
  };

  struct OutOfBandFrame {
    WiFiAddress peer;
    NANActionFrame frame;
    NANBitmap::Band band;
  };

  static constexpr auto refusal = Morvane80211Status::genericError;

  std::size_t count(std::string_view operation) const { return std::ranges::count(calls, operation); }

  std::vector<std::string_view> calls;       ///< The operations that change something, refused ones too.
  std::map<std::string_view, int> refusals;  ///< How many more times each operation fails.
  Morvane80211Status refusalStatus = refusal;

  WiFiDriverCapabilities features{WiFiDriverCapability::flag01, WiFiDriverCapability::flag08};
  NANDriverCapabilities limits{.supportedCipherSuites = {NANCipherSuite::skCCM128},
                               .maximumPublisherCount = 255,
                               .maximumSubscriberCount = 255,
                               .maximumDatapathSessionCount = 8};
  std::optional<bool> isOn = false;
  std::optional<WiFiInterfaceLinkState> link = WiFiInterfaceLinkState::linkDown;
  std::optional<WiFiAddress> address = WiFiAddress{{2, 0, 0, 0, 0, 1}};
  std::optional<CountryCode> country = CountryCode::unitedStates;
  std::vector<ChannelInformation> channels;
  std::optional<WiFiNetwork> network;
  InfraStatistics infraTotals;
  bool failsTrafficQueries = false;  ///< It makes the reads of `qosType` and `infraTotals` throw.
  NANQoSType qosType{};
  std::vector<IPv6Address> ipv6;
  bool isLinkRecoveryDisabled = false;
  std::optional<NANDiscoveryBeaconTransmissionSchedule> beaconSchedule;
  std::optional<NANPublish::Configuration> lastPublish;
  std::optional<NANSubscribe::Configuration> lastSubscribe;
  std::vector<FollowUp> followUps;
  std::vector<OutOfBandFrame> outOfBandFrames;
  std::vector<NANPeerServiceIdentifier> keptAlive;
  std::optional<NANDatapath::Configuration> lastRequest;
  std::optional<NANDatapath::ResponseConfiguration> lastResponse;
  std::map<IPv6Address, WiFiAddress> neighbors;
  hopkit::WiFiAwareDataSessionStatisticsReport sessionTotals;
  std::function<void(const std::optional<WiFiNetwork>&)> networkHandler;

  WiFiDriverCapabilities capabilities() const override { return features; }
  WiFiInterfaceRole interfaceRole() const override { return WiFiInterfaceRole::nanManagement; }
  const std::string& interfaceName() const override { return name_; }
  std::string description() const override { return "ScriptedDriver"; }
  std::shared_ptr<RadioDriver> createVirtualInterface(WiFiInterfaceRole) override { throw WiFiError{refusal}; }
  void deleteVirtualInterface() override { note(__func__); }
  void startMonitoringEvents(std::function<void(const DriverEvent&)>) override { note(__func__); }
  void stopMonitoringEvents() override { note(__func__); }
  std::optional<WiFiInterfaceLinkState> linkState() const override { return link; }
  void setLinkState(WiFiInterfaceLinkState state) override { store(__func__, link, state); }
  std::optional<WiFiAddress> macAddress() const override { return address; }
  void setMACAddress(WiFiAddress value) override { store(__func__, address, value); }
  std::optional<IPv4Address> ipv4Address() const override { return std::nullopt; }
  void setIPv4Address(std::optional<IPv4Address>) override { note(__func__); }
  std::vector<IPv6Address> ipv6Addresses() const override { return ipv6; }
  void setIPv6Addresses(const std::vector<IPv6Address>& addresses) override { store(__func__, ipv6, addresses); }
  void addMulticastAddress(WiFiAddress) override { note(__func__); }
  void removeMulticastAddress(WiFiAddress) override { note(__func__); }
  std::optional<std::string> interfaceNameForIndex(std::uint32_t) const override { return std::nullopt; }
  std::optional<CountryCode> countryCode() const override { return country; }
  std::vector<ChannelInformation> supportedChannels() const override { return channels; }
  void setCountryCode(CountryCode code) override { store(__func__, country, code); }
  void postPeerPresence(WiFiAddress peer, const IPv6Address& linkLocal) override {
    note(__func__);
    neighbors[linkLocal] = peer;
  }
  void postPeerAbsence(WiFiAddress, const IPv6Address& linkLocal) override {
    note(__func__);
    neighbors.erase(linkLocal);
  }
  void removeAllNeighborEntries() override {
    note(__func__);
    neighbors.clear();
  }
  void writeDriverLogMessage(std::string_view) override { note(__func__); }

  void setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) override {
    store(__func__, networkHandler, handler);
  }
  void removeNetworkChangeHandler() override { store(__func__, networkHandler, nullptr); }
  void setPowerChangeHandler(std::function<void(bool)>) override { note(__func__); }
  bool power() const override { return true; }
  std::optional<WiFiNetwork> currentNetwork() const override { return network; }
  std::optional<WiFiNetwork> homeNetwork() const override { return network; }
  void associate(const std::string&, const std::optional<std::string>&) override { note(__func__); }
  void disableInfrastructure(InfrastructureDisableReason) override { note(__func__); }
  void enableInfrastructure(InfrastructureDisableReason) override { note(__func__); }
  void setLinkRecoveryDisabled(bool isDisabled) override { store(__func__, isLinkRecoveryDisabled, isDisabled); }
  void setVidcastingOverInfrastructure(bool) override { note(__func__); }
  PreferenceDefaults::EnableUserspaceP2POptions userspaceP2POptions() const override { return {}; }
  void setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions) override { note(__func__); }

  NANDriverCapabilities nanCapabilities() const override { return limits; }
  std::size_t maximumServiceInfoSize() const override { return 2048; }
  std::optional<bool> isNANEnabled() const override { return isOn; }
  void setNANEnabled(bool isEnabled) override { store(__func__, isOn, isEnabled); }
  std::optional<WiFiAddress> clusterID() const override { return WiFiAddress::nanClusterIDBase; }
  void setClusterID(WiFiAddress) override { note(__func__); }
  std::optional<NANAttribute::MasterIndication> masterPreference() const override { return std::nullopt; }
  void setMasterPreference(NANAttribute::MasterIndication) override { note(__func__); }
  NANAwakeDWPeriods dwAwakePeriod() const override { return {}; }
  void setDWAwakePeriod(NANAwakeDWPeriods) override { note(__func__); }
  Channel primaryMasterChannel() const override { return Channel::channel6; }
  void setPrimaryMasterChannel(Channel) override { note(__func__); }
  Channel secondaryMasterChannel() const override { return Channel::channel149; }
  void setSecondaryMasterChannel(Channel) override { note(__func__); }
  bool hostElection() const override { return false; }
  void setHostElection(bool) override { note(__func__); }
  void setRoleConfiguration(const NANElectionParameters&) override { note(__func__); }
  void validateAttributes(const NANAttribute::List&) override { note(__func__); }
  void publish(const NANPublish::Configuration& value) override { store(__func__, lastPublish, value); }
  void updatePublish(const NANPublish::Configuration& value) override { store(__func__, lastPublish, value); }
  void cancelPublish(std::uint8_t) override { note(__func__); }
  void subscribe(const NANSubscribe::Configuration& value) override { store(__func__, lastSubscribe, value); }
  void updateSubscribe(const NANSubscribe::Configuration& value) override { store(__func__, lastSubscribe, value); }
  void cancelSubscribe(std::uint8_t) override { note(__func__); }
  void transmitFollowUp(ByteView info, std::uint8_t, WiFiAddress peer, std::uint8_t peerInstanceID) override {
    note(__func__);
    followUps.push_back({{peerInstanceID, peer}, decodeValue<NANServiceInfo>(info).genericServiceProtocol().value()});
  }
  void transmitOutOfBandActionFrame(const NANActionFrame& frame, WiFiAddress, WiFiAddress peer, WiFiAddress,
                                    NANBitmap::Band band) override {
    note(__func__);
    outOfBandFrames.push_back({peer, frame, band});
  }
  void setKeepAliveDatapath(std::span<const NANPeerServiceIdentifier> datapaths) override {
    keptAlive.assign(datapaths.begin(), datapaths.end());
  }
  void requestDatapath(const NANDatapath::Configuration& value) override { store(__func__, lastRequest, value); }
  void respondToDatapath(const NANDatapath::ResponseConfiguration& value) override {
    store(__func__, lastResponse, value);
  }
  void confirmDatapath(const NANDatapath::ConfirmationConfiguration&) override { note(__func__); }
  void terminateDatapath(std::uint8_t, WiFiAddress) override { note(__func__); }
  void setAvailability(const std::vector<NANAttribute::Availability>&) override { note(__func__); }
  void forceDiscoveryBeaconTransmission(
      const std::optional<NANDiscoveryBeaconTransmissionSchedule>& schedule) override {
    store(__func__, beaconSchedule, schedule);
  }
  hopkit::WiFiAwareDataSessionStatisticsReport dataSessionStatistics(WiFiAddress) const override {
    return sessionTotals;
  }
  NANQoSType nanQoSType() const override { return failsTrafficQueries ? throw WiFiError{refusal} : qosType; }
  InfraStatistics infraStatistics() const override {
    return failsTrafficQueries ? throw WiFiError{refusal} : infraTotals;
  }

 private:
  void note(std::string_view operation) {
    calls.push_back(operation);
    const auto refused = refusals.find(operation);
    if (refused != refusals.end() && refused->second-- > 0) throw WiFiError{refusalStatus};
  }

  void store(std::string_view operation, auto& field, const auto& value) {
    note(operation);
    field = value;
  }

  const std::string name_ = "nan0";
};

}  // namespace peerlink
