#pragma once

#include <optional>
#include <string>
#include <string_view>

/// How the daemon confines itself, before it makes its first queue. Every failure is logged here.
namespace peerlink::Sandbox {

/// Enters the profile called `identifier`, with temporary and cache directories of that name.
[[nodiscard]] bool enter(std::string_view identifier);

/// Whether the process really runs sandboxed.
[[nodiscard]] bool check();

/// That of the environment, else that of the real user's password entry.
std::optional<std::string> homeDirectory();

}  // namespace peerlink::Sandbox
