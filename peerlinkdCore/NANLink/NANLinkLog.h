#pragma once

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

/// The log that the NAN interface shares with its parts.
inline constexpr auto linkLogger = loggerFor(LogCategory::interface);

}  // namespace peerlink
