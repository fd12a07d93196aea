#include "platform/system/ConfigurationFile.h"

#include "platform/log/LogHandle.h"
#include "platform/system/Setting.h"
#include "platform/value/JSON.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "configuration"};

}  // namespace

std::optional<Dictionary> readConfigurationFile(const Path& path) {
  try {
    return Setting::fromFile(path).object();
  } catch (const SettingError& error) {
    logger.logError("Ignoring {}", error.what());
    return std::nullopt;
  }
}

void writeConfigurationFile(const Path& path, const Dictionary& content) {
  Files::current().replace(path, asBytes(jsonText(content, JSONStyle::indented) + '\n'));
}

}  // namespace platform
