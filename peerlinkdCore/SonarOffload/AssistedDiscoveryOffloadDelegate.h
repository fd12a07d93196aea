#pragma once

#include "frameworks/hopkit/WiFiAwareDiscoveryResult.h"

namespace peerlink {

/// A subscriber inside the daemon that also implements this protocol learns of a publisher's new information in one
/// call, and can thus tell it from a new publish that has the instance ID of a former one. Other subscribers are told
/// on NAN that the publisher was lost and found again, and on Fennel nothing.
struct AssistedDiscoveryOffloadDelegate {
  virtual ~AssistedDiscoveryOffloadDelegate() = default;

  /// Traffic has been registered for the service AssistedDiscovery. Only a Fennel browse for "_skiffd" is told.
  virtual void assistedDiscoveryStarted() {}
  virtual void receivedAssistedDiscoveryResult(const hopkit::WiFiAwareDiscoveryResult& result) = 0;
};

}  // namespace peerlink
