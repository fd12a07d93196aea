#pragma once

#include "zevovaze/Base/Base.h"
#include "zevovaze/State/GracePeriod.h"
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
  bool isJoinInProgress() const { return isJoinInProgress_; }
  void setJoinViaAutoHotspotInProgress(bool isInProgress);
  void setShowingScanUI(bool isShowing);
  /// Takes the interface's present rate.
  void addTransmitRateSample();
  /// Forgets the rates of the previous access point first.
  void restartTransmitRateSamples();

 private:
  const RdInterface& interface() const { return context_.wifi.interface(); }
  bool isRecovering() const { return linkRecovery_.isRunning(); }
  /// A link that is recovering need not have an address yet.
  bool lacksIP() const;
  void watchLink();
  void watchAddress();

  UIStateBits bits() const;
  UIStateBits bitsWithoutLink() const;
  UIStateBits linkBits() const;
  UIStateBits barBit() const;

  const Context& context_;
  const UIClients& clients_;
  const std::function<void()> onNoInternetChanged_;

  UIStateBits published_ = 0;
  bool isJoinInProgress_ = false;
  bool isJoinViaAutoHotspotInProgress_ = false;
  bool isShowingScanUI_ = false;
  TransmitRateSamples transmitRates_;

  /// The loss of a link that the user did not ask for.
  GracePeriod linkRecovery_{context_.queue, [this] { update(); }};
  /// A link without an address, which then counts as one without internet.
  GracePeriod addressWait_{context_.queue, [this] { update(); }};
};

}  // namespace zevovaze
