#pragma once

#include "PeerFabric/Base.h"
#include "platform/base/UniqueFunction.h"
#include "platform/value/ErrorObject.h"

namespace peerlink {

class WiFiError;

/// Why a request for an activity failed, in the two forms that clients take: transactions are answered with the code,
/// all other requests with the object.
struct ActivityError {
  explicit ActivityError(PeerlinkError code);
  explicit ActivityError(const WiFiError& error);

  PeerlinkError code;
  platform::ErrorObject object;
};

/// The outcome is none on success.
using ActivityOutcome = std::optional<ActivityError>;
using ActivityCompletion = platform::UniqueFunction<void(const ActivityOutcome&)>;

}  // namespace peerlink
