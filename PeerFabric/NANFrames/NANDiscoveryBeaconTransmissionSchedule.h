#pragma once

#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink {

/// When this device sends discovery beacons: what the beacon scheduler tells the driver.
struct NANDiscoveryBeaconTransmissionSchedule {
  NANTimeUnit beaconInterval;
  std::vector<NANScheduleEntry> entries;

  bool operator==(const NANDiscoveryBeaconTransmissionSchedule&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANDiscoveryBeaconTransmissionSchedule, (), (beaconInterval, entries))

}  // namespace peerlink
