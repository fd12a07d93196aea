#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// What the machine says about itself, in the file system.json of the configuration directory. It is read afresh at
/// each call, and only when it is trusted:
///
///     {"DeviceName": "Kitchen", "FeatureFlags": {"WiFi6E": true}, "BootArguments": {"wlanctl.drvuc.logging": 1},
///      "AllowsSecuritySensitivePreferences": false}
namespace platform {

/// The name that people know the machine by: that of the file, else its host name; empty when unknown.
std::string deviceName();

bool isFeatureEnabled(std::string_view flag);
std::optional<std::int64_t> bootArgument(std::string_view name);

/// Whether preferences that weaken security count on this machine. No, unless the file says so; asked once a process.
bool allowsSecuritySensitivePreferences();

}  // namespace platform
