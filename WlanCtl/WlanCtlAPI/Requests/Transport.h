#pragma once

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

enum class Direction { get, set };

/// How a request ended.
struct Reply {
  std::int32_t status = 0;  ///< What the raw calls give: `error`, but -1 for a failed ioctl.
  std::int32_t error = 0;   ///< One of `errors` or a code of the driver.
  std::int32_t value = 0;
  std::uint32_t length = 0;  ///< Of the answer, as the driver tells it: not to be trusted.

  static Reply failure(std::int32_t error) { return {error, error}; }
};

/// Empty unless the record has both an address and a length.
inline MutableBytes dataOf(const drvbus::RequestRecord& record) {
  return record.data != nullptr ? MutableBytes{static_cast<std::uint8_t*>(record.data), record.length} : MutableBytes{};
}

/// Sends a request by the road of `binding` and waits for the answer, which comes back in `data`, or in the reply's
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

/// The same for a call that gives the error itself on either road.
inline std::int32_t errorForCaller(const Reply& reply) { return statusForCaller(reply) != 0 ? reply.error : 0; }

}  // namespace wlanctl
