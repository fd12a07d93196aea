#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// Answers the NAN types of the typed get. `value` must be a dictionary, which says what is asked about and receives
/// the answer. The error of a failed request is returned unmapped.
std::int32_t getNANValue(const Handle& handle, Request type, MorvaneValueRef value);

}  // namespace wlanctl
