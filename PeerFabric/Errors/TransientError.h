#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {

/// Tells whether the driver may well take the same request a moment later. It may also have carried this one out, and
/// only its answer is lost.
inline bool isTransient(const WiFiError& error) {
  return error.is(Morvane80211Status{platform::errors::busy}) ||
         error.is(Morvane80211Status{platform::errors::inputOutput}) ||
         error.is(Morvane80211Status{platform::errors::timedOut});
}

/// Gives what `question` gives, or none if it throws. A busy driver is asked once more, because most callers take a
/// missing answer for "none" or "off".
template <std::invocable Question>
std::optional<std::invoke_result_t<Question>> answerTo(const Question& question, int retriesLeft = 1) {
  try {
    return question();
  } catch (const WiFiError& error) {
    return isTransient(error) && retriesLeft > 0 ? answerTo(question, retriesLeft - 1) : std::nullopt;
  }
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
