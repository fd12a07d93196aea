#include "zevovaze/State/UIState.h"

#include "zevovaze/Clients/UIClients.h"

namespace zevovaze {
namespace {

constexpr auto longestWaitForIP = 20s;
constexpr auto linkRecoveryWindow = 4s;

constexpr UIStateBits bitIf(bool condition, UIStateBits bit) { return condition ? bit : 0; }

/// A phone's hotspot counts as working even where its addresses are not routable.
bool hasUsableAddress(const RdInterface& interface) {
  const auto isUsable = [&](const IPStatus& ip) {
    return ip.hasAddresses && (ip.isRoutable || interface.isLastJoinedPocketshare);
  };
  return isUsable(interface.ipv4) || isUsable(interface.ipv6);
}

/// The daemon's time stamp is on the calendar clock, which may have jumped since.
TimeInterval restOfRecoveryWindow(const LinkDownStatus& status) {
  const TimeInterval age = std::chrono::duration<double>{referenceTime() - status.timestamp};
  return linkRecoveryWindow - std::clamp<TimeInterval>(age, 0s, linkRecoveryWindow);
}

}  // namespace

UIState::UIState(const Context& context, const UIClients& clients, std::function<void()> onNoInternetChanged)
    : context_{context}, clients_{clients}, onNoInternetChanged_{std::move(onNoInternetChanged)} {}

void UIState::setJoinInProgress(bool isInProgress) {
  isJoinInProgress_ = isInProgress;
  update();
}

void UIState::setJoinViaAutoHotspotInProgress(bool isInProgress) {
  isJoinViaAutoHotspotInProgress_ = isInProgress;
  update();
}

void UIState::setShowingScanUI(bool isShowing) {
  isShowingScanUI_ = isShowing;
  update();
}

void UIState::addTransmitRateSample() {
  transmitRates_.add(interface().transmitRate);
  update();
}

void UIState::restartTransmitRateSamples() {
  transmitRates_ = {};
  addTransmitRateSample();
}

void UIState::update() {
  const auto state = interface().network ? stateWithNetwork(baseBits()) : stateWithoutNetwork(baseBits());
  if (state == published_) return;
  const auto previous = std::exchange(published_, state);
  const auto changed = state ^ previous;
  clients_.broadcast<&UIProxyEvents::didUpdateUIState>(state, previous);
  logger.log("current=({}) changed=({})", debugDescription(state), debugDescription(changed));
  if ((changed & uiState::noInternet) != 0) onNoInternetChanged_();
}

UIStateBits UIState::baseBits() const {
  const auto& radio = interface();
  return bitIf(!radio.isDeviceAttached, uiState::noHardware) | bitIf(!radio.isServiceActive, uiState::noConfiguration) |
         bitIf(!radio.isPowerOn, uiState::off) | bitIf(radio.isMonitorMode, uiState::monitor) |
         bitIf(radio.mode == InterfaceMode::ibss, uiState::ibss | barBit()) |
         bitIf(radio.mode == InterfaceMode::hostAP, uiState::hostAP) |
         bitIf(radio.isVidcastInProgress, uiState::vidcast) | bitIf(isShowingScanUI_, uiState::scan);
}

UIStateBits UIState::barBit() const {
  const auto rssi = interface().network ? interface().network->rssi : 0;
  // An RSSI of 0 means that there is no measurement, as in a network that this machine has started.
  if (rssi == 0) return uiState::fourBars;
  const auto bars = std::max(barsForSignal(rssi), barsForMappedTransmitRate(transmitRates_.average()));
  constexpr UIStateBits bits[] = {uiState::oneBar, uiState::twoBars, uiState::threeBars, uiState::fourBars};
  return bits[std::clamp<int>(bars, 1, std::size(bits)) - 1];
}

UIStateBits UIState::notAssociatedBits() const {
  return uiState::notAssociated | bitIf(isJoinInProgress_ || isJoinViaAutoHotspotInProgress_, uiState::join) |
         bitIf(interface().isAutoJoinBusy, uiState::autoJoin);
}

UIStateBits UIState::stateWithNetwork(UIStateBits base) {
  const auto& radio = interface();
  const bool hasAddress = hasUsableAddress(radio);
  const bool lacksIP = !hasAddress && !isLinkRecovering();
  auto state = base | barBit() | bitIf(radio.isLastJoinedPocketshare, uiState::pocketshare) |
               bitIf(lacksIP, uiState::noIP) | bitIf(radio.isAuthenticating8021X, uiState::authenticating8021X);

  if (lacksIP && !radio.isAuthenticating8021X) {
    state |= bitIf(hasWaitedTooLongForIP(), uiState::noInternet);
  } else {
    ipWaitEnd_.reset();
    ipWaitTimer_ = {};
  }

  if (linkRecoveryEnd_ && hasAddress && !radio.isAuthenticating8021X) {
    logger.log("link recovery succeeded, updating to true UI state");
    linkRecoveryEnd_.reset();
  } else if (isLinkRecovering()) {
    logger.log("waiting for auth/IP during link recovery, suppressing transient UI state");
    state &= ~uiState::authenticating8021X;
  } else {
    linkRecoveryEnd_.reset();
  }
  return state;
}

UIStateBits UIState::stateWithoutNetwork(UIStateBits base) {
  ipWaitEnd_.reset();
  ipWaitTimer_ = {};

  const auto& linkDown = interface().linkDownStatus;
  const bool mayRecover =
      base == 0 && (published_ & uiState::anyBars) != 0 && (linkDown.isInvoluntary || linkDown.isDebounceInProgress);
  if (!mayRecover) {
    linkRecoveryEnd_.reset();
    return base | notAssociatedBits();
  }
  if (!linkRecoveryEnd_) {
    logger.log("link recovery started, suppressing transient UI state for {} seconds", linkRecoveryWindow.count());
    linkRecoveryEnd_ = now() + restOfRecoveryWindow(linkDown);
    linkRecoveryTimer_ = {linkRecoveryWindow, context_.queue, [this] { update(); }};
  } else if (!isLinkRecovering()) {
    logger.log("link recovery expired, updating to true UI state");
    return notAssociatedBits();
  }
  return published_;
}

bool UIState::hasWaitedTooLongForIP() {
  if ((published_ & uiState::noInternet) != 0) return true;
  if (ipWaitEnd_) return now() >= *ipWaitEnd_;
  ipWaitEnd_ = now() + longestWaitForIP;
  ipWaitTimer_ = {longestWaitForIP, context_.queue, [this] { update(); }};
  return false;
}

bool UIState::isLinkRecovering() const { return linkRecoveryEnd_ && now() < *linkRecoveryEnd_; }

}  // namespace zevovaze
