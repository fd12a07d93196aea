#pragma once

#include "PeerFabric/WiFiInterface/NANState.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"
#include "peerlinkdCore/FennelLink/FennelActivities.h"
#include "peerlinkdCore/FennelLink/FennelAddresses.h"
#include "peerlinkdCore/FennelLink/FennelPeerTable.h"
#include "peerlinkdCore/FennelLink/FennelResetTracker.h"
#include "platform/system/ActivityTransaction.h"

namespace peerlink {

enum class WatchdogResetStatus;
struct Components;

/// The radio's Fennel interface as the services that run on it see it. The driver switches the link on while it has a
/// service or a traffic registration, and this class follows. It owns the addresses, the peers and the activities, and
/// restores them when the driver makes the interface anew. `FennelInterface` adds the services and decides which
/// traffic is registered. It belongs to the Fennel queue.
class FennelLink : public WiFiInterface, private FennelPeerTable::Owner {
 public:
  FennelWiFiDriver& driver() const { return driver_; }
  FennelPeerTable& peers() { return peers_; }
  const FennelPeerTable& peers() const { return peers_; }
  /// Gives null when the driver could not make one.
  WiFiInterface* companionLowLatencyInterface() const { return addresses_.companion(); }
  FennelActivities& activities() { return activities_; }

  NANState state() const { return state_; }
  /// While the radio has power, raises the link and makes sure that the driver has the link-local address.
  void forceIPV6();

  /// Tells whether a reset has just ended and the infrastructure interface has yet to find its network again.
  bool isRecoveringFromWatchdogReset() const;

  const std::shared_ptr<Components> components;

 protected:
  FennelLink(const std::shared_ptr<FennelWiFiDriver>& driver, std::shared_ptr<Components> components);

  /// Sets the interface up and removes what a killed daemon has left in it. Throws `WiFiError`.
  void prepareDriver();
  /// Gives an interface that the driver may have made anew its addresses, its companion and the link state that the
  /// power calls for. Failures are logged.
  void equipInterface();

  /// A change to `disabled` loses all peers, and brings a new address unless the old one is in use.
  void setState(NANState state);
  /// Adopts the driver's state after its event, or when one may have been missed. This changes nothing while the link
  /// is suspended. A driver that does not answer is asked again until it does.
  void followDriver();
  void followPower(bool isOn);
  void handle(WatchdogResetStatus status);
  void handleMACAddressChanged() { addresses_.handleMACAddressChanged(); }

 private:
  virtual bool isAddressNeeded() const = 0;
  /// If the new state is `disabled`, the peers have been lost by now.
  virtual void stateChanged() = 0;
  /// The link has adopted a state, whether it was new or not.
  virtual void adoptedState() = 0;
  virtual void interfaceRemoved() = 0;
  /// The driver has forgotten all services. A re-created interface has its addresses back by now.
  virtual void restoreServices() = 0;
  /// The companion interface is new, or missing.
  virtual void companionReplaced() = 0;

  void adopt(NANState state);
  void enter(NANState state);
  void finishStateChange(int retries);
  void rotateAddress();
  void createCompanion();
  void clearServices();
  void restoreInterface();

  FennelWiFiDriver& driver_;
  FennelAddresses addresses_{*this};
  FennelPeerTable peers_{*this, neighborDiscoveryTable};
  // A link that has nothing left to do stays off after a suspension, and the driver then sends no event.
  FennelActivities activities_{driver_, [this] { followDriver(); }};
  FennelResetTracker resets_{[this] { adopt(NANState::disabled); }};

  NANState state_ = NANState::disabled;
  std::optional<platform::ActivityTransaction> transaction_;
  P2PTimer cleanUpRetryTimer_;
  P2PTimer followRetryTimer_;
  P2PTimer companionRetryTimer_;
  P2PTimer clearServicesRetryTimer_;
};

}  // namespace peerlink
