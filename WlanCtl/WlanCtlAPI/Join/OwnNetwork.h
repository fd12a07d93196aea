#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// Starts an IBSS or an access point; `type` is `Request::ibssMode` or `Request::hostAPMode`.
std::int32_t startAPMode(const Handle& handle, const Dictionary& parameters, Request type);

/// To join a secured IBSS is to start the same one. Only the security that `startAPMode` gives an IBSS will do.
std::int32_t joinSecuredIBSS(const Association& association);

}  // namespace wlanctl
