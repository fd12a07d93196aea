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

  /// What keeps the chip from being restored at present.
  enum class Obstacle { none, chipIsBusy, wiFiIsOff };

  /// The state is `running` again whenever the owner is asked to restore its services or to give up.
  class Owner {
   public:
    /// The driver has made the interface anew, without addresses or secondary interfaces.
    virtual void restoreInterfaces() = 0;
    /// Gives the chip its settings and switches NAN. It is called again until there is no obstacle. A busy chip is one
    /// only if `mayWait` is set.
    virtual Obstacle restoreDriver(bool mayWait) = 0;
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
  TimePoint enteredAt_;  // The state began then, or Wi-Fi was still off.
  P2PTimer timeLimit_;
  std::optional<TimePoint> lastWatchdogResetCompletedAt_;
};

}  // namespace peerlink
