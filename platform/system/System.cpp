#include "platform/system/System.h"

#include <sys/utsname.h>

#include "platform/queue/Process.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform {
namespace {

Value property(std::string_view name) {
  return readTrustedConfigurationFile(configurationDirectory() / "system.json").value_or(Dictionary{})[name];
}

std::string hostName() {
  if (World::current().isSimulated()) return Machine::current().name;
  utsname names{};
  uname(&names);
  return names.nodename;
}

struct SecurityGate {
  const bool isOpen = property("AllowsSecuritySensitivePreferences") == true;
};

}  // namespace

std::string deviceName() { return property("DeviceName").as<std::string>().value_or(hostName()); }

bool isFeatureEnabled(std::string_view flag) { return property("FeatureFlags")[flag] == true; }

std::optional<std::int64_t> bootArgument(std::string_view name) {
  return property("BootArguments")[name].integer<std::int64_t>();
}

bool allowsSecuritySensitivePreferences() { return Process::current().the<SecurityGate>().isOpen; }

}  // namespace platform
