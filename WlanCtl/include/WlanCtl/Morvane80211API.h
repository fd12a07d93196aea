#pragma once

/// The radio control library, for C11 and C++. Open a handle, bind it to an interface, send requests, monitor events,
/// and close it. Unless its comment says otherwise, a call returns a status of Morvane80211Status.h (0 for success) and
/// only borrows its arguments. The caller releases the result of a "Copy" call with `MorvaneValueRelease`.
///
/// The first call that reaches for the radio starts threads. A program that blocks signals, to read them with `sigwait`
/// or `signalfd`, does so before that call, or the signals may end it.

#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/Morvane80211Elements.h"
#include "WlanCtl/Morvane80211Events.h"
#include "WlanCtl/Morvane80211Get.h"
#include "WlanCtl/Morvane80211Handle.h"
#include "WlanCtl/Morvane80211Join.h"
#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/Morvane80211Radiant.h"
#include "WlanCtl/Morvane80211Ranging.h"
#include "WlanCtl/Morvane80211RawRequests.h"
#include "WlanCtl/Morvane80211RequestTypes.h"
#include "WlanCtl/Morvane80211Scan.h"
#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/Morvane80211Status.h"
#include "WlanCtl/Morvane80211WiFiDirect.h"
