#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/DeprecatedNANAvailability.h"

namespace peerlink::NANAttribute {

/// When a device of the first NAN release continues service discovery between the discovery windows.
struct FurtherServiceDiscovery {
  static constexpr auto attributeType = AttributeType::furtherServiceDiscovery;

  DeprecatedNANAvailability availability;

  bool operator==(const FurtherServiceDiscovery&) const = default;
};
BOOST_DESCRIBE_STRUCT(FurtherServiceDiscovery, (), (availability))

/// The channels on which a device of the first NAN release listens between the discovery windows.
struct FurtherAvailabilityMap {
  static constexpr auto attributeType = AttributeType::furtherAvailabilityMap;

  NANMapID mapID;
  std::vector<DeprecatedNANAvailabilityEntry> availabilityEntries;

  bool operator==(const FurtherAvailabilityMap&) const = default;
};
BOOST_DESCRIBE_STRUCT(FurtherAvailabilityMap, (), (mapID, availabilityEntries))

}  // namespace peerlink::NANAttribute
