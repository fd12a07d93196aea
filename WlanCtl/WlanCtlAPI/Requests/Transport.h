#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Handle/Reply.h"

namespace wlanctl {

/// Sends a request along the path of `binding` and waits for the answer. The answer comes back in `data`, or in the
/// reply's value for a get without data. Any thread may call. The thread's last error is not changed.
Reply transact(const Handle& handle, const Binding& binding, Direction direction, Request type, MutableBytes data = {},
               std::int32_t value = 0);

inline Reply transact(const Handle& handle, Direction direction, Request type, MutableBytes data = {},
                      std::int32_t value = 0) {
  return transact(handle, *handle.binding(), direction, type, data, value);
}

/// Returns the status for an exported call that does not map errors, and stores a failure as the thread's last error.
inline std::int32_t statusForCaller(const Reply& reply) {
  if (reply.status != 0) platform::setLastError(reply.error);
  return reply.status;
}

/// Does the same for a call that returns the error number itself, even after a failed ioctl.
inline std::int32_t errorForCaller(const Reply& reply) { return statusForCaller(reply) != 0 ? reply.error : 0; }

}  // namespace wlanctl
