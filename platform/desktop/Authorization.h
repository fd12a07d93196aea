#pragma once

#include "platform/system/Users.h"

/// Rights go by the user that the kernel names, so a client has nothing to present and nobody is prompted.
namespace platform::authorization {

/// This status leaves programs as the code of an error.
inline constexpr std::int32_t denied = -60005;

inline constexpr char administratorGroup[] = "sudo";

/// Tells whether the user is root or a member of `administratorGroup`.
inline bool isAdministrator(std::uint32_t userID) {
  return userID == rootUserID || isMemberOfGroup(userID, administratorGroup);
}

}  // namespace platform::authorization
