#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"

namespace wlanctl {

/// Delivers the results of an asynchronous scan or the bare event of another, and drops that of a stranger's scan.
void dispatchScanDone(const Event& event);

}  // namespace wlanctl
