#pragma once

#include <atomic>

#include "platform/msgport/ServiceLink.h"
#include "platform/radioport/RadioProtocol.h"

namespace platform::radioport {

/// Keeps a process of the host connected to the radio's program, whichever of the two starts first and however often
/// the radio dies. While the radio is away, the observer has an empty table. A simulation never uses this: callers
/// send requests with a mutex held, and a simulated task must not wait with one.
class RadioConnection : public std::enable_shared_from_this<RadioConnection> {
 public:
  /// A radio that takes longer than this for an answer counts as dead. Otherwise a daemon could not even shut down.
  static constexpr TimeInterval answerLimit = 5s;

  explicit RadioConnection(std::shared_ptr<RadioObserver> observer) : observer_{std::move(observer)} {}

  /// Returns when the observer has its first table, or when it is clear that none is coming for now.
  void start();

  /// Returns null while the radio is away. Any thread may call. Invalidating the result gives the radio up for dead.
  std::shared_ptr<msgport::Connection> attached() const;

  /// A hold on the station ends with its connection. While this is set, the next connection takes it anew.
  std::atomic<bool> isHoldingStationOff = false;

 private:
  void attach(msgport::Connection& connection);
  void renewHold(msgport::Connection& connection) const;
  void lost(msgport::Failure reason);
  void setAttached(std::shared_ptr<msgport::Connection> connection);
  void settle(const InterfaceTable& table);

  const std::shared_ptr<RadioObserver> observer_;
  const SerialQueue queue_{"radio.port"};  // Callers block their own queues while they wait for an answer.
  std::shared_ptr<msgport::ServiceLink> link_;
  Task whenSettled_;  // Ends the wait of `start`.

  mutable std::mutex mutex_;
  std::shared_ptr<msgport::Connection> attached_;
};

}  // namespace platform::radioport
