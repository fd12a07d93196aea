#pragma once

#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// Reads one of the radio library's scan results.
RdNetwork networkOf(const Value& record);

/// Returns the channel as the radio library's scans take it.
Dictionary channelRecord(RdChannel channel);

}  // namespace standins::radiantd
