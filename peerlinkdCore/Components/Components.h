#pragma once

#include <memory>

#include "PeerFabric/Pairing/LongTermPairingKeyStore.h"
#include "PeerFabric/Preferences/Preferences.h"
#include "peerlinkdCore/Components/NANActivities.h"
#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

namespace peerlink {

class ActivityCoordinatorControls;
class InfrastructureControls;

/// The services that all interfaces share. The controller makes one such object and completes it before the first
/// client connects.
struct Components {
  explicit Components(Preferences preferences) : preferences{std::move(preferences)} {}

  Preferences preferences;
  LongTermPairingKeyStore longTermKeyStore;
  RadioResourceManager radioResourceManager;
  NANActivities nanActivities;
  std::shared_ptr<ActivityCoordinatorControls> activityCoordinator;
  std::shared_ptr<InfrastructureControls> infraInterface;
};

}  // namespace peerlink
