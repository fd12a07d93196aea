#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/value/ErrorObject.h"

/// Converts an error to the platform's error object, which holds only its type and the index of its case. A client that
/// needs the detail is given `clientErrorCode` instead.
namespace peerlink {

inline platform::ErrorObject errorObject(const WiFiError& error) {
  return {std::string{WiFiError::domain}, static_cast<std::int64_t>(error.payload().index())};
}

inline platform::ErrorObject errorObject(ParsingError error) { return {"PeerFabric.ParsingError", rawValue(error)}; }

inline platform::ErrorObject errorObject(const TestingError& error) {
  return {"PeerFabric.TestingError", rawValue(error.kind)};
}

}  // namespace peerlink
