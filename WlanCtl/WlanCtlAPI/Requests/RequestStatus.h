#pragma once

#include <source_location>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// Maps the error of a request for the typed calls: "not supported" and "no such device" become `kM11NotSupportedErr`,
/// and "invalid argument" becomes `kM11ParamErr`. Other errors pass unchanged, because callers retry on some.
std::int32_t mappedStatus(std::int32_t error);

/// Logs the failure of a typed call. `handle` may be null.
void logFailedRequest(std::string_view function, const Handle* handle, Request type, std::int32_t status,
                      std::source_location where = std::source_location::current());

/// Runs the body of an exported call that works on a handle, which may be null. The handle stays alive until the call
/// returns, although a callback or another thread may close it meanwhile. A failure leaves its cause as the thread's
/// last error.
template <class Body>
std::int32_t exported(Handle* handle, Body body) {
  const auto status = exported([&]() -> std::int32_t {
    const auto kept = handle != nullptr ? handle->shared_from_this() : nullptr;
    return body();
  });
  // A failed request has left its error already. Any other status of the library is its own cause.
  if (status <= kM11ParamErr && status != mappedStatus(platform::lastError())) platform::setLastError(status);
  return status;
}

inline bool isBound(const Handle* handle) { return handle != nullptr && !handle->binding()->interfaceName.empty(); }

}  // namespace wlanctl
