#pragma once

#include <set>

#include "PeerFabric/Fennel/FennelActionFrame.h"
#include "PeerFabric/Identifiers/IDPool.h"

namespace peerlink {

/// What the daemon knows of one Fennel peer: the latest value of each parameter, how it was last heard, and its
/// services. The Fennel interface keeps one for each address and updates it with every frame.
class FennelPeer {
 public:
  enum class Reachability { routable, observed, notReachable };
  BOOST_DESCRIBE_NESTED_ENUM(Reachability, routable, observed, notReachable)

  /// Services are compared by name alone.
  struct AdvertisedService {
    std::uint8_t instanceID = 0;  ///< Never 0, and the same for as long as the peer advertises the service.
    DNSRecords::PTR service;
    std::optional<DNSRecords::TXT> advertisementInfo;
    DNSRecords::SRV datapathInfo;

    bool operator==(const AdvertisedService& other) const { return service == other.service; }
    std::weak_ordering operator<=>(const AdvertisedService& other) const { return service <=> other.service; }
  };

  using Services = std::set<AdvertisedService>;

  explicit FennelPeer(WiFiAddress address) : macAddress{address} {}

  /// If the frame makes the record rebuild its list of services, the result is the former list.
  std::optional<Services> update(const FennelActionFrame::Frame& frame, const FennelActionFrame::Header& header);

  /// Prefers the last value on 5 GHz, even when one on 2.4 GHz is newer.
  std::optional<std::int32_t> averageRSSI() const { return average5RSSI ? average5RSSI : average2_4RSSI; }
  CountryCode countryCode() const;
  ChannelInformation infrastructureChannel() const;
  bool supportsSimultaneousDualBand() const;
  bool supportsDFSProxy() const;

  bool operator==(const FennelPeer& other) const { return macAddress == other.macAddress; }

  WiFiAddress macAddress;
  TimePoint lastUpdated = platform::now();
  std::int64_t numberOfActionFrames = 0;
  Reachability reachability = Reachability::routable;

  // A frame that lacks one of these parameters leaves the earlier value in place.
  std::optional<FennelActionFrame::DeprecatedElectionParameter> deprecatedElectionParameter;
  std::optional<FennelActionFrame::ElectionParameter> electionParameter;
  std::optional<FennelActionFrame::ServiceParameter> serviceParameter;
  std::optional<FennelActionFrame::SynchronizationParameter> synchronizationParameter;
  std::optional<FennelActionFrame::Arpa> arpa;
  std::optional<FennelActionFrame::DataPathState> dataPathStateParameter;
  std::optional<FennelActionFrame::NANSynchronization> nanSynchronization;
  std::optional<FennelActionFrame::Version> version;
  std::optional<FennelActionFrame::RealtimeGroup> realtimeGroup;
  std::optional<FennelActionFrame::PreferredChannels> preferredChannels;

  Services advertisedServices;
  /// The indicator for which `advertisedServices` was last rebuilt.
  std::optional<std::uint16_t> lastProcessedServiceUpdateIndicator;

  // These describe the last frame. Each "average" is simply the RSSI, in dBm, of the last frame on that band.
  std::optional<std::uint32_t> syncContention;  ///< How much later than planned it was sent.
  std::optional<std::uint32_t> mactime;
  std::optional<std::int32_t> average2_4RSSI;
  std::optional<std::int32_t> average5RSSI;

  // `update` does not touch these. The peer table keeps the first, and the traffic registrations keep the others.
  bool peerPresencePosted = false;
  bool needsToRecoverTrafficRegistrations = false;
  TimePoint nextResponderRecovery;  ///< The peer is not asked for its registrations before this time.

 private:
  using Attributes = std::span<const FennelActionFrame::FennelAttribute>;
  using Responses = std::span<const FennelActionFrame::ServiceResponse* const>;

  void keepParameters(Attributes attributes);
  std::optional<Services> updateServices(Attributes attributes);
  void rebuildServices(Responses responses, const Services& former);

  IDPool<std::uint8_t> advertisedServiceIDPool_{std::set<std::uint8_t>{0}};
};

}  // namespace peerlink
