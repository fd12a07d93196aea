#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"

namespace peerlink {

enum class WatchdogResetStatus;

/// Follows the chip through a watchdog reset, or through the removal and return of its interface, and decides whether
/// the NAN services are restored or given up.
class NANResetRecovery {
 public:
  enum class State {
    running,    ///< The chip takes commands.
    resetting,  ///< The chip has announced a reset. Commands are refused until it reports the end.
    removed,    ///< The interface is gone. Services wait for it to come back.
  };

  /// The state is `running` again whenever the owner is asked to restore or to give up.
  class Owner {
   public:
    /// The driver has made the interface anew, without addresses or secondary interfaces. Gives false if the chip is
    /// still in a reset.
    virtual bool restoreInterfaces() = 0;
    virtual void restoreAfterReset() = 0;
    virtual void giveUpRecovery(hopkit::WiFiAwareTerminationReason reason) = 0;

   protected:
    ~Owner() = default;
  };

  explicit NANResetRecovery(Owner& owner) : owner_{owner} {}
  NANResetRecovery(const NANResetRecovery&) = delete;

  void handle(WatchdogResetStatus status);

  State state() const { return state_; }
  /// The time is `never` until a first reset has been completed.
  TimeInterval timeSinceLastReset() const;

 private:
  void enter(State next);
  void timedOut(TimeInterval elapsed);
  void completeReset();
  void restore();
  void giveUp(hopkit::WiFiAwareTerminationReason reason);

  Owner& owner_;
  State state_ = State::running;
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
};

}  // namespace peerlink
