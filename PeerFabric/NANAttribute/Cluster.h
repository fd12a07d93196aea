#pragma once

#include "PeerFabric/NAN/NANMasterRank.h"
#include "PeerFabric/NANAttribute/AttributeType.h"

namespace peerlink::NANAttribute {

/// How much a device wants to be master. The NAN interface keeps its own as its election metric.
struct MasterIndication {
  static constexpr auto attributeType = AttributeType::masterIndication;

  std::uint8_t masterPreference{};
  std::uint8_t randomFactor{};

  bool operator==(const MasterIndication&) const = default;
};
BOOST_DESCRIBE_STRUCT(MasterIndication, (), (masterPreference, randomFactor))

/// The anchor master whose clock the sender follows.
struct Cluster {
  static constexpr auto attributeType = AttributeType::cluster;

  NANMasterRank anchorMasterRank;
  std::uint8_t hopCount{};
  std::uint32_t anchorMasterBeaconTransmissionTime{};

  bool operator==(const Cluster&) const = default;
};
BOOST_DESCRIBE_STRUCT(Cluster, (), (anchorMasterRank, hopCount, anchorMasterBeaconTransmissionTime))

/// Another cluster that the sender hears.
struct ClusterDiscovery {
  static constexpr auto attributeType = AttributeType::clusterDiscovery;

  WiFiAddress clusterID;
  std::int64_t timeOffset{};
  NANMasterRank anchorMasterRank;

  bool operator==(const ClusterDiscovery&) const = default;
};
BOOST_DESCRIBE_STRUCT(ClusterDiscovery, (), (clusterID, timeOffset, anchorMasterRank))

}  // namespace peerlink::NANAttribute
