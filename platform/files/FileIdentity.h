#pragma once

#include <cstdint>

namespace platform {

/// Names a file of the host itself, whatever path leads to it.
struct FileIdentity {
  std::uint64_t device = 0;
  std::uint64_t inode = 0;

  bool operator==(const FileIdentity&) const = default;
};

}  // namespace platform
