#pragma once

#include "platform/drvbus/FennelStatisticsRecords.h"
#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

/// The running statistics of the Fennel link, as a client gets them.
platform::Dictionary driverKeyedDictionary(const platform::drvbus::morvane80211_fennel_statistics& record);

}  // namespace peerlink::FennelStatistics
