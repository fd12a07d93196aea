#include "platform/system/ConfigurationFile.h"

#include "platform/log/LogHandle.h"
#include "platform/system/Setting.h"
#include "platform/value/JSON.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "configuration"};

std::optional<Dictionary> contentOrLog(Setting (*read)(const Path&), const Path& path) {
  try {
    return read(path).object();
  } catch (const SettingError& error) {
    logger.logError("Ignoring {}", error.what());
    return std::nullopt;
  }
}

}  // namespace

std::optional<Dictionary> readConfigurationFile(const Path& path) { return contentOrLog(Setting::fromFile, path); }

std::optional<Dictionary> readTrustedConfigurationFile(const Path& path) {
  return contentOrLog(Setting::fromTrustedFile, path);
}

void writeConfigurationFile(const Path& path, const Dictionary& content) {
  Files::current().replace(path, asBytes(jsonText(content, JSONStyle::indented) + '\n'));
}

}  // namespace platform
