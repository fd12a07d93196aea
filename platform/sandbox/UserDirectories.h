#pragma once

#include "platform/files/Files.h"

namespace platform {

std::uint32_t realUserID();

/// Returns the home directory in the password entry of the real user, or none with `lastError()` set. The home of a
/// simulated user is "/".
std::optional<Path> passwordEntryHome();

/// These return a private directory of the current user and one program, which they create if it is missing. Both throw
/// `FileError`.
Path userTemporaryDirectory(std::string_view program);
Path userCacheDirectory(std::string_view program);

/// Returns /var/tmp, which every user can write and MORVANE_ROOT moves. Throws `FileError`.
Path sharedTemporaryDirectory();

}  // namespace platform
