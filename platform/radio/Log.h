/*
 * Gives the code of the radio one shared log handle.
 */
#pragma once

#include "platform/log/LogHandle.h"

namespace platform::radio {

inline constexpr LogHandle logger{"morvanesys.radio", "driver"};

}  // namespace platform::radio
