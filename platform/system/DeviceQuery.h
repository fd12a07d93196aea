#pragma once

#include "platform/value/Value.h"

namespace platform {

/// A property of the device, from the object "DeviceQuery" of system.json in the configuration directory; null when
/// the machine has no answer.
///
///     {"DeviceQuery": {"ModelName": "Desk 2", "DeviceID": "...", "InverseDeviceID": "..."}}
Value deviceQuery(std::string_view key);

}  // namespace platform
