#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/value/ErrorObject.h"

/// An error as the platform's error object: its type and the index of its case. The payload does not travel, so a
/// client that must know more is given `clientErrorCode`.
namespace peerlink {

inline platform::ErrorObject errorObject(const WiFiError& error) {
  return {std::string{WiFiError::domain}, static_cast<std::int64_t>(error.payload().index())};
}

inline platform::ErrorObject errorObject(ParsingError error) { return {"PeerFabric.ParsingError", rawValue(error)}; }

inline platform::ErrorObject errorObject(const TestingError& error) {
  return {"PeerFabric.TestingError", rawValue(error.kind)};
}

}  // namespace peerlink
