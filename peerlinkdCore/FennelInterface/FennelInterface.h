#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/TrafficRegistrations.h"
#include "peerlinkdCore/Locale/LocaleManager.h"

namespace peerlink {

class FennelDiscoveryEngine;
class FennelNetworkAgent;
class MsgportSession;
class StateMonitors;
struct FennelActionFrameEvent;
struct FennelSoftErrorReport;

/// The whole Fennel side of the daemon: the link, the traffic registrations, the clients that watch them, the discovery
/// engine, the network agent, and the routing of requests and of the driver's events to all of these. The controller
/// makes one at the first Fennel request. It and all that it owns belong to the Fennel queue.
class FennelInterface final : public FennelLink,
                              public FennelActivityControls,
                              public std::enable_shared_from_this<FennelInterface>,
                              private TrafficRegistrations::Owner {
 public:
  /// Gives null without a driver, or with a driver that cannot be set up.
  static std::shared_ptr<FennelInterface> make(const std::shared_ptr<FennelWiFiDriver>& driver,
                                               std::shared_ptr<Components> components);
  ~FennelInterface() override;

  hopkit::PeerlinkFennelState stateObject(bool includingChannelSequence) const;
  platform::Dictionary lowLatencyStatisticsDictionary() const;
  /// Gives 0 when Vidcast could be registered for the peer, else a number of `platform::errors` or a status of the
  /// driver.
  std::int32_t queryVidcastConnectivity(const WiFiAddress& peer);

  /// Both take the session over. The first may throw `WiFiError` instead.
  void monitorState(const std::shared_ptr<MsgportSession>& session,
                    const hopkit::PeerlinkFennelStateMonitorConfiguration& configuration);
  void queryPeers(const std::shared_ptr<MsgportSession>& session, hopkit::Reply<PeerlinkError> reply);

  void reserveTrafficRegistrations(const Registration& reservation) override { traffic_.reserve(reservation); }
  void unreserveTrafficRegistrations(const Registration& reservation) override { traffic_.unreserve(reservation); }
  void setTrafficRegistration(const Registration& registration) override { traffic_.set(registration); }
  void updateTrafficRegistration(const Registration& registration) override { traffic_.update(registration); }
  void clearTrafficRegistration(const Registration& registration) override { traffic_.clear(registration); }
  void beginTransaction(hopkit::PeerlinkSPITransactionType type) override { activities().begin(type); }
  void endTransaction(hopkit::PeerlinkSPITransactionType type) override { activities().end(type); }
  void suspend() override { activities().suspend(); }
  void resume() override { activities().resume(); }

  void updatedPowerState(bool isOn) { followPower(isOn); }
  /// Stops every browse, advertise and datapath, then switches the link off.
  void shutDown();

  void handle(const DriverEvent& event);

  FennelDiscoveryEngine& discoveryEngine() const { return *discoveryEngine_; }
  const TrafficRegistrations& trafficRegistrations() const { return traffic_; }
  const StateMonitors& stateMonitors() const { return *monitors_; }

 private:
  FennelInterface(const std::shared_ptr<FennelWiFiDriver>& driver, std::shared_ptr<Components> components);

  bool hasTrafficWith(const WiFiAddress& peer) const override { return traffic_.hasTrafficWith(peer); }
  void agedOut(const FennelPeer& peer) override;
  bool isAddressNeeded() const override { return traffic_.needAddress(); }
  void stateChanged() override;
  void adoptedState() override;
  void interfaceRemoved() override;
  void restoreServices() override;
  void companionReplaced() override;
  void registrationsChanged() override;
  void assistedDiscoveryStarted() override;

  /// The argument is a `FennelEvent`, whose definition this header spares its users.
  void handleFennelEvent(const auto& event);
  void received(const FennelActionFrameEvent& event);
  void setRealtimeMode(bool isOn);
  void reportSoftError(FennelSoftErrorReport report);

  TrafficRegistrations traffic_{*this, *this};
  const std::shared_ptr<StateMonitors> monitors_;
  LocaleManager localeManager_;
  const std::unique_ptr<FennelDiscoveryEngine> discoveryEngine_;
  std::shared_ptr<FennelNetworkAgent> networkAgent_;  // It is null if the registry has refused it.
};

}  // namespace peerlink
