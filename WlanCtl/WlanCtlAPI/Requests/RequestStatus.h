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

inline bool isBound(const Handle* handle) { return handle != nullptr && !handle->binding()->interfaceName.empty(); }

}  // namespace wlanctl
