#pragma once

#include <memory>

#include "PeerFabric/Driver/WiFiDriverCapabilities.h"
#include "PeerFabric/Identifiers/WiFiInterfaceRole.h"
#include "PeerFabric/NANService/InternetSharingPolicies.h"
#include "peerlinkdCore/Components/Components.h"

namespace peerlink {

class FennelInterface;
class InfrastructureWiFiDriver;
class InfrastructureWiFiInterface;
class NANInterface;
class P2PActivityCoordinator;
class RadioDriver;

/// Owns the interfaces and what they share. It makes the interface of a link when that is first asked for, which
/// only the link's own queue may do. `P2PMain` owns it for the life of the process.
class P2PController {
 public:
  /// The controller is made on the peer-to-peer queue.
  P2PController(std::shared_ptr<InfrastructureWiFiDriver> driver, Preferences preferences);
  P2PController(const P2PController&) = delete;

  Components& components() const { return *components_; }
  P2PActivityCoordinator& activityCoordinator() const { return *activityCoordinator_; }

  /// Both give null when the preferences forbid the link or the interface could not be made. The next call then tries
  /// again, because the radio may only have been away or busy.
  NANInterface* nanInterface();
  FennelInterface* fennelInterface();
  /// A machine without a link lets every client's request for it succeed, so both give null there. They throw
  /// `unavailable` while the interface is only away or the radio busy, or the client would count on what never comes.
  NANInterface* nanForClient();
  FennelInterface* fennelForClient();

  /// Makes the NAN interface at once if the preferences ask for its network agent, or if the driver says that NAN is
  /// on: a daemon that was killed leaves its services running in the radio, and making the interface switches NAN off.
  /// It is called on the NAN queue.
  void startNAN();
  /// Makes the Fennel interface on the Fennel queue, if the driver says that Fennel is on or suspended.
  void endAbandonedFennelServices();

  /// Each policy is made at first need. Both give null without a NAN interface.
  std::shared_ptr<InternetSharingAutomaticRequesterPolicy> lowLatencyInternetRequesterPolicy();
  std::shared_ptr<InternetSharingAutomaticProviderPolicy> lowLatencyInternetProviderPolicy();

 private:
  std::shared_ptr<RadioDriver> createDriver(WiFiInterfaceRole role) const;
  void adoptSecondaryInterfaces(int retriesLeft);

  const std::shared_ptr<Components> components_;
  const std::shared_ptr<InfrastructureWiFiInterface> infraInterface_;
  const WiFiDriverCapabilities radioCapabilities_;
  const std::shared_ptr<P2PActivityCoordinator> activityCoordinator_;
  std::shared_ptr<NANInterface> nanInterface_;
  std::shared_ptr<FennelInterface> fennelInterface_;
  std::shared_ptr<InternetSharingAutomaticRequesterPolicy> requesterPolicy_;
  std::shared_ptr<InternetSharingAutomaticProviderPolicy> providerPolicy_;
};

}  // namespace peerlink
