#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {

inline constexpr std::size_t powerDebugLength = 1288;
inline constexpr std::size_t vidcastStatisticsLength = 4032;
inline constexpr std::size_t associationHistoryLength = 8192;

/// Never fails.
std::int32_t readPowerDebugInfo(RecordReader record, Dictionary& into);

Dictionary vidcastStatistics(RecordReader record, bool has6GHz);

}  // namespace wlanctl
