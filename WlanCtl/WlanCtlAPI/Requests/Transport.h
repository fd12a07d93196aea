#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Handle/Reply.h"

namespace wlanctl {

/// Sends a request along the path of `binding` and waits for the answer. The answer comes back in `data`, or in the
/// reply's value for a get without data. Any thread may call. The error of a failure becomes the thread's last error.
Reply transact(const Handle& handle, const Binding& binding, Direction direction, Request type, MutableBytes data = {},
               std::int32_t value = 0);

inline Reply transact(const Handle& handle, Direction direction, Request type, MutableBytes data = {},
                      std::int32_t value = 0) {
  return transact(handle, *handle.binding(), direction, type, data, value);
}

}  // namespace wlanctl
