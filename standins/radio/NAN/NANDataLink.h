#pragma once

#include "standins/radio/Air/Frame.h"

namespace standins::radio {

/// An established NAN data path (NDP), as the rest of the radio sees it.
struct NANDataLink {
  SessionID session = 0;
  Role interface {};  ///< The interface that serves as this end's NAN data interface (NDI).
  MACAddress peerDataAddress{};
  std::uint8_t peerInfrastructureChannel = 0;
  std::uint8_t hostNumber = 0;  ///< This end's number in a shared connection's subnet, or 0 if none is shared.
};

}  // namespace standins::radio
