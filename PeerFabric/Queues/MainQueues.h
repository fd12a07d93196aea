#pragma once

#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"
#include "platform/queue/SerialQueue.h"
#include "platform/queue/Timer.h"

namespace peerlink {

using platform::now, platform::SerialQueue, platform::weakly;
using P2PTimer = platform::Timer;

/// The three queues on which all logic of the daemon runs, in parallel with each other.
const SerialQueue& p2pMain();  ///< Start-up, the controller and all that belongs to neither link.
const SerialQueue& nanMain();
const SerialQueue& fennelMain();
/// Gives the one of the three on which the caller runs.
const SerialQueue& currentMainQueue();

/// The queue on which an interface of this role runs and receives its driver events.
const SerialQueue& mainQueueForRole(WiFiInterfaceRole role);

}  // namespace peerlink
