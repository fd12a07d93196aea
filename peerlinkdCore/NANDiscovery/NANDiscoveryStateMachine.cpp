/*
 * Decides how often discovery beacons are sent, by moving between states that last for a limited
 * time. `update` computes the next state from the link, the engine's requests and the time spent
 * in the current state. `transition` then restarts the clock, arms the timer and writes the beacon
 * schedule into the driver settings. When the timer fires it calls `update` again, so states run
 * out without outside help.
 */
#include "peerlinkdCore/NANDiscovery/NANDiscoveryStateMachine.h"

#include "PeerFabric/NANAvailability/TimeBitmap.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink {
namespace {

using enum NANDiscoveryState;

constexpr TimeInterval period(NANDiscoveryState state) {
  switch (state) {
    case idle:
      return 8s;
    case periodic:
      return 1s;
    case initial:
      return 5s;
    case fast:
      return 20s;
    case off:
      break;
  }
  return TimeInterval::never();
}

}  // namespace

NANDiscoveryStateMachine::NANDiscoveryStateMachine(NANDiscoveryEngine& engine)
    : engine_{engine}, discoveryInterface_{engine.discoveryInterface()} {}

void NANDiscoveryStateMachine::update() { transition(nextState()); }

NANDiscoveryState NANDiscoveryStateMachine::nextState() {
  if (discoveryInterface_.state() != NANState::enabled) return off;
  const bool hasRunOut = now() - lastUpdatedState_ >= period(state_);
  // A request for fast discovery outranks the initial state, but not once `fast` has used up its
  // 20 seconds.
  if (engine_.anyFastDiscoveryRequested() && !(state_ == fast && hasRunOut)) return fast;
  if (discoveryInterface_.timeSinceStart() < period(initial)) return initial;
  if (!hasRunOut) return state_ == idle ? periodic : state_;
  // The requests are withdrawn on the way to `idle`. Otherwise the next update would find one,
  // with `state_` no longer `fast`, and begin another 20 seconds.
  if (state_ == fast) engine_.disableFastDiscovery();
  return idle;
}

void NANDiscoveryStateMachine::transition(NANDiscoveryState state) {
  // Staying in a state leaves its clock and timer alone, so repeated updates do not prolong it:
  // `periodic` entered at 0 s and updated at 0.6 s still runs out at 1 s.
  if (std::exchange(state_, state) == state) return;
  lastUpdatedState_ = now();
  stateMonitor_ = {};
  if (state != off && state != idle) armStateMonitor(period(state));
  updateBeaconSchedule();
}

void NANDiscoveryStateMachine::armStateMonitor(TimeInterval after) {
  const auto runOut = [this] {
    // The timer is cleared first, so that the check after `update` can tell whether a transition
    // has armed a new one. If the chip was reset 3 s ago, the state is still `initial` without a
    // timer, and one is armed for the remaining 2 s.
    stateMonitor_ = {};
    update();
    // A reset of the chip during the initial state starts its five seconds anew.
    if (state_ == initial && !stateMonitor_) armStateMonitor(period(initial) - discoveryInterface_.timeSinceStart());
  };
  stateMonitor_ = {after, nanMain(), runOut};
}

void NANDiscoveryStateMachine::updateBeaconSchedule() {
  auto& property = discoveryInterface_.settings().discoveryBeaconTransmissionSchedule;
  // Without a value in the property, no schedule is requested for these two states.
  if (state_ == off || state_ == idle) return property.set(std::nullopt);

  NANDiscoveryBeaconTransmissionSchedule schedule{state_ == initial ? NANTimeUnit::shortDiscoveryBeaconInterval
                                                                    : NANTimeUnit::discoveryBeaconInterval};
  const auto role = discoveryInterface_.deviceRole();
  // Only masters send discovery beacons. The others stay awake to hear them.
  if (role == NANRole::nonMasterSync || role == NANRole::nonMasterNonSync) {
    const auto always = TimeBitmap::defaultAvailability.nanBitmap();
    // This replaces the beacon interval chosen above with zero and lists the default availability
    // instead. The second map is added only when a secondary channel is set.
    schedule = {NANTimeUnit::zero, {{NANMapID::map0, always}}};
    if (discoveryInterface_.settings().secondaryChannel.get() != Channel::zero)
      schedule.entries.push_back({NANMapID::map1, always});
  }
  property.set(std::move(schedule));
}

}  // namespace peerlink
