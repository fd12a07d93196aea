#pragma once

#include "PeerFabric/Preferences/Preferences.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/PeerCacheManager.h"

namespace peerlink {

class ActivityCoordinatorControls;
class InfrastructureControls;
class LongTermKeyStoreControls;
class RadioResourceControls;

/// The services that all interfaces share. The controller makes one such object and completes it before the first
/// client connects.
struct Components {
  /// The key store, the resource manager and the coordinator start out as their `absent()` forms.
  explicit Components(Preferences preferences);
  ~Components();

  Preferences preferences;
  std::unique_ptr<LongTermKeyStoreControls> longTermKeyStore;
  std::unique_ptr<RadioResourceControls> radioResourceManager;
  PeerCacheManager peerCache;
  std::shared_ptr<ActivityCoordinatorControls> activityCoordinator;
  std::weak_ptr<InfrastructureControls> infraInterface;
  EventMetricsCommunicator eventMetrics;
};

}  // namespace peerlink
