#pragma once

#include <functional>

#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANDiscoveryInstance;

/// A publish or subscribe that is wanted until it is stopped. Its client never learns of a failure and would not ask
/// again, so what NAN refuses or ends is requested again until it is there or no longer wanted. This goes for an
/// invalid request too, because an interface that has just gone is answered in the same way.
///
/// It holds the instance and not its ID, which the engine gives to another service once the instance has ended.
class NANLastingService : public std::enable_shared_from_this<NANLastingService> {
 public:
  /// Gives the running service, or throws `WiFiError`.
  using Request = std::function<std::shared_ptr<NANDiscoveryInstance>()>;

  explicit NANLastingService(Request request) : request_{std::move(request)} {}

  /// Makes one attempt, and throws if it fails.
  void request();
  /// Requests the service until it is there.
  void start();
  void stop();

 private:
  static constexpr TimeInterval firstRetryDelay = 2s;
  static constexpr TimeInterval longestRetryDelay = 60s;

  void startLater();

  const Request request_;
  bool isWanted_ = true;
  TimeInterval retryDelay_ = firstRetryDelay;
  P2PTimer retryTimer_;
  std::weak_ptr<NANDiscoveryInstance> instance_;
};

}  // namespace peerlink
