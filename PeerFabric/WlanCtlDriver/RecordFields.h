#pragma once

#include <utility>

#include "PeerFabric/Errors/WiFiError.h"

namespace peerlink {

[[noreturn]] inline void throwInvalidParameters() { throw WiFiError{Morvane80211Status::invalidParameters}; }

/// Converts a caller's number to the type of a record's field. Throws when it does not fit.
template <std::integral Field>
Field narrowed(std::integral auto value) {
  if (!std::in_range<Field>(value)) throwInvalidParameters();
  return static_cast<Field>(value);
}

/// Copies a message that must not be truncated, and gives its length. Throws when it does not fit.
inline std::uint16_t putWhole(MutableBytes field, ByteView message) {
  if (message.size() > field.size()) throwInvalidParameters();
  return static_cast<std::uint16_t>(platform::copyPrefix(field, message));
}

/// Converts a code of the driver, which counts from 1, to the enumeration that lists its cases in the same order.
template <class Case>
Case countedFromOne(std::int64_t code) {
  return fromRaw<Case>(code - 1).value_or(Case::unknown);
}

}  // namespace peerlink
