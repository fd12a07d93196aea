#pragma once

#include "platform/net/PathEvaluator.h"

namespace peerlink {

/// Watches whether the internet could be reached through one interface: the system's path must be satisfied, and the
/// interface must have an address that is not link-local. A requester session owns it, on nan-main.
class NetworkConnectivityMonitor : public std::enable_shared_from_this<NetworkConnectivityMonitor> {
 public:
  /// The status starts as unsatisfied. `statusUpdateHandler` is called at each change, possibly before this returns.
  void startMonitoring(const std::string& interfaceName, std::function<void(bool isSatisfied)> statusUpdateHandler);
  void stopMonitoring();

 private:
  void update();

  std::string interfaceName_;
  std::function<void(bool)> statusUpdateHandler_;
  std::optional<platform::net::PathEvaluator> evaluator_;
  platform::net::PathStatus currentPathStatus_ = platform::net::PathStatus::unsatisfied;
};

}  // namespace peerlink
