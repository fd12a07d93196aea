#pragma once

#include "PeerFabric/Driver/NANEvents.h"

namespace peerlink::vendor {

/// Reads one event as the chip reports it. Gives none for an event that is of no interest, and throws `WiFiError` for
/// one that is malformed.
std::optional<NANEvent> readEvent(ByteView event);

}  // namespace peerlink::vendor
