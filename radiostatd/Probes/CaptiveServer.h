#pragma once

#include <mutex>

#include "platform/queue/SerialQueue.h"

namespace radiostatd {

/// Keeps the address of the captive-probe server, the target of pings beyond the gateway. It is resolved while DNS
/// works, because a study needs it when DNS does not. Any thread may call; the object lives as long as the process.
class CaptiveServer {
 public:
  /// The resolution blocks `queue`.
  explicit CaptiveServer(platform::SerialQueue queue) : queue_{std::move(queue)} {}

  std::optional<std::string> address() const;
  void restore(std::optional<std::string> address);
  /// Returns at once. It does nothing while the address is known or is being resolved.
  void resolveIfUnknown();

 private:
  const platform::SerialQueue queue_;
  mutable std::mutex mutex_;
  std::optional<std::string> address_;
  bool isResolving_ = false;
};

}  // namespace radiostatd
