#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// Answers the NAN types of the typed get. `value` is the address of an `int32_t` for `Request::nanEnable`. Otherwise
/// it is a dictionary that says what is asked about and receives the answer. The error of a failed request is returned
/// unmapped.
std::int32_t getNANValue(const Handle& handle, Request type, void* value);

}  // namespace wlanctl
