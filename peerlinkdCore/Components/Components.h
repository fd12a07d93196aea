#pragma once

#include "PeerFabric/Pairing/LongTermPairingKeyStore.h"
#include "PeerFabric/Preferences/Preferences.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/PeerCacheManager.h"

namespace peerlink {

class ActivityCoordinatorControls;
class InfrastructureControls;
class RadioResourceControls;

/// The services that all interfaces share. The controller makes one such object and completes it before the first
/// client connects.
struct Components {
  /// The resource manager starts out as its `absent()` form.
  explicit Components(Preferences preferences);
  ~Components();

  Preferences preferences;
  LongTermPairingKeyStore longTermKeyStore;
  std::unique_ptr<RadioResourceControls> radioResourceManager;
  PeerCacheManager peerCache;
  std::shared_ptr<ActivityCoordinatorControls> activityCoordinator;
  std::weak_ptr<InfrastructureControls> infraInterface;
  EventMetricsCommunicator eventMetrics;
};

}  // namespace peerlink
