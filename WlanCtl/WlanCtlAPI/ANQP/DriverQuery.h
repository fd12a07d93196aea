#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"
#include "platform/drvbus/GASRecords.h"

namespace wlanctl {

/// Fetches the answers to a `Morvane80211GasRequest` and delivers them: always an array, after a failure what there is.
void dispatchGASResults(const Event& event);
/// The answer of one access point.
platform::Dictionary readGASResult(const drvbus::morvane80211_gas_result& record);

}  // namespace wlanctl
