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
    resetting,  ///< The chip has announced a reset, or is still too busy after one. It refuses commands.
    removed,    ///< The interface is gone. Services wait for it to come back.
  };

  /// The state is `running` again whenever the owner is asked to restore its services or to give up.
  class Owner {
   public:
    /// The driver has made the interface anew, without addresses or secondary interfaces.
    virtual void restoreInterfaces() = 0;
    /// Gives the chip its settings and switches NAN. Gives false to be called again later: while Wi-Fi is off, or while
    /// the chip is busy and `mayWait` is set.
    virtual bool restoreDriver(bool mayWait) = 0;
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
  TimePoint enteredAt_;  // The state began then.
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
};

}  // namespace peerlink
