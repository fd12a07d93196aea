/*
 * Condenses the interface's state, joins in progress and the scan indicator into one set of bits,
 * and broadcasts it to the clients when it changes. The setters end in update(), which first lets
 * two watches judge the link and the address and then computes the bits that depend on them. For
 * up to 4 seconds after an involuntary or debounced loss of the link, the published bits are held
 * so that a short dropout stays hidden. A link that lacks a usable address for 20 seconds is
 * reported as noInternet.
 */
#include "zevovaze/State/UIState.h"

#include "zevovaze/Clients/UIClients.h"

namespace zevovaze {
namespace {

constexpr auto longestAddressWait = 20s;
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
  // The clamp absorbs such a jump: an age of 1.5 s leaves 2.5 s, a stamp in the future leaves the
  // full 4 s, and one older than 4 s leaves 0.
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
  // watchLink() goes first because watchAddress() relies on lacksIP(), which asks whether the link
  // is recovering.
  watchLink();
  watchAddress();
  const auto state = bits();
  if (state == published_) return;
  // published_ is replaced before anyone is told, so an update() made from a callback compares
  // against the new state.
  const auto previous = std::exchange(published_, state);
  const auto changed = state ^ previous;
  clients_.broadcast<&UIProxyEvents::didUpdateUIState>(state, previous);
  logger.log("current=({}) changed=({})", debugDescription(state), debugDescription(changed));
  if ((changed & uiState::noInternet) != 0) onNoInternetChanged_();
}

void UIState::watchLink() {
  const auto& radio = interface();
  if (radio.network) {
    const bool isWorking = radio.isJoined() && hasUsableAddress(radio);
    // The network is back but not usable yet. Recovery goes on, and meanwhile the noIP and
    // authenticating8021X bits stay out.
    if (isRecovering() && !isWorking) {
      return logger.log("waiting for auth/IP during link recovery, suppressing transient UI state");
    }
    if (isRecovering()) logger.log("link recovery succeeded, updating to true UI state");
    return linkRecovery_.faultIsGone();
  }

  const auto& linkDown = radio.linkDownStatus;
  // A dropout is hidden only if bars were published and no other bit is due; even the scan
  // indicator's bit rules it out.
  const bool mayRecover = bitsWithoutLink() == 0 && (published_ & uiState::anyBars) != 0 &&
                          (linkDown.isInvoluntary || linkDown.isDebounceInProgress);
  if (!mayRecover) return linkRecovery_.faultIsGone();
  // This test comes before begin() so that an expired recovery is not started anew. The published
  // bits then lose their bars, and the next update without a network resets it through mayRecover.
  if (linkRecovery_.isOver()) return logger.log("link recovery expired, updating to true UI state");
  if (isRecovering()) return;
  logger.log("link recovery started, suppressing transient UI state for {} seconds", linkRecoveryWindow.count());
  linkRecovery_.begin(restOfRecoveryWindow(linkDown));
}

bool UIState::lacksIP() const { return interface().network && !hasUsableAddress(interface()) && !isRecovering(); }

void UIState::watchAddress() {
  // Time spent on 802.1X authentication does not count toward the 20 seconds.
  if (lacksIP() && !interface().isAuthenticating8021X) return addressWait_.begin(longestAddressWait);
  addressWait_.faultIsGone();
}

UIStateBits UIState::bits() const {
  const auto& radio = interface();
  if (radio.network) return bitsWithoutLink() | linkBits();
  // Returning the published bits makes update() see no change.
  if (isRecovering()) return published_;
  return bitsWithoutLink() | uiState::notAssociated |
         bitIf(isJoinInProgress_ || isJoinViaAutoHotspotInProgress_, uiState::join) |
         bitIf(radio.isAutoJoinBusy, uiState::autoJoin);
}

UIStateBits UIState::bitsWithoutLink() const {
  const auto& radio = interface();
  return bitIf(!radio.isDeviceAttached, uiState::noHardware) | bitIf(!radio.isServiceActive, uiState::noConfiguration) |
         bitIf(!radio.isPowerOn, uiState::off) | bitIf(radio.isMonitorMode, uiState::monitor) |
         bitIf(radio.mode == InterfaceMode::ibss, uiState::ibss | barBit()) |
         bitIf(radio.mode == InterfaceMode::hostAP, uiState::hostAP) |
         bitIf(radio.isVidcastInProgress, uiState::vidcast) | bitIf(isShowingScanUI_, uiState::scan);
}

UIStateBits UIState::linkBits() const {
  const auto& radio = interface();
  return barBit() | bitIf(radio.isLastJoinedPocketshare, uiState::pocketshare) | bitIf(lacksIP(), uiState::noIP) |
         bitIf(addressWait_.isOver(), uiState::noInternet) |
         bitIf(radio.isAuthenticating8021X && !isRecovering(), uiState::authenticating8021X);
}

UIStateBits UIState::barBit() const {
  const auto rssi = interface().network ? interface().network->rssi : 0;
  // An RSSI of 0 means that there is no measurement, as in a network that this machine has started.
  if (rssi == 0) return uiState::fourBars;
  // The better of signal and rate wins: 2 bars for the signal and 3 for the rate give threeBars.
  // The clamp below raises 0 to 1, so oneBar is the least shown.
  const auto bars = std::max(barsForSignal(rssi), barsForMappedTransmitRate(transmitRates_.average()));
  constexpr UIStateBits bits[] = {uiState::oneBar, uiState::twoBars, uiState::threeBars, uiState::fourBars};
  return bits[std::clamp<int>(bars, 1, std::size(bits)) - 1];
}

}  // namespace zevovaze
