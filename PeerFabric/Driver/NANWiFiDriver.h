#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/NANDriverCapabilities.h"
#include "PeerFabric/Driver/NANElectionParameters.h"
#include "PeerFabric/Driver/WiFiDriver.h"
#include "PeerFabric/NANAttribute/Attribute.h"
#include "PeerFabric/NANFrames/NANActionFrame.h"
#include "PeerFabric/NANFrames/NANDiscoveryBeaconTransmissionSchedule.h"
#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "PeerFabric/NANService/NANSubscribeConfiguration.h"
#include "PeerFabric/Traffic/InfraStatistics.h"
#include "PeerFabric/Traffic/InternetSharingActivity.h"
#include "PeerFabric/Traffic/QoSType.h"
#include "frameworks/hopkit/WiFiAwareDataSessionLinkStatus.h"
#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"

namespace peerlink {

/// The operations of the NAN link. An operation that starts, sends or ends something returns as soon as the driver has
/// accepted it, and its outcome arrives later as a `NANEvent`.
class NANWiFiDriver : public virtual WiFiDriver {
 public:
  virtual NANDriverCapabilities nanCapabilities() const = 0;
  /// One publish, subscribe or follow-up can carry this many bytes of encoded service information.
  virtual std::size_t maximumServiceInfoSize() const = 0;

  // The getters of these settings do not throw. Without an answer they give none, zeros, or true for `hostElection`.
  virtual std::optional<bool> isNANEnabled() const = 0;
  virtual void setNANEnabled(bool isEnabled) = 0;
  virtual std::optional<WiFiAddress> clusterID() const = 0;
  virtual void setClusterID(WiFiAddress clusterID) = 0;
  virtual std::optional<NANAttribute::MasterIndication> masterPreference() const = 0;
  virtual void setMasterPreference(NANAttribute::MasterIndication metric) = 0;
  virtual NANAwakeDWPeriods dwAwakePeriod() const = 0;
  virtual void setDWAwakePeriod(NANAwakeDWPeriods periods) = 0;
  virtual Channel primaryMasterChannel() const = 0;
  virtual void setPrimaryMasterChannel(Channel channel) = 0;
  virtual Channel secondaryMasterChannel() const = 0;
  virtual void setSecondaryMasterChannel(Channel channel) = 0;
  virtual bool hostElection() const = 0;
  virtual void setHostElection(bool isEnabled) = 0;

  virtual void setRoleConfiguration(const NANElectionParameters& parameters) = 0;
  /// Throws unless the driver could carry all of the attributes in its frames.
  virtual void validateAttributes(const NANAttribute::List& attributes) = 0;

  virtual void publish(const NANPublish::Configuration& configuration) = 0;
  virtual void updatePublish(const NANPublish::Configuration& configuration) = 0;
  virtual void cancelPublish(std::uint8_t instanceID) = 0;
  virtual void subscribe(const NANSubscribe::Configuration& configuration) = 0;
  virtual void updateSubscribe(const NANSubscribe::Configuration& configuration) = 0;
  virtual void cancelSubscribe(std::uint8_t instanceID) = 0;
  /// `serviceInfo` is sent as it is given.
  virtual void transmitFollowUp(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                                std::uint8_t peerInstanceID) = 0;
  virtual void transmitOutOfBandActionFrame(const NANActionFrame& frame, WiFiAddress source, WiFiAddress destination,
                                            WiFiAddress bssid, NANBitmap::Band band) = 0;

  virtual void requestDatapath(const NANDatapath::Configuration& configuration) = 0;
  virtual void respondToDatapath(const NANDatapath::ResponseConfiguration& configuration) = 0;
  virtual void confirmDatapath(const NANDatapath::ConfirmationConfiguration& configuration) = 0;
  virtual void terminateDatapath(std::uint8_t instanceID, WiFiAddress initiatorDataAddress) = 0;

  virtual void setAvailability(const std::vector<NANAttribute::Availability>& maps) = 0;
  /// An empty schedule stops the discovery beacons.
  virtual void forceDiscoveryBeaconTransmission(
      const std::optional<NANDiscoveryBeaconTransmissionSchedule>& schedule) = 0;
  virtual NANQoSType nanQoSType() const = 0;

  // The remaining operations are optional for a back end.
  virtual void setAvailabilityEntries(WiFiAddress /*dataClusterID*/, const std::vector<NANScheduleEntry>&) {}
  virtual void setDatapathLinkStatus(hopkit::WiFiAwareDataSessionLinkStatus, NANPeerServiceIdentifier /*datapath*/) {}
  virtual void setKeepAliveDatapath(std::span<const NANPeerServiceIdentifier> /*datapaths*/) {}
  virtual void restrictPowerSave(bool /*isRestricted*/) {}
  virtual void setInfraRelayStatus(InternetSharingActivity) {}
  virtual InfraStatistics infraStatistics() const { return {}; }
  virtual hopkit::WiFiAwareDataSessionStatisticsReport dataSessionStatistics(WiFiAddress /*peerAddress*/) const {
    throw WiFiError{PeerlinkError::unavailable};
  }
};

}  // namespace peerlink
