#pragma once

#include "WlanCtl/WlanCtlAPI/Delivery/Event.h"

namespace wlanctl {

/// Delivers the results of an asynchronous scan, or the bare event for a blocking one. The event is dropped if this
/// handle did not start the scan.
void dispatchScanDone(const Event& event);

}  // namespace wlanctl
