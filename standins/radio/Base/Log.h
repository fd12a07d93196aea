/*
 * Defines the log handle that the virtual radio's code shares.
 */
#pragma once

#include "platform/log/LogHandle.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

inline constexpr LogHandle logger{"morvanesys.radio", "driver"};

}  // namespace standins::radio
