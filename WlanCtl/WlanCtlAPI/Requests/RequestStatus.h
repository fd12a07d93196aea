#pragma once

#include <source_location>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

namespace wlanctl {

/// What the typed calls make of the error of a request: "not supported" and "no such device" become
/// `kM11NotSupportedErr`, "invalid argument" becomes `kM11ParamErr`. All else passes, since callers retry on some.
std::int32_t mappedStatus(std::int32_t error);

/// The one log line of a typed call that failed. `handle` may be null.
void logFailedRequest(std::string_view function, const Handle* handle, Request type, std::int32_t status,
                      std::source_location where = std::source_location::current());

inline bool isBound(const Handle* handle) { return handle != nullptr && !handle->binding()->interfaceName.empty(); }

}  // namespace wlanctl
