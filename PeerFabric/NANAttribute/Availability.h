#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANAvailabilityEntry.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink::NANAttribute {

/// One availability map: when and on which channels a device is awake outside the discovery windows. The radio resource
/// manager keeps one for each band and hands it to the driver.
struct Availability {
  static constexpr auto attributeType = AttributeType::availability;

  enum class ControlFlag : std::uint16_t {
    committedChanged = 0x0010,
    potentialChanged = 0x0020,
    publicAvailabilityChanged = 0x0040,
    dataClusterChanged = 0x0080,
    multicastScheduleChanged = 0x0100,
    multicastScheduleChangeChanged = 0x0200,
  };

  struct Control : BitSet<ControlFlag> {
    using enum ControlFlag;

    NANMapID mapID() const { return NANMapID{rawValue}; }
  };

  std::uint8_t sequenceID{};
  Control control;
  std::vector<NANAvailabilityEntry> availabilityEntries;

  bool operator==(const Availability&) const = default;
};
BOOST_DESCRIBE_STRUCT(Availability, (), (sequenceID, control, availabilityEntries))

}  // namespace peerlink::NANAttribute
