#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/FennelStatisticsRecords.h"

namespace wlanctl {

inline constexpr std::size_t powerDebugLength = 1288;
inline constexpr std::size_t vidcastStatisticsLength = sizeof(drvbus::morvane80211_p2p_vidcast_combined_statistics);
inline constexpr std::size_t associationHistoryLength = 8192;

/// Always returns 0.
std::int32_t readPowerDebugInfo(RecordReader record, Dictionary& into);

Dictionary vidcastStatistics(RecordReader record, bool has6GHz);

}  // namespace wlanctl
