/*
 * Answers questions about the machine from system.json, with one function for each kind of
 * property. They all go through `property`, which opens the trusted file, checks its top-level
 * keys and hands it to the caller's reader. The exception to reading afresh is `SecurityGate`,
 * which each process keeps.
 */
#include "platform/system/System.h"

#include <sys/utsname.h>

#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {
namespace {

/// Returns what `read` takes from system.json. A mistake in the file is logged and gives none.
auto property(auto read) {
  return readTrustedSettings(configurationDirectory() / "system.json", [&](const Setting& file) {
    // An unknown key voids the whole file for this call: with a misspelt one, even a correct
    // "DeviceName" gives way to the host name.
    file.allowOnly(
        {"DeviceName", "DeviceQuery", "FeatureFlags", "BootArguments", "AllowsSecuritySensitivePreferences"});
    return read(file);
  });
}

std::string hostName() {
  if (World::current().isSimulated()) return Machine::current().name;
  utsname names{};
  uname(&names);
  return names.nodename;
}

// The process creates this object when it first asks and keeps it, so a later change of the file
// has no effect on it.
struct SecurityGate {
  const bool isOpen =
      property([](const Setting& file) { return file["AllowsSecuritySensitivePreferences"].boolean(); }) == true;
};

}  // namespace

std::string deviceName() {
  return property([](const Setting& file) { return file["DeviceName"].text(); }).value_or(hostName());
}

bool isFeatureEnabled(std::string_view flag) {
  const auto read = [&](const Setting& file) {
    const auto flags = file["FeatureFlags"];
    // An unknown flag in the file is an error as well, and then every flag reads as off.
    flags.allowOnly({"AskToJoin6E", "InstallEnvironment", "LegacySSIDTransition", "WiFi6E", "WiFi6EStandalone6GHz",
                     "WiFi6EStandalone6GHzNonPSC"});
    return flags[flag].boolean();
  };
  // An absent flag and a faulty file both give none, which is not equal to true.
  return property(read) == true;
}

std::optional<std::int64_t> bootArgument(std::string_view name) {
  return property([&](const Setting& file) { return file["BootArguments"][name].integer<std::int64_t>(); });
}

Value deviceQuery(std::string_view key) {
  // The value is passed on with whatever type it has in the file. A mistake in the file gives
  // null, like an absent key.
  return property([&](const Setting& file) { return file["DeviceQuery"][key].value(); });
}

bool allowsSecuritySensitivePreferences() { return Process::current().the<SecurityGate>().isOpen; }

}  // namespace platform
