#pragma once

#include <mutex>

#include "platform/sinks/SoftError.h"

namespace peerlink {

/// Makes it known that the driver has found a Fennel service registration that nobody uses any more. Any queue may
/// call.
class SoftErrorReporter {
 public:
  /// Submits a metric, or else offers the user a problem report about `serviceText`, as in "_chat._udp.local".
  /// Throws `WiFiError` when there is nobody to tell or the offer is declined.
  void reportLeakedServiceRegistration(const std::string& serviceText, std::uint32_t anomalyBitmap,
                                       bool wantsProblemReport);

 private:
  std::once_flag made_;
  std::optional<platform::SoftError> softError_;
};

}  // namespace peerlink
