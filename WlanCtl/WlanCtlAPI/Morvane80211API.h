#pragma once

/// The radio control library, for C11 and C++. Open a handle, bind it to an interface, send requests and monitor
/// events, close it. Unless a call says otherwise it gives a status of Morvane80211Status.h, 0 for success, and only
/// borrows its arguments. What a call named "Copy" hands out, the caller releases with `MorvaneValueRelease`.

#include "WlanCtl/WlanCtlAPI/Morvane80211ANQP.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Elements.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Events.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Get.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Handle.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Join.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Radiant.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Ranging.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211RawRequests.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211RequestTypes.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Scan.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211Status.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211WiFiDirect.h"
