#pragma once

#include "PeerFabric/Driver/DriverEvent.h"

namespace peerlink {

/// What one report of the driver means: at most one event. An unknown code gives none; so does a payload that does not
/// fit its code, which is logged. It keeps no state and throws nothing, and every back end uses it.
std::vector<DriverEvent> parseEvent(std::int32_t code, ByteView payload);

}  // namespace peerlink
