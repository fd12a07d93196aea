#pragma once

#include "PeerFabric/Preferences/Preferences.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Controller/ActivityCoordinatorControls.h"
#include "peerlinkdCore/Controller/LongTermKeyStoreControls.h"
#include "peerlinkdCore/Controller/PeerCacheManager.h"
#include "peerlinkdCore/Controller/RadioResourceControls.h"

namespace peerlink {

class InfrastructureControls;

/// What all interfaces share. There is one, which the controller makes and hands to each of them; it is complete
/// before the first client is let in. `std::make_shared<Components>(preferences)` gives one whose services are absent.
struct Components {
  explicit Components(Preferences preferences) : preferences{std::move(preferences)} {}

  Preferences preferences;
  std::unique_ptr<LongTermKeyStoreControls> longTermKeyStore = LongTermKeyStoreControls::absent();
  std::unique_ptr<RadioResourceControls> radioResourceManager = RadioResourceControls::absent();
  PeerCacheManager peerCache;
  std::shared_ptr<ActivityCoordinatorControls> activityCoordinator = ActivityCoordinatorControls::absent();
  std::weak_ptr<InfrastructureControls> infraInterface;
  EventMetricsCommunicator eventMetrics;
};

}  // namespace peerlink
