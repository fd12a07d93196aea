/*
 * Gives the code for the infrastructure link one shared log category.
 */
#pragma once

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

inline constexpr auto infraManagerLogger = loggerFor(LogCategory::infraManager);

}  // namespace peerlink
