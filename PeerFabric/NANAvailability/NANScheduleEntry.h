#pragma once

#include "PeerFabric/NANAvailability/NANBitmap.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink {

/// Slots of one availability map, which says on what channel they lie.
struct NANScheduleEntry {
  NANMapID mapID;
  NANBitmap::Time timeBitmap;

  bool operator==(const NANScheduleEntry&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANScheduleEntry, (), (mapID, timeBitmap))

}  // namespace peerlink
