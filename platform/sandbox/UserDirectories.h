#pragma once

#include "platform/files/Files.h"

namespace platform {

std::uint32_t realUserID();

/// The home in the password entry of the real user, else none with `lastError()` set. Simulated users live in "/".
std::optional<Path> passwordEntryHome();

/// Directories that belong to the current user and one program, made when they are missing. Throw `FileError`.
Path userTemporaryDirectory(std::string_view program);
Path userCacheDirectory(std::string_view program);

}  // namespace platform
