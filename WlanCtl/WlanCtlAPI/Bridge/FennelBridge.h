#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Handle/Reply.h"

/// The Fennel link belongs to the peer-to-peer daemon. For clients that still speak to its interface in numbered
/// requests, the bridge answers the common ones by asking the daemon, and refuses the rest.
namespace wlanctl {

/// Tells whether this process has the client framework and may use the daemon.
bool processSupportsFennelCompatibility();

/// Answers a request in the driver's place, and blocks while the daemon is asked. Fields that an answer does not set
/// keep what the caller put there. Without a daemon, gets return zeros and sets fail.
Reply sendToFennelBridge(const Handle& handle, Direction direction, drvbus::RequestRecord& record);

}  // namespace wlanctl
