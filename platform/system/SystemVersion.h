#pragma once

#include <optional>
#include <string>

namespace platform {

struct SystemVersion {
  std::optional<std::string> productName;
  std::optional<std::string> productVersion;
  std::optional<std::string> buildVersion;
};

/// The entries NAME, VERSION_ID and BUILD_ID of the machine's os-release file.
SystemVersion systemVersion();

}  // namespace platform
