#pragma once

#include "zevovaze/Base/Base.h"
#include "zevovaze/State/TransmitRateSamples.h"

namespace zevovaze {

class UIClients;

/// Condenses the state of the radio and of the agent into the bits that a menu icon shows, and publishes each change.
class UIState {
 public:
  UIState(const Context& context, const UIClients& clients, std::function<void()> onNoInternetChanged);

  UIStateBits published() const { return published_; }
  void update();

  // Each of these updates the state.
  void setJoinInProgress(bool isInProgress);
  void setJoinViaAutoHotspotInProgress(bool isInProgress);
  void setShowingScanUI(bool isShowing);
  /// Takes the interface's present rate.
  void addTransmitRateSample();
  /// Forgets the rates of the previous access point first.
  void restartTransmitRateSamples();

 private:
  const RdInterface& interface() const { return context_.wifi.interface(); }
  UIStateBits baseBits() const;
  UIStateBits barBit() const;
  UIStateBits notAssociatedBits() const;
  UIStateBits stateWithNetwork(UIStateBits base);
  UIStateBits stateWithoutNetwork(UIStateBits base);
  /// Starts the wait for an address, and tells whether it is over.
  bool hasWaitedTooLongForIP();
  bool isLinkRecovering() const;

  const Context& context_;
  const UIClients& clients_;
  const std::function<void()> onNoInternetChanged_;

  UIStateBits published_ = 0;
  bool isJoinInProgress_ = false;
  bool isJoinViaAutoHotspotInProgress_ = false;
  bool isShowingScanUI_ = false;
  TransmitRateSamples transmitRates_;

  std::optional<TimePoint> ipWaitEnd_;
  Timer ipWaitTimer_;
  /// Until then, the loss of a link that the user did not ask for is kept from the clients.
  std::optional<TimePoint> linkRecoveryEnd_;
  Timer linkRecoveryTimer_;
};

}  // namespace zevovaze
