/*
 * Gives the framework one log handle, which `inline` keeps single program-wide.
 */
#pragma once

#include "platform/log/LogHandle.h"

namespace radiostat {

inline constexpr platform::LogHandle frameworkLog{"morvanesys.wifi.analytics", "radiostat"};

}  // namespace radiostat
