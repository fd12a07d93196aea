#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// Ends the event monitoring of `handle`, if any is running.
void haltMonitoring(Handle& handle);

}  // namespace wlanctl
