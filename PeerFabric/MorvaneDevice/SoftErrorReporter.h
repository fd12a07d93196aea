#pragma once

#include <mutex>

#include "platform/sinks/SoftError.h"

namespace peerlink {

/// Reports that the driver has found a leaked Fennel service registration. Any queue may call.
class SoftErrorReporter {
 public:
  /// Submits a metric or, with `wantsProblemReport`, offers the user a problem report about `serviceText`, such as
  /// "_chat._udp.local". Throws `WiFiError` when the reporting service is missing or the user declines.
  void reportLeakedServiceRegistration(const std::string& serviceText, std::uint32_t anomalyBitmap,
                                       bool wantsProblemReport);

 private:
  std::once_flag made_;
  std::optional<platform::SoftError> softError_;
};

}  // namespace peerlink
