#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

class Health;
class Joining;
class UIState;

// Each of these four owns one notification center, and acts on the user's responses. Destroying it withdraws its
// banners.

/// Offers a nearby phone's hotspot, and warns of its low battery.
class RdAutoHotspotNotifications {
 public:
  RdAutoHotspotNotifications(const Context& context, UIState& uiState);

  void showAutoHotspotNotification(const RdTetherDevice& device, bool isRetry, const std::string& interfaceName);
  void showLowBatteryNotification(const RdTetherDevice& device, const std::string& interfaceName);
  void showTurnOnAutoHotspotNotification();
  // The first two read the interface's state themselves.
  void bssidDidChange();
  void powerStateDidChange();
  void systemWillSleep();
  void networkPathIsNowAvailable();
};

/// Suggests a network that the joined access point runs on another band.
class ColocatedBanner {
 public:
  ColocatedBanner(const Context& context, Joining& joining);

  void checkForColocatedNetworks();
  /// Withdraws the banner unless it is younger than 20 seconds.
  void ssidDidChange();
  void withdraw();
};

/// Shows the most urgent finding of the health check.
class RecommendationBanner {
 public:
  RecommendationBanner(const Context& context, Health& health, Joining& joining);

  void healthDidReportFindings();
  /// Withdraws the banner, and ends the hiding that the user asked for on the previous network.
  void ssidDidChange();
  void withdraw();
};

/// Shows the notices of the peer-to-peer daemon.
class PeerlinkNotices {
 public:
  explicit PeerlinkNotices(const Context& context);
};

}  // namespace zevovaze
