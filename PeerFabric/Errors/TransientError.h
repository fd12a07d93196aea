#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {

/// Tells whether the driver may well take the same request a moment later.
inline bool isTransient(const WiFiError& error) {
  return error.is(Morvane80211Status{platform::errors::busy}) ||
         error.is(Morvane80211Status{platform::errors::inputOutput});
}

/// Tells whether the request has met no interface. One that is gone answers with the last status until the daemon has
/// learned of its removal.
inline bool isInterfaceMissing(const WiFiError& error) {
  return error.is(PeerlinkError::invalidRequest) ||
         error.is(Morvane80211Status{platform::errors::deviceNotConfigured}) ||
         error.is(Morvane80211Status{platform::kernel::noDevice});
}

/// How long the daemon waits before it asks a busy driver again.
constexpr TimeInterval busyDriverRetryDelay = 2s;

}  // namespace peerlink
