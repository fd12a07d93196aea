#pragma once

#include "PeerFabric/Errors/WiFiError.h"
#include "platform/value/ErrorObject.h"

namespace peerlink {

/// A failure with texts for the user, such as the conflict of two services. Its error object reaches the client
/// unchanged; a client that takes only a code gets `unavailable`.
class ExplainedError : public WiFiError {
 public:
  explicit ExplainedError(platform::ErrorObject object)
      : WiFiError{PeerlinkError::unavailable, object.description}, object_{std::move(object)} {}

  const platform::ErrorObject& object() const { return object_; }

 private:
  platform::ErrorObject object_;
};

}  // namespace peerlink
