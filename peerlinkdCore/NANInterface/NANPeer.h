#pragma once

#include <map>

#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/NANFrames/NANBeacon.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/value/UUID.h"

namespace peerlink {

/// What the daemon knows of one NAN device that it has heard: its cluster, its last beacon, what it has announced about
/// itself, and its services. The records live in the `NANPeerTable`.
struct NANPeer {
  struct LastBeaconInformation {
    ChannelInformation channel;
    RSSI rssi;
    NANTimeSynchronizationFunction tsf;       ///< The peer's.
    NANTimeSynchronizationFunction localTSF;  ///< Ours, at reception.
    TimePoint receivedTime;
  };

  /// A publish or subscribe of the peer.
  struct Service {
    struct AuthenticationStatus;

    /// What tells one state of the service's information from the next.
    struct InfoMarker {
      std::optional<std::uint8_t> updateIndicator;
      std::optional<NANServiceInfo> info;

      /// A frame may leave the information out while the indicator stands. But an equal indicator does not vouch for
      /// information that differs: a new publish under an old number draws the same one now and then.
      bool differsFrom(const InfoMarker& earlier) const;
    };

    NANAttribute::ServiceDescriptor serviceDescriptor;
    std::optional<NANAttribute::ServiceDescriptorExtension> serviceDescriptorExtension;
    TimePoint lastUpdated = now();

    InfoMarker infoMarker() const;
    /// Whether its information is too long to be announced and has to be asked for in a follow-up.
    bool needsFollowUpDiscovery() const;
  };

  explicit NANPeer(WiFiAddress macAddress) : macAddress{macAddress} {}

  /// Takes in the attributes of one frame, in their order. It adds no more than `room` services.
  void update(const NANAttribute::List& attributes, std::size_t room = SIZE_MAX);
  void update(const NANBeacon& beacon, const NANBeacon::Metadata& metadata, std::size_t room = SIZE_MAX);

  /// Null also when that instance is another service by now, or a subscribe to this one.
  const Service* service(std::uint8_t instanceID, const NANServiceName::Hash& serviceID) const;
  /// How many publishes of that service it has been heard with, those that have ended included.
  std::size_t publishCount(const NANServiceName::Hash& serviceID) const;

  WiFiAddress macAddress;  ///< Its management address.
  TimePoint lastUpdated = now();
  WiFiAddress clusterID = WiFiAddress::nanClusterIDBase;
  std::optional<LastBeaconInformation> lastBeacon;
  std::optional<NANAttribute::MasterIndication> masterIndication;
  std::optional<NANAttribute::Cluster> clusterAttribute;
  std::optional<CountryCode> countryCode;
  std::optional<NANAttribute::ConnectionCapability> connectionCapability;
  std::optional<NANAttribute::DeviceCapability> deviceCapability;
  std::optional<NANAttribute::DeviceLinkQoS> deviceLinkQoS;
  std::optional<NANAttribute::ExtendedWLANInfrastructure> extendedWLANInfrastructure;
  std::map<std::uint8_t, Service> services;  ///< By the peer's instance ID.
  bool supportsSimultaneousDualBand = false;
  std::optional<platform::UUID> assignedKeepAliveUUID;
  std::optional<platform::UUID> providedKeepAliveUUID;
};

/// How far one of our services has got with one of a peer. The publishes and subscribes keep these, not the peer.
struct NANPeer::Service::AuthenticationStatus {
  static constexpr bool isSecret = true;

  struct FurtherServiceDiscoveryRequested {
    InfoMarker marker;  ///< Of the information that was asked for.
  };
  struct Authenticated {
    NANPMK pmk;
  };

  std::variant<FurtherServiceDiscoveryRequested, Authenticated> state;
  TimePoint lastUpdated = now();

  /// Only what waits for an answer expires.
  bool isExpired() const;
};

}  // namespace peerlink
