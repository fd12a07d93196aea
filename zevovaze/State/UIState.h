#pragma once

#include "zevovaze/Base/Base.h"

namespace zevovaze {

class UIClients;

/// Condenses the state of the radio and of the agent into the bits that a menu icon shows, and publishes each change.
class UIState {
 public:
  UIState(const Context& context, const UIClients& clients, std::function<void()> onNoInternetChanged);

  UIStateBits published() const;
  void update();

  // Each of these updates the state.
  void setJoinInProgress(bool isInProgress);
  void setJoinViaAutoHotspotInProgress(bool isInProgress);
  void setShowingScanUI(bool isShowing);
};

}  // namespace zevovaze
