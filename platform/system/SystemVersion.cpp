/*
 * Puts the system's name, version and build together from os-release and a property list. Each
 * part is looked up by itself, so one that is missing leaves the others intact.
 */
#include "platform/system/SystemVersion.h"

#include "platform/system/Directories.h"
#include "platform/value/PropertyList.h"

namespace platform {
namespace {

/// An unreadable file counts as an empty one.
std::string textOfFile(const Path& path) try {
  return std::string{asText(Files::current().read(path).value_or(ByteString{}))};
} catch (const FileError&) {
  return {};
}

std::optional<std::string> releaseEntry(std::string_view lines, const std::string& name) {
  // The newline in front ties the name to the start of a line, so that NAME does not match within
  // PRETTY_NAME.
  const auto opening = '\n' + name + '=';
  const auto start = lines.find(opening);
  if (start == lines.npos) return std::nullopt;
  auto value = lines.substr(start + opening.size());
  value = value.substr(0, value.find('\n'));
  // One pair of quotes is removed: "12" in quotes gives 12. The minimum of two characters keeps a
  // lone quote from counting as both ends.
  const bool isQuoted = value.size() >= 2 && value.front() == '"' && value.back() == '"';
  return std::string{isQuoted ? value.substr(1, value.size() - 2) : value};
}

}  // namespace

SystemVersion systemVersion() {
  // The added newline lets an entry on the first line match too.
  const auto release = '\n' + textOfFile("/usr/lib/os-release");
  const auto record = parsePropertyList(textOfFile(resourceDirectory() / "SystemVersion.plist")).value_or(Value{});
  auto build = record["BuildVersion"].as<std::string>();
  return {releaseEntry(release, "NAME"), releaseEntry(release, "VERSION_ID"),
          build ? std::move(build) : releaseEntry(release, "BUILD_ID")};
}

}  // namespace platform
