#pragma once

#include <cstdint>
#include <optional>

namespace platform {

/// Returns the user who is active at the machine's own screen and keyboard, as logind tells. Returns none while nobody
/// is, and without logind.
std::optional<std::uint32_t> activeUser();

}  // namespace platform
