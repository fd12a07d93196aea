#pragma once

#include "platform/files/Files.h"

namespace platform {

/// All that a confined process may touch; a directory stands for everything below it. Nothing may be executed.
struct FileAccess {
  std::vector<Path> readable;
  std::vector<Path> writable;  ///< These paths are readable too.
};

/// Confines the host's process permanently. Paths that do not exist are left out. Throws `std::runtime_error` if the
/// kernel lacks Landlock, or if a second thread runs, because Landlock would not confine that thread.
void confineWithLandlock(const FileAccess& access);

/// Tests the confinement by trying to list the root directory, which no profile should allow.
bool isConfinedByLandlock();

}  // namespace platform
