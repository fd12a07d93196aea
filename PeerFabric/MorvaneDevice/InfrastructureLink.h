#pragma once

#include <set>

#include "PeerFabric/Channels/WiFiNetwork.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/sigbase/SgbInterface.h"

namespace peerlink {

class InterfaceRegistry;

/// The radio's connection to an access point. The system manages it; the daemon watches it and can ask for it to be
/// suspended. Any queue may call; the handlers run on p2p-main.
class InfrastructureLink : public std::enable_shared_from_this<InfrastructureLink> {
 public:
  using NetworkHandler = std::function<void(const std::optional<WiFiNetwork>&)>;
  using PowerHandler = std::function<void(bool isOn)>;

  static std::shared_ptr<InfrastructureLink> make(std::shared_ptr<const InterfaceRegistry> registry);
  explicit InfrastructureLink(std::shared_ptr<const InterfaceRegistry> registry) : registry_{std::move(registry)} {}

  std::string interfaceName() const;
  /// Asks the driver. Power counts as on when the driver does not answer.
  bool power() const;
  /// Asks the driver. If that is too busy to answer, this gives the network that it has named last.
  std::optional<WiFiNetwork> currentNetwork() const;
  /// Also gives the network that the machine has only left until it is enabled again.
  std::optional<WiFiNetwork> homeNetwork() const;

  void setNetworkChangeHandler(NetworkHandler handler);
  void removeNetworkChangeHandler() { setNetworkChangeHandler({}); }
  void setPowerChangeHandler(PowerHandler handler);
  /// Sets a second network handler for the device's own use. It is called after the first.
  void setNetworkObserver(NetworkHandler observer);

  /// Joins the first network of that name that a scan finds. Throws `WiFiError`.
  void associate(const std::string& ssid, const std::optional<std::string>& password);

  // These take effect asynchronously, so a failure is only logged. Ending an activity that has not begun throws
  // `invalidRequest`, except for Vidcast.
  /// The machine is off its network until each reason that it was given has been taken back.
  void disableInfrastructure(InfrastructureDisableReason reason);
  void enableInfrastructure(InfrastructureDisableReason reason);
  void setLinkRecoveryDisabled(bool isDisabled);
  void setVidcastingOverInfrastructure(bool isVidcasting);

 private:
  struct Handlers {
    NetworkHandler network;
    NetworkHandler observer;
    PowerHandler power;
  };

  void startMonitoring();
  /// Does nothing if an event of the same type waits already, because its handler will ask the driver for both.
  void noteEvent(sigbase::SgbEventType type);
  void handleEvent(sigbase::SgbEventType type);
  std::optional<std::optional<WiFiNetwork>> askForNetwork() const;
  void endActivity(const sigbase::SgbActivity& activity);

  const std::shared_ptr<const InterfaceRegistry> registry_;
  const SerialQueue sigbaseQueue_{"morvanesys.peerlinkd.Sigbase"};
  std::shared_ptr<sigbase::SgbInterface> infra_;

  mutable std::mutex mutex_;
  mutable std::optional<WiFiNetwork> lastNetwork_;  // This is the driver's last answer.
  Handlers handlers_;
  std::set<sigbase::SgbEventType> waitingEvents_;
  // These are kept even when the activity failed to begin, so that the caller can still end it.
  std::set<InfrastructureDisableReason> disableReasons_;
  bool isLinkRecoveryDisabled_ = false;
  std::optional<WiFiNetwork> networkBeforeDisabling_;
};

}  // namespace peerlink
