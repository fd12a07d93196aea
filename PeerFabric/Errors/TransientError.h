#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {

/// Tells whether the driver may well take the same request a moment later.
inline bool isTransient(const WiFiError& error) {
  return error.is(Morvane80211Status{platform::errors::busy}) ||
         error.is(Morvane80211Status{platform::errors::inputOutput});
}

/// How long the daemon waits before it asks a busy driver again.
constexpr TimeInterval busyDriverRetryDelay = 2s;

}  // namespace peerlink
