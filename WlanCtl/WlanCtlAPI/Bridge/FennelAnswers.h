#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "frameworks/hopkit/WiFiChannel.h"
#include "platform/drvbus/FennelRecords.h"

/// The daemon's answers in the driver's records. Nothing is refused: what is too long or too wide is cut, a number that
/// is missing is 0, and anything else that is missing leaves the record as it is.
namespace wlanctl {

platform::drvbus::morvane80211_fennel_sync_channel_sequence channelSequenceRecord(
    std::span<const hopkit::WiFiChannel> sequence);

void writePeerDatabase(RecordWriter record, const std::vector<Dictionary>& peers);
void writeStatistics(RecordWriter record, const Dictionary& statistics);

}  // namespace wlanctl
