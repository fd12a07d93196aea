/*
 * Gives pairing code one logger, in the `pairingKeyService` category.
 */
#pragma once

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

inline constexpr auto pairingLogger = loggerFor(LogCategory::pairingKeyService);

}  // namespace peerlink
