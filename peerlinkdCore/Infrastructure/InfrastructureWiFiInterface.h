#pragma once

#include <map>
#include <mutex>

#include "PeerFabric/Driver/InfrastructureWiFiDriver.h"
#include "PeerFabric/Preferences/Preferences.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"
#include "peerlinkdCore/Infrastructure/InfrastructureControls.h"

namespace peerlink {

/// The interface on which the system joins access points. The daemon watches its power and its network, and at times
/// disables it for the sake of a peer-to-peer link. The controller owns it; it belongs to the p2p queue, where its
/// handlers run, but its controls and its monitors are for any queue.
class InfrastructureWiFiInterface final : public WiFiInterface,
                                          public InfrastructureControls,
                                          public std::enable_shared_from_this<InfrastructureWiFiInterface> {
 public:
  using NetworkMonitor = std::function<void(const std::optional<WiFiNetwork>&)>;
  using MonitorToken = std::uint64_t;

  static std::shared_ptr<InfrastructureWiFiInterface> make(const std::shared_ptr<InfrastructureWiFiDriver>& driver,
                                                           const Preferences& preferences);

  InfrastructureWiFiDriver& driver() const { return driver_; }

  std::optional<WiFiNetwork> currentNetwork() const override { return driver_.currentNetwork(); }
  std::optional<WiFiNetwork> homeNetwork() const override { return driver_.homeNetwork(); }
  bool power() const override { return driver_.power(); }
  WiFiAddress currentMACAddress() const override { return driver_.macAddress().value_or(initialMACAddress_); }
  void stopInfrastructureConnectivity(InfrastructureDisableReason reason) override;
  void restartInfrastructureConnectivity(InfrastructureDisableReason reason) override;
  void updateDisableLinkRecovery(bool disable) override;

  /// No token is given out twice.
  MonitorToken addNetworkMonitor(NetworkMonitor monitor);
  void removeNetworkMonitor(std::optional<MonitorToken> token);

  /// Link recovery is off while vidcasting lasts. The calls are counted for that, so the caller must pass only changes.
  void setVidcastingOverInfrastructure(bool isVidcasting);

  std::function<void(bool isOn)> powerChangeHandler;

 private:
  InfrastructureWiFiInterface(const std::shared_ptr<InfrastructureWiFiDriver>& driver,
                              PreferenceDefaults::EnableUserspaceP2POptions options);

  /// Runs `work` on the p2p queue, and logs an error with `failure` as its prefix.
  void perform(std::string_view failure, std::function<void()> work);
  void handle(const DriverEvent& event);
  void powerChanged(bool isOn) const;
  void networkChanged(const std::optional<WiFiNetwork>& network);

  InfrastructureWiFiDriver& driver_;
  MutableDriverProperty<PreferenceDefaults::EnableUserspaceP2POptions> userspaceP2POptions_;
  const WiFiAddress initialMACAddress_ = macAddress.get();  // Other queues may read this copy.
  std::size_t disableLinkRecoveryCount_ = 0;

  std::mutex monitorsMutex_;  // It also keeps the driver's handler in step with the map.
  std::map<MonitorToken, NetworkMonitor> monitors_;
  MonitorToken nextMonitorToken_ = 0;
};

}  // namespace peerlink
