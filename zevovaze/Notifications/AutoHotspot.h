#pragma once

#include <map>

#include "platform/desktop/NotificationCenter.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

class UIState;

/// Offers a nearby phone's hotspot and warns of its low battery, with at most one banner for each interface, and passes
/// the user's answers on to the radio daemon.
class RdAutoHotspotNotifications {
 public:
  RdAutoHotspotNotifications(const Context& context, UIState& uiState);

  /// A retry tells the user that joining has failed.
  void showAutoHotspotNotification(const RdTetherDevice& device, bool isRetry, const std::string& interfaceName);
  void showLowBatteryNotification(const RdTetherDevice& device, const std::string& interfaceName);
  /// Offers to join hotspots without asking. Each user sees this only once.
  void showTurnOnAutoHotspotNotification();

  // These events make an offer pointless.
  void bssidDidChange(bool isJoined);
  void powerStateDidChange();
  void systemWillSleep() { purgeAll(); }
  void networkPathIsNowAvailable();

  /// Takes the banners down before the agent ends.
  void invalidate() { center_.invalidate(); }

 private:
  struct Offer : RdTetherDevice {
    std::string category;
  };

  void offer(const RdTetherDevice& device, const std::string& interfaceName, Notification notification);
  void purge(const std::string& interfaceName, std::string_view onlyCategory = {});
  void purgeAll();

  void didReceiveResponse(const Notification& notification, const std::optional<std::string>& actionIdentifier);
  void passOnResponse(bool shouldConnect, const RdTetherDevice& device, const std::string& interfaceName);
  void disconnect(const std::string& interfaceName);

  const Context& context_;
  UIState& uiState_;
  NotificationCenter center_;
  std::map<std::string, Offer> offers_;  ///< By interface name. A device's identifier names its banner too.
  std::optional<TimePoint> lastTetherDeviceJoinedAt_;
};

}  // namespace zevovaze
