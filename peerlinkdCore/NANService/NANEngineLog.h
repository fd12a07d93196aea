#pragma once

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

/// The log that the discovery engine shares with its parts.
inline constexpr auto engineLogger = loggerFor(LogCategory::discoveryEngine);

inline void logMissingFromEngine(std::string_view service) {
  engineLogger.logError("Unable to find {} in the engine NANDiscoveryEngine when it was terminated", service);
}

}  // namespace peerlink
