#pragma once

#include <optional>
#include <string>

namespace platform {

struct SystemVersion {
  std::optional<std::string> productName;
  std::optional<std::string> productVersion;
  std::optional<std::string> buildVersion;
};

/// Reads the entries NAME and VERSION_ID of the machine's os-release file. The build is "BuildVersion" in
/// SystemVersion.plist of the resource directory or, if that does not name one, the entry BUILD_ID.
SystemVersion systemVersion();

}  // namespace platform
