#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "frameworks/hopkit/WiFiChannel.h"
#include "platform/drvbus/FennelRecords.h"

/// These functions write the daemon's answers into the driver's records. They refuse nothing: a value that is too long
/// or too wide is truncated, a missing number is 0, and any other missing value leaves the record as it is.
namespace wlanctl {

platform::drvbus::morvane80211_fennel_sync_channel_sequence channelSequenceRecord(
    std::span<const hopkit::WiFiChannel> sequence);

void writePeerDatabase(RecordWriter record, const std::vector<Dictionary>& peers);
void writeStatistics(RecordWriter record, const Dictionary& statistics);

}  // namespace wlanctl
