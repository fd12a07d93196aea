#pragma once

#include <ostream>

#include "PeerFabric/Base.h"

namespace peerlink {

/// Counts what the NAN side holds at one moment. Once the last client has gone, every count is zero.
struct NANCensus {
  std::size_t subscribes = 0;
  std::size_t publishes = 0;
  std::size_t datapaths = 0;
  std::size_t instanceIDs = 0;
  std::size_t followUps = 0;  ///< This counts those that are queued or in transit.
  std::size_t peers = 0;
  std::size_t timers = 0;  ///< This leaves out the services' own timers, which end with them.

  bool operator==(const NANCensus&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANCensus, (), (subscribes, publishes, datapaths, instanceIDs, followUps, peers, timers))

inline std::ostream& operator<<(std::ostream& out, const NANCensus& census) { return out << textOf(census); }

}  // namespace peerlink
