#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink::NANAttribute {

/// The slots in which the sender is available to any device.
struct PublicAvailability {
  static constexpr auto attributeType = AttributeType::publicAvailability;

  std::vector<NANScheduleEntry> publicAvailabilityScheduleEntries;

  bool operator==(const PublicAvailability&) const = default;
};
BOOST_DESCRIBE_STRUCT(PublicAvailability, (), (publicAvailabilityScheduleEntries))

}  // namespace peerlink::NANAttribute
