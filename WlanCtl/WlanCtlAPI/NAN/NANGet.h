#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// The NAN types of the typed get. `value` is the address of an `int32_t` for `Request::nanEnable`, else a dictionary
/// that says what is asked about and receives the answer. The error of a failed request is passed on as it is.
std::int32_t getNANValue(const Handle& handle, Request type, void* value);

}  // namespace wlanctl
