#pragma once

#include "PeerFabric/Base.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

class NANDiscoveryEngine;
class NANLink;

/// How busy discovery is. `periodic` is a short burst after some activity, `initial` the first seconds after NAN has
/// come up or the chip was reset, and `fast` what a client has asked for.
BOOST_DEFINE_ENUM_CLASS(NANDiscoveryState, off, idle, periodic, initial, fast)

/// Keeps the discovery state of an engine, and the schedule of discovery beacons that follows from it. Beacons make
/// the device easier to find but cost power, so every state but `idle` runs out by itself.
class NANDiscoveryStateMachine {
 public:
  explicit NANDiscoveryStateMachine(NANDiscoveryEngine& engine);
  NANDiscoveryStateMachine(const NANDiscoveryStateMachine&) = delete;

  NANDiscoveryState state() const { return state_; }
  bool hasTimer() const { return static_cast<bool>(stateMonitor_); }

  /// The engine calls this after each change of its services.
  void update();
  void updateBeaconSchedule();
  void reset() { transition(NANDiscoveryState::off); }

 private:
  NANDiscoveryState nextState();
  void transition(NANDiscoveryState state);
  void armStateMonitor(TimeInterval after);

  NANDiscoveryEngine& engine_;
  NANLink& discoveryInterface_;
  NANDiscoveryState state_ = NANDiscoveryState::off;
  TimePoint lastUpdatedState_ = now();
  P2PTimer stateMonitor_;
};

}  // namespace peerlink
