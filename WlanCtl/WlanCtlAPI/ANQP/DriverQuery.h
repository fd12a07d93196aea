#pragma once

#include "WlanCtl/WlanCtlAPI/Events/Event.h"

namespace wlanctl {

/// Fetches the answers to a `Morvane80211GasRequest` and delivers them: always an array, after a failure what there is.
void dispatchGASResults(const Event& event);

}  // namespace wlanctl
