#pragma once

#include "zevovaze/Base/Base.h"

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

  DisplayedScanResults cachedScanResults(bool noBSSID) const;
  void postDisplayedScanResults() const;
};

}  // namespace zevovaze
