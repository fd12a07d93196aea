#pragma once

#include "PeerFabric/Base.h"

/// The time limits that several parts of the NAN engine share.
namespace peerlink {

/// The least time between two attempts to start a publish or subscribe instance.
inline constexpr TimeInterval instanceRetryInterval = 2s;
/// How long an instance that is stopping waits for the driver's terminated event.
inline constexpr TimeInterval terminationTimeout = 4s;
/// A follow-up expires once its last update is this old.
inline constexpr TimeInterval followUpUpdateTimeout = 5s;
/// The authentication status of a peer's service counts until it is older than this.
inline constexpr TimeInterval authenticationStatusTimeout = 8s;
/// How long a datapath waits while others negotiate with its peer, and how long it may live without a keep-alive. It is
/// also the age at which a follow-up expires.
inline constexpr TimeInterval setupTimeout = 17s;

}  // namespace peerlink
