#pragma once

#include <map>

#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/NANFrames/NANBeacon.h"
#include "PeerFabric/Pairing/AuthenticationKeys.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/value/UUID.h"

namespace peerlink {

/// What the daemon knows of one NAN device that it has heard: its cluster, its last beacon, what it has announced about
/// itself, and its services. The records live in the `NANPeerTable`.
struct NANPeer {
  struct LastBeaconInformation {
    ChannelInformation channel;
    RSSI rssi;
    NANTimeSynchronizationFunction tsf;       ///< This is the peer's timing synchronization function (TSF).
    NANTimeSynchronizationFunction localTSF;  ///< This is our own TSF at reception.
    TimePoint receivedTime;
  };

  /// A publish or subscribe of the peer, as its service descriptor attribute (SDA) and that one's extension (SDEA)
  /// describe it in a service discovery frame (SDF).
  struct Service {
    struct AuthenticationStatus;

    /// Identifies one version of the service's information.
    struct InfoMarker {
      std::optional<std::uint8_t> updateIndicator;
      std::optional<NANServiceInfo> info;

      /// A frame with an unchanged update indicator may leave the information out. Information that differs counts as
      /// changed even then, because a new publish with an old instance ID may pick the same indicator by chance.
      bool differsFrom(const InfoMarker& earlier) const;
      /// Gives the publish's own OWE key, which tells it from a later publish with its instance ID.
      std::optional<P256PublicKey> publicKey() const;
    };

    NANAttribute::ServiceDescriptor serviceDescriptor;
    std::optional<NANAttribute::ServiceDescriptorExtension> serviceDescriptorExtension;
    TimePoint lastUpdated = now();          ///< This is the last sign of the service, which may be a beacon.
    TimePoint lastAnnounced = lastUpdated;  ///< A frame last described the service at this time.

    InfoMarker infoMarker() const;
    /// Tells whether the information is too long to be announced and has to be asked for in a follow-up.
    bool needsFollowUpDiscovery() const;
  };

  explicit NANPeer(WiFiAddress macAddress) : macAddress{macAddress} {}

  /// Takes in the attributes of one frame, in their order.
  void update(const NANAttribute::List& attributes);
  void update(const NANBeacon& beacon, const NANBeacon::Metadata& metadata);

  /// Gives null also when the instance ID now belongs to another service, or to a subscribe to this service.
  const Service* service(std::uint8_t instanceID, const NANServiceName::Hash& serviceID) const;
  /// Counts the peer's publishes of that service, including those that have ended since they were heard.
  std::size_t publishCount(const NANServiceName::Hash& serviceID) const;

  WiFiAddress macAddress;  ///< This is the address of the peer's NAN management interface (NMI).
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
  std::map<std::uint8_t, Service> services;  ///< The key is the peer's instance ID.
  bool supportsSimultaneousDualBand = false;
  std::optional<platform::UUID> assignedKeepAliveUUID;
  std::optional<platform::UUID> providedKeepAliveUUID;
};

/// The state of the exchange between one of our services and one of a peer. Our publish or subscribe keeps it.
struct NANPeer::Service::AuthenticationStatus {
  static constexpr bool isSecret = true;

  /// We have sent an authentication request and wait for the response.
  struct RequestGenerated {
    AuthenticationKeys authenticationKeys;
    std::optional<NANPMK> pmk;  ///< It is agreed with the key that the token vouched for, not with a later one.
  };
  /// A subscriber has sent an authentication request that we could not answer yet.
  struct RequestReceived {
    NANGenericServiceProtocol requestData;
  };
  struct Authenticated {
    NANPMK pmk;
    /// A subscribe keeps its request and the information that has come sealed, because more may follow.
    std::optional<RequestGenerated> request{};
    NANGenericServiceProtocol publisherInfo{};
  };
  /// The publisher is not a paired device, and is sent no request.
  struct Blacklisted {};
  /// We have asked for service information that was too long to be announced.
  struct FurtherServiceDiscoveryRequested {
    std::optional<NANGenericServiceProtocol> answer;  ///< The latest. One with only a blob may also be a message.
  };

  std::variant<RequestGenerated, RequestReceived, Authenticated, Blacklisted, FurtherServiceDiscoveryRequested> state;
  InfoMarker marker{};  ///< A subscribe notes here which announcement began the exchange.
  TimePoint lastUpdated = now();

  /// Only a status that waits for something expires.
  bool isExpired() const;
  bool isBlacklisted() const { return std::holds_alternative<Blacklisted>(state); }
  /// Gives none unless the status is `Authenticated`.
  std::optional<NANPMK> pmk() const;
};

/// A pairing message names no instance ID, so a recorded one would also pass under another ID of the same device. Each
/// publish and subscribe has its own OWE key, so such a replay shows as a PMK that another entry of `statuses` has.
bool isReplay(const auto& statuses, const NANPeerServiceIdentifier& sender, const NANPMK& pmk) {
  return std::ranges::any_of(statuses,
                             [&](const auto& entry) { return entry.first != sender && entry.second.pmk() == pmk; });
}

}  // namespace peerlink
