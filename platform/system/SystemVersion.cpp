#include "platform/system/SystemVersion.h"

#include "platform/files/Files.h"

namespace platform {
namespace {

std::optional<std::string> releaseEntry(std::string_view lines, const std::string& name) {
  const auto opening = '\n' + name + '=';
  const auto start = lines.find(opening);
  if (start == lines.npos) return std::nullopt;
  auto value = lines.substr(start + opening.size());
  value = value.substr(0, value.find('\n'));
  const bool isQuoted = value.size() >= 2 && value.front() == '"' && value.back() == '"';
  return std::string{isQuoted ? value.substr(1, value.size() - 2) : value};
}

}  // namespace

SystemVersion systemVersion() {
  try {
    const auto content = Files::current().read("/usr/lib/os-release").value_or(ByteString{});
    const auto lines = '\n' + std::string{asText(content)};
    return {releaseEntry(lines, "NAME"), releaseEntry(lines, "VERSION_ID"), releaseEntry(lines, "BUILD_ID")};
  } catch (const FileError&) {
    return {};
  }
}

}  // namespace platform
