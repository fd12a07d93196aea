#pragma once

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/WlanCtlDriver/DeviceBackedDriver.h"
#include "platform/drvbus/DriverRecords.h"
#include "platform/value/Value.h"

namespace peerlink {

/// The back end that sends the driver's numbered requests, each with a record of fixed layout. It keeps no copy of what
/// it sends and never retries. An argument that does not fit its record is refused with `invalidParameters` before
/// anything is sent.
class WlanCtlDriver : public DeviceBackedDriver {
 public:
  WlanCtlDriver(std::string interfaceName, WiFiInterfaceRole role, std::shared_ptr<WlanCtlCommandSender> device);
  ~WlanCtlDriver() override;

  /// Describes a network to a client in the form of a scan result.
  static platform::Dictionary scanResultDictionary(const WiFiNetwork& network);

  WiFiDriverCapabilities capabilities() const override;
  std::string description() const override;
  std::shared_ptr<RadioDriver> createVirtualInterface(WiFiInterfaceRole role) override;
  void postPeerPresence(WiFiAddress peer, const IPv6Address& address) override;

  // In NANOperations.cpp.
  NANDriverCapabilities nanCapabilities() const override;
  std::optional<bool> isNANEnabled() const override;
  void setNANEnabled(bool isEnabled) override;
  std::optional<WiFiAddress> clusterID() const override;
  void setClusterID(WiFiAddress clusterID) override;
  std::optional<NANAttribute::MasterIndication> masterPreference() const override;
  void setMasterPreference(NANAttribute::MasterIndication metric) override;
  NANAwakeDWPeriods dwAwakePeriod() const override;
  void setDWAwakePeriod(NANAwakeDWPeriods periods) override;
  Channel primaryMasterChannel() const override;
  void setPrimaryMasterChannel(Channel channel) override;
  Channel secondaryMasterChannel() const override;
  void setSecondaryMasterChannel(Channel channel) override;
  bool hostElection() const override;
  void setHostElection(bool isEnabled) override;
  void setRoleConfiguration(const NANElectionParameters& parameters) override;
  void validateAttributes(const NANAttribute::List& attributes) override;
  void publish(const NANPublish::Configuration& configuration) override;
  void cancelPublish(std::uint8_t instanceID) override;
  void subscribe(const NANSubscribe::Configuration& configuration) override;
  void cancelSubscribe(std::uint8_t instanceID) override;
  void transmitFollowUp(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                        std::uint8_t peerInstanceID) override;
  void transmitOutOfBandActionFrame(const NANActionFrame& frame, WiFiAddress source, WiFiAddress destination,
                                    WiFiAddress bssid, NANBitmap::Band band) override;
  void requestDatapath(const NANDatapath::Configuration& configuration) override;
  void respondToDatapath(const NANDatapath::ResponseConfiguration& configuration) override;
  void confirmDatapath(const NANDatapath::ConfirmationConfiguration& configuration) override;
  void terminateDatapath(std::uint8_t instanceID, WiFiAddress initiatorDataAddress) override;
  void setAvailability(const std::vector<NANAttribute::Availability>& maps) override;
  void forceDiscoveryBeaconTransmission(const std::optional<NANDiscoveryBeaconTransmissionSchedule>& schedule) override;
  NANQoSType nanQoSType() const override;
  void setDatapathLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus status, NANPeerServiceIdentifier datapath) override;
  void setKeepAliveDatapath(std::span<const NANPeerServiceIdentifier> datapaths) override;
  void restrictPowerSave(bool isRestricted) override;
  void setInfraRelayStatus(InternetSharingActivity activity) override;
  hopkit::WiFiAwareDataSessionStatisticsReport dataSessionStatistics(WiFiAddress peerAddress) const override;

  // In FennelOperations.cpp.
  std::optional<bool> isSyncEnabled() const override;
  std::uint32_t strategy() const override;
  FennelPreferredChannels preferredChannels() const override;
  ChannelSequence channelSequence() const override;
  std::int32_t operatingMode() const override;
  std::optional<platform::drvbus::morvane80211_fennel_statistics> statistics() const override;
  std::optional<platform::drvbus::morvane80211_fennel_low_latency_statistics> lowLatencyStatistics() const override;
  void setOperatingMode(std::int32_t mode) override;
  void setVidcastSinkMode(bool isEnabled) override;
  void setSocialTimeSlotsEnabled(bool isEnabled) override;
  void registerPeerTraffic(const FennelPeerTraffic& traffic, bool isActive) override;
  void setUMITransmitPeer(FennelActionFrame::UnicastMasterIndicationOptions option, WiFiAddress peer) override;
  void sendServiceRequest(bool isAdding, ByteView key, std::optional<ByteView> value) override;
  void setAdvertisers(const FennelPeer& peer) override;

 private:
  mutable std::optional<WiFiDriverCapabilities> capabilities_;
};

}  // namespace peerlink
