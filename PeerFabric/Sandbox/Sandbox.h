#pragma once

#include <optional>
#include <string>
#include <string_view>

/// Confines the daemon before it makes its first queue. These functions log every failure themselves.
namespace peerlink::Sandbox {

/// Enters the profile called `identifier`, with temporary and cache directories of that name.
[[nodiscard]] bool enter(std::string_view identifier);

/// Whether the process really runs sandboxed.
[[nodiscard]] bool check();

/// The home directory from the environment, or else from the real user's password entry.
std::optional<std::string> homeDirectory();

}  // namespace peerlink::Sandbox
