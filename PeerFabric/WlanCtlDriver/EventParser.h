#pragma once

#include "PeerFabric/Driver/DriverEvent.h"

namespace peerlink {

/// Parses one report of the driver into at most one event. An unknown code gives no event. Neither does a payload that
/// does not fit its code, which is logged. The parser keeps no state, never throws, and serves every back end.
std::vector<DriverEvent> parseEvent(std::int32_t code, ByteView payload);

}  // namespace peerlink
