#pragma once

#include "PeerFabric/NANAvailability/NANBitmap.h"
#include "PeerFabric/NANAvailability/NANMapID.h"

namespace peerlink {

/// A set of slots in one availability map. The map tells on which channel each slot lies.
struct NANScheduleEntry {
  NANMapID mapID;
  NANBitmap::Time timeBitmap;

  bool operator==(const NANScheduleEntry&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANScheduleEntry, (), (mapID, timeBitmap))

}  // namespace peerlink
