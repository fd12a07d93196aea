#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

inline constexpr std::uint32_t rootUserID = 0;

/// Returns the effective user of the current process.
std::uint32_t currentUserID();

struct Account {
  std::string name;
  std::uint32_t groupID = 0;
  std::string home;
};

/// Returns the user's entry in the host's password database, or none with `lastError()` set.
std::optional<Account> hostAccount(std::uint32_t userID);

/// An unknown user or group gives false. A sandboxed caller must be able to read /etc/nsswitch.conf, /etc/passwd and
/// /etc/group.
bool isMemberOfGroup(std::uint32_t userID, const std::string& group);
/// The users of a simulated machine belong to no group until a test calls this in one of its processes.
void addSimulatedUserToGroup(std::uint32_t userID, const std::string& group);

}  // namespace platform
