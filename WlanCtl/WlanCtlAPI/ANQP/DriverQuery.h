#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "platform/drvbus/GASRecords.h"

namespace wlanctl {

/// Fetches the answers to a `Morvane80211GasRequest` and delivers them as an array. After a failure the array holds the
/// answers fetched so far.
void dispatchGASResults(const Event& event);
/// Reads the answer of one access point.
platform::Dictionary readGASResult(const drvbus::morvane80211_gas_result& record);

}  // namespace wlanctl
