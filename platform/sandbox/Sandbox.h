#pragma once

#include "platform/files/Files.h"

namespace platform {

/// Canonical paths, for which a profile writes "$HOME", "$TMPDIR" and "$CACHEDIR".
struct SandboxParameters {
  Path home;
  Path temporaryDirectory;
  Path cacheDirectory;
};

/// Confines the current process permanently; it must not have made a queue yet. Returns the reason if that fails.
///
/// The process may then read the system's libraries and the configuration and resource directories, and write the
/// state, runtime, temporary and cache directories. The file sandbox/<profile>.json of the configuration directory may
/// allow more:
/// `{"Read": ["$HOME/keys"], "Write": [...]}`. For development it may say `{"Unconfined": true}`, which confines
/// nothing, is logged as an error and counts as entered. A simulated process only remembers that it has entered.
[[nodiscard]] std::optional<std::string> enterSandbox(std::string_view profile, const SandboxParameters& parameters);

/// Returns true only if the process is certainly sandboxed. Otherwise it sets `lastError()`.
bool isSandboxed();

}  // namespace platform
