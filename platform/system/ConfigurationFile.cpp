/*
 * Reads and writes configuration files as whole JSON objects. Reading logs a mistake and returns
 * none, while writing lets the error reach the caller.
 */
#include "platform/system/ConfigurationFile.h"

#include "platform/system/Setting.h"
#include "platform/value/JSON.h"

namespace platform {

std::optional<Dictionary> readConfigurationFile(const Path& path) {
  try {
    return Setting::fromFile(path).object();
  } catch (const SettingError& error) {
    logIgnored(error);
    return std::nullopt;
  }
}

void writeConfigurationFile(const Path& path, const Dictionary& content) {
  Files::current().replace(path, asBytes(jsonText(content, JSONStyle::indented) + '\n'));
}

}  // namespace platform
