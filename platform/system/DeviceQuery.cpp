#include "platform/system/DeviceQuery.h"

#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform {

Value deviceQuery(std::string_view key) {
  const auto system = readTrustedConfigurationFile(configurationDirectory() / "system.json").value_or(Dictionary{});
  return system["DeviceQuery"][key];
}

}  // namespace platform
