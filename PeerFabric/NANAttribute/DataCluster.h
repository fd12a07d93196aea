#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink::NANAttribute {

/// The slots in which all members of a NAN data cluster (NDC) are awake.
struct DataCluster {
  static constexpr auto attributeType = AttributeType::dataCluster;

  enum class Control : std::uint8_t { selected = 0x01 };

  WiFiAddress clusterID;
  BitSet<Control> control;
  std::vector<NANScheduleEntry> scheduleEntries;

  /// The value that the NAN interface uses while no data cluster is needed: one entry without any slot.
  static DataCluster defaultValue() {
    constexpr auto everyWindow =
        NANBitmap::Time::Control::of(NANIntervalDuration::sixteen, NANTimeUnit::SchedulePeriod::period512);
    return {.scheduleEntries = {{NANMapID::map0, {everyWindow, {0x00}}}}};
  }

  bool operator==(const DataCluster&) const = default;
};
BOOST_DESCRIBE_STRUCT(DataCluster, (), (clusterID, control, scheduleEntries))

}  // namespace peerlink::NANAttribute
