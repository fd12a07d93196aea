#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// Starts an IBSS or an access point; `type` is `Request::ibssMode` or `Request::hostAPMode`.
std::int32_t startAPMode(const Handle& handle, const Dictionary& parameters, Request type);

/// A secured ad hoc network (IBSS) is joined by starting an identical one. Only the security that `startAPMode` gives
/// an IBSS is supported.
std::int32_t joinSecuredIBSS(const Association& association);

}  // namespace wlanctl
