#pragma once

#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

/// Readers of the driver's answers that the radio library hands on unread.
namespace radiostatd {

/// The number on the last "chipnum" line of a hardware version, in decimal digits; empty when there is none. Chips are
/// named after their hexadecimal digits where those hold no letter: 0x7100 is the 7100, and 0x1a00 the 6656.
std::string chipNumberIn(const std::string& hardwareVersion);

/// None, with the reason in the log, when the reply is empty, longer than its buffer or no list.
std::optional<Array> legendItemsIn(const drvbus::morvane80211_ctp_legend_query_t& record);

}  // namespace radiostatd
