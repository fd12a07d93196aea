#include "platform/system/ConfigurationFile.h"

#include "platform/log/LogHandle.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "configuration"};

}  // namespace

std::optional<Dictionary> readConfigurationFile(const Path& path) {
  try {
    const auto text = Files::current().read(path);
    if (!text) return Dictionary{};
    if (auto content = parseJSON(asText(*text)).value_or(Value{}).as<Dictionary>()) return content;
    logger.logError("Ignoring {}: it holds no JSON object", path.string());
  } catch (const FileError& error) {
    logger.logError("Failed to read {}", error.what());
  }
  return std::nullopt;
}

std::optional<Dictionary> readTrustedConfigurationFile(const Path& path) {
  auto content = readConfigurationFile(path);
  if (!content || content->empty() || isTrustedFile(path)) return content;
  logger.logError("Ignoring {}: another user can write it", path.string());
  return std::nullopt;
}

void writeConfigurationFile(const Path& path, const Dictionary& content) {
  Files::current().replace(path, asBytes(jsonText(content, JSONStyle::indented) + '\n'));
}

}  // namespace platform
