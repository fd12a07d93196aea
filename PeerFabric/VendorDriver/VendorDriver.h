#pragma once

#include "PeerFabric/Driver/DriverEvent.h"
#include "PeerFabric/MorvaneDevice/VendorCommandSender.h"
#include "PeerFabric/VendorDriver/CommandPayloads.h"
#include "PeerFabric/WlanCtlDriver/DeviceBackedDriver.h"

namespace peerlink {

/// The back end for a chip whose NAN firmware takes its vendor's own commands. Each NAN operation is a batch of one
/// sub-command, and the object keeps no copy of what it sends. An argument that does not fit its field is refused with
/// `invalidParameters` before its command is sent. The daemon does not choose this back end, because it cannot report
/// NAN capabilities and has no Fennel link.
class VendorDriver final : public DeviceBackedDriver {
 public:
  enum class Capability : std::uint64_t { extendedEvents = 0x01 };
  using Capabilities = BitSet<Capability>;
  using Direction = VendorCommandSender::Direction;

  VendorDriver(std::string interfaceName, WiFiInterfaceRole role, std::shared_ptr<VendorCommandSender> device);
  ~VendorDriver() override;

  /// Converts an event in the vendor's own format, and logs one that is malformed. The result has at most one element.
  /// Event monitoring does not use this function: it delivers the driver's numbered events.
  static std::vector<DriverEvent> parseVendorEvent(ByteView event);

  /// Sends one sub-command and gives the payload of the reply. Throws the device's error, or the chip's status.
  vendor::Payload sendNANIovar(vendor::Command command, ByteView payload, Direction direction) const;

  /// The chip is asked once. If it does not answer, the set stays empty.
  WiFiDriverCapabilities capabilities() const override;
  /// These are empty until `capabilities` has been read.
  Capabilities vendorCapabilities() const { return vendorCapabilities_; }
  std::string description() const override;
  std::shared_ptr<RadioDriver> createVirtualInterface(WiFiInterfaceRole role) override;

  /// Prepares the chip for NAN, and then always throws `notSupported`.
  NANDriverCapabilities nanCapabilities() const override;
  std::optional<bool> isNANEnabled() const override;
  void setNANEnabled(bool isEnabled) override;
  std::optional<WiFiAddress> clusterID() const override;
  void setClusterID(WiFiAddress clusterID) override;
  std::optional<NANAttribute::MasterIndication> masterPreference() const override;
  void setMasterPreference(NANAttribute::MasterIndication metric) override;
  NANAwakeDWPeriods dwAwakePeriod() const override;
  void setDWAwakePeriod(NANAwakeDWPeriods periods) override;
  bool hostElection() const override;
  void setHostElection(bool isEnabled) override;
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

  // The chip has no commands for these NAN operations.
  Channel primaryMasterChannel() const override { return {}; }
  void setPrimaryMasterChannel(Channel) override {}
  Channel secondaryMasterChannel() const override { return {}; }
  void setSecondaryMasterChannel(Channel) override {}
  void setRoleConfiguration(const NANElectionParameters&) override {}
  void validateAttributes(const NANAttribute::List&) override {}
  NANQoSType nanQoSType() const override { return NANQoSType::adaptive; }

  // The Fennel link reads as idle and ignores all commands.
  std::optional<bool> isSyncEnabled() const override { return false; }
  std::uint32_t strategy() const override { return 0; }
  FennelPreferredChannels preferredChannels() const override;
  ChannelSequence channelSequence() const override { return channelSequenceOf(channelSlots::idle); }
  std::int32_t operatingMode() const override { return normalMode; }
  std::optional<platform::drvbus::morvane80211_fennel_statistics> statistics() const override { return {}; }
  std::optional<platform::drvbus::morvane80211_fennel_low_latency_statistics> lowLatencyStatistics() const override {
    return {};
  }
  void setOperatingMode(std::int32_t) override {}
  void setVidcastSinkMode(bool) override {}
  void setSocialTimeSlotsEnabled(bool) override {}
  void registerPeerTraffic(const FennelPeerTraffic&, bool) override {}
  void setUMITransmitPeer(FennelActionFrame::UnicastMasterIndicationOptions, WiFiAddress) override {}
  void sendServiceRequest(bool, ByteView, std::optional<ByteView>) override {}
  void setAdvertisers(const FennelPeer&) override {}

 private:
  /// Gives the chip's features as words with spaces between them.
  std::string queryCapabilityString() const;

  template <class Value>
  Value getValue(vendor::Command command) const;
  template <class Value>
  std::optional<Value> tryGetValue(vendor::Command command) const;
  template <class Value>
  void setValue(vendor::Command command, const Value& value) const;
  void setPayload(vendor::Command command, const vendor::Payload& payload) const;

  const std::shared_ptr<VendorCommandSender> commandSender_;
  mutable std::optional<WiFiDriverCapabilities> capabilities_;
  mutable Capabilities vendorCapabilities_;
};

}  // namespace peerlink
