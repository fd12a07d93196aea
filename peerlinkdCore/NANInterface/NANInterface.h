#pragma once

#include "peerlinkdCore/Locale/LocaleManager.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/NANCensus.h"

namespace peerlink {

class NANDiscoveryEngine;
class NANInfraManager;
class NANNetworkAgent;
struct NANBeaconEvent;
struct NANEventMetricsMetrics;

/// The whole NAN side of the daemon: the link, the engine whose services run on it, and the routing of the driver's
/// events to both. The controller makes one at the first NAN request. It and all that it owns belong to the NAN queue.
class NANInterface final : public NANLink {
 public:
  /// Gives null without a driver, or with a driver that does not answer.
  static std::shared_ptr<NANInterface> make(const std::shared_ptr<NANWiFiDriver>& driver,
                                            std::shared_ptr<Components> components);
  ~NANInterface() override;

  NANDiscoveryEngine& discoveryEngine() const { return *discoveryEngine_; }
  const LocaleManager& localeManager() const { return localeManager_; }
  NANCensus census() const;

  void handle(const DriverEvent& event);

 private:
  NANInterface(const std::shared_ptr<NANWiFiDriver>& driver, std::shared_ptr<Components> components,
               NANDriverCapabilities capabilities);

  bool hasServices() const override;
  void endServices(hopkit::WiFiAwareTerminationReason reason) override;
  void restoreServices() override;
  void stateChanged() override;

  /// The argument is a `NANEvent`, whose definition this header spares its users.
  void handleNANEvent(const auto& nan);
  void updatePeer(const WiFiAddress& sender, const auto&... frame);
  void checkSynchronization(const NANBeaconEvent& event) const;
  void submitStatistics(NANEventMetricsMetrics metrics);

  const std::unique_ptr<NANDiscoveryEngine> discoveryEngine_;
  const std::unique_ptr<NANInfraManager> infraManager_;
  LocaleManager localeManager_;
  std::unique_ptr<NANNetworkAgent> networkAgent_;  // It may be null.
};

}  // namespace peerlink
