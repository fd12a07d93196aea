#pragma once

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/NAN/NANRole.h"
#include "PeerFabric/NAN/NANTimeSynchronizationFunction.h"
#include "PeerFabric/NANAttribute/Cluster.h"

namespace peerlink {

/// The outcome of an election that the host has held, as the driver is told it: our role, and the cluster and clock
/// to follow.
struct NANElectionParameters {
  /// Only the chip interprets these bits; the daemon passes them on.
  enum class Flag : std::uint8_t { flag01 = 0x01, flag02 = 0x02, flag04 = 0x04 };

  NANRole role = NANRole::automatic;
  BitSet<Flag> flags{};
  WiFiAddress clusterID{};
  NANAttribute::Cluster cluster{};
  NANTimeSynchronizationFunction localTSF{};
  NANTimeSynchronizationFunction rxBeaconTSF{};

  bool operator==(const NANElectionParameters&) const = default;
};

}  // namespace peerlink
