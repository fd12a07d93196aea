#pragma once

#include "platform/files/Files.h"

namespace platform {

/// All that a confined process may touch; a directory stands for everything below it. Nothing may be executed.
struct FileAccess {
  std::vector<Path> readable;
  std::vector<Path> writable;  ///< And readable.
};

/// Confines the host's process for good. Paths that do not exist are left out. Throws `std::runtime_error` when the
/// kernel lacks Landlock, and when a second thread runs, which it would not bind.
void confineWithLandlock(const FileAccess& access);

/// Asks the kernel, by trying what no profile should allow: to list the root directory.
bool isConfinedByLandlock();

}  // namespace platform
