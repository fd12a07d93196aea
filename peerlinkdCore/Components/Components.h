#pragma once

#include <memory>

#include "PeerFabric/Pairing/LongTermPairingKeyStore.h"
#include "PeerFabric/Preferences/Preferences.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/NANActivities.h"

namespace peerlink {

class ActivityCoordinatorControls;
class InfrastructureControls;
class RadioResourceManager;

/// The services that all interfaces share. The controller makes one such object and completes it before the first
/// client connects.
struct Components {
  explicit Components(Preferences preferences);
  ~Components();

  Preferences preferences;
  LongTermPairingKeyStore longTermKeyStore;
  const std::unique_ptr<RadioResourceManager> radioResourceManager;
  NANActivities nanActivities;
  std::shared_ptr<ActivityCoordinatorControls> activityCoordinator;
  std::weak_ptr<InfrastructureControls> infraInterface;
  EventMetricsCommunicator eventMetrics;
};

}  // namespace peerlink
