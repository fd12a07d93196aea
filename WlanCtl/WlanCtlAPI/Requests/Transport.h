#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "WlanCtl/WlanCtlAPI/Handle/Reply.h"

namespace wlanctl {

/// Sends a request by the path of `binding` and waits for the answer, which comes back in `data`, or in the reply's
/// value when a get has no data. Any thread may call. It leaves the thread's last error alone.
Reply transact(const Handle& handle, const Binding& binding, Direction direction, Request type, MutableBytes data = {},
               std::int32_t value = 0);

inline Reply transact(const Handle& handle, Direction direction, Request type, MutableBytes data = {},
                      std::int32_t value = 0) {
  return transact(handle, *handle.binding(), direction, type, data, value);
}

/// The last step of an exported call that passes a reply on unmapped: a failure becomes the thread's last error.
inline std::int32_t statusForCaller(const Reply& reply) {
  if (reply.status != 0) platform::setLastError(reply.error);
  return reply.status;
}

/// The same for a call that gives the error itself on either path.
inline std::int32_t errorForCaller(const Reply& reply) { return statusForCaller(reply) != 0 ? reply.error : 0; }

}  // namespace wlanctl
