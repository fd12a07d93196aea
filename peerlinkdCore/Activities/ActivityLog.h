/*
 * Gives the activities' code one logger, under the `spiTransactions` category.
 */
#pragma once

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {

inline constexpr auto activityLogger = loggerFor(LogCategory::spiTransactions);

}  // namespace peerlink
