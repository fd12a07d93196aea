#pragma once

#include "platform/value/Value.h"

/// The machine's properties come from system.json in the configuration directory. The file is read afresh at each call,
/// and only if it is trusted:
///
///     {"DeviceName": "Kitchen", "FeatureFlags": {"WiFi6E": true}, "BootArguments": {"wlanctl.drvuc.logging": 1},
///      "DeviceQuery": {"ModelName": "Desk 2", "DeviceID": "...", "InverseDeviceID": "..."},
///      "AllowsSecuritySensitivePreferences": false}
namespace platform {

/// Returns the name that people know the machine by: "DeviceName", or else the host name.
std::string deviceName();

bool isFeatureEnabled(std::string_view flag);
std::optional<std::int64_t> bootArgument(std::string_view name);
/// Returns a property of the device, or null if the machine has no answer.
Value deviceQuery(std::string_view key);

/// Tells whether preferences that weaken security are obeyed on this machine. By default they are not. A process reads
/// this property only once.
bool allowsSecuritySensitivePreferences();

}  // namespace platform
