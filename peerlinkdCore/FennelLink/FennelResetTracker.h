#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// Follows the chip through a watchdog reset. The Fennel link goes on as it was and needs only the time of the end.
class FennelResetTracker {
 public:
  enum class State {
    running,    ///< No reset is known to be in progress.
    resetting,  ///< The chip has announced a reset. If it does not report the end in time, the end is assumed.
  };

  FennelResetTracker() = default;
  FennelResetTracker(const FennelResetTracker&) = delete;

  void resetStarted();
  void resetCompleted();
  /// A reset that ends this way does not count as completed.
  void interfaceRemoved();

  /// The time is `never` until a first reset has been completed.
  TimeInterval timeSinceLastReset() const;

 private:
  void enter(State next);

  State state_ = State::running;
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
};

}  // namespace peerlink
