#pragma once

#include "zevovaze/Base/Base.h"
#include "zevovaze/State/RemoteHotspots.h"
#include "zevovaze/State/ScanManager.h"

namespace wavepanes {
class DialogWindow;
}

namespace zevovaze {

class UIClients;
class UIState;

/// Keeps the radio scanning while somebody shows a list of networks, and gives them that list.
class Scanning {
 public:
  Scanning(const Context& context, const UIClients& clients, UIState& uiState, wavepanes::DialogWindow& window);

  /// Decides again whether to scan and to browse.
  void update();
  /// The agent's own list of networks wants scans, or no longer does.
  void setShouldScanForWiFiNetworks(bool shouldScan);
  /// The radio daemon wants to hear of phones, or no longer does.
  void setShouldBrowseForRemoteHotspots(bool shouldBrowse);
  /// Posts the list a little later, once for a burst of updates.
  void scanCacheUpdated();

  DisplayedScanResults cachedScanResults(bool noBSSID) const;
  void postDisplayedScanResults() const;

  RemoteHotspots& remoteHotspots() { return remoteHotspots_; }

 private:
  enum class Audience { monitoringClients, scanningClients };

  bool isScanAllowed() const;
  void setScanning(bool isScanning);
  /// Flips the scan indicator after `delay`, and from then on at a fixed interval.
  void flipScanUI(TimeInterval delay, bool isShowing);
  void showScanUI(bool isShowing);
  void schedulePosting(TimeInterval delay);
  void post(Audience audience) const;
  void passDidEnd() const;

  const Context& context_;
  const UIClients& clients_;
  UIState& uiState_;
  wavepanes::DialogWindow& window_;
  ScanManager scanManager_;
  RemoteHotspots remoteHotspots_;

  bool shouldScanForWiFiNetworks_ = false;
  bool shouldBrowseForRemoteHotspots_ = false;
  Timer scanUITimer_;
  std::optional<TimeInterval> pendingPosting_;  ///< The delay with which an update of the cache waits to be posted.
  Timer postingTimer_;
};

}  // namespace zevovaze
