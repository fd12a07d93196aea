#pragma once

#include <cstdint>

#include "platform/msgport/Peer.h"

/// Rights go by the user that the kernel names, so a client has nothing to present and nobody is prompted.
namespace platform::authorization {

/// These statuses leave programs as codes of errors.
inline constexpr std::int32_t granted = 0;
inline constexpr std::int32_t denied = -60005;

inline constexpr char administratorGroup[] = "sudo";

/// Tells whether the user is root or a member of `administratorGroup`.
bool isAdministrator(std::uint32_t userID);

/// Returns `granted` if the client runs as an administrator, and `denied` otherwise.
std::int32_t authorize(const msgport::Peer& client);
/// Returns what a service's `authorize` will say about this process. It spares a request that would fail, and protects
/// nothing.
std::int32_t preauthorize();

}  // namespace platform::authorization
