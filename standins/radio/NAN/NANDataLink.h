#pragma once

#include "standins/radio/Packets/DataPeer.h"

namespace standins::radio {

/// An established NAN data path (NDP), as the rest of the radio sees it.
struct NANDataLink {
  DataPeer peer;
  std::uint8_t peerInfrastructureChannel = 0;
  std::uint8_t hostNumber = 0;  ///< This end's number in a shared connection's subnet, or 0 if none is shared.
};

}  // namespace standins::radio
