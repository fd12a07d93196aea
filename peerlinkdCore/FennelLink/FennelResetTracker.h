#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

enum class WatchdogResetStatus;

/// Follows the chip through a watchdog reset, or through the removal and return of its interface. The Fennel link goes
/// on as it was, unless the interface stays away.
class FennelResetTracker {
 public:
  enum class State {
    running,    ///< No reset is known to be in progress.
    resetting,  ///< The chip has announced a reset. If it does not report the end in time, the end is assumed.
    removed,    ///< The interface is gone.
  };

  /// `stayedAway` is called when an interface has not come back in time.
  explicit FennelResetTracker(std::function<void()> stayedAway) : stayedAway_{std::move(stayedAway)} {}
  FennelResetTracker(const FennelResetTracker&) = delete;

  /// A reset that ends with the removal of the interface does not count as completed.
  void handle(WatchdogResetStatus status);

  bool isInterfaceGone() const { return state_ == State::removed; }
  /// The time is `never` until a first reset has been completed.
  TimeInterval timeSinceLastReset() const;

 private:
  void enter(State next);
  void completeReset();

  const std::function<void()> stayedAway_;
  State state_ = State::running;
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
};

}  // namespace peerlink
