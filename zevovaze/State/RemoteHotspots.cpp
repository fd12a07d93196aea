/*
 * Follows a browsing session for phones and passes each of its reports on, first to the radio
 * daemon and then to the owner's callback. Starting a browse leaves the state at
 * awaitingFirstReport, and the first report moves it to browsing. Until then the kept devices
 * count as stale and are withheld from both readers.
 */
#include "zevovaze/State/RemoteHotspots.h"

#include <algorithm>

#include "WlanCtl/Morvane80211Status.h"

namespace zevovaze {
namespace {

constexpr std::chrono::duration<double> longestEnabling = 80s;

}  // namespace

RemoteHotspots::RemoteHotspots(const Context& context, std::function<void()> onDevicesFound)
    : context_{context},
      onDevicesFound_{std::move(onDevicesFound)},
      session_{context.queue, std::bind_front(&RemoteHotspots::updatedFoundDevices, this)} {}

void RemoteHotspots::setBrowsing(bool isBrowsing) {
  if (isBrowsing == this->isBrowsing()) return;
  state_ = isBrowsing ? State::awaitingFirstReport : State::idle;
  isBrowsing ? session_.startBrowsing() : session_.stopBrowsing();
}

std::span<const RdTetherDevice> RemoteHotspots::cachedTetherDevices() const {
  if (state_ != State::browsing) return {};
  return devices_;
}

void RemoteHotspots::reportToDaemon() const {
  if (state_ == State::browsing) context_.wifi.foundTetherDevices(devices_);
}

void RemoteHotspots::updatedFoundDevices(std::vector<RdTetherDevice> devices) {
  state_ = State::browsing;
  devices_ = std::move(devices);
  reportToDaemon();
  onDevicesFound_();
}

void RemoteHotspots::enableTetherDevice(const RdTetherDevice& device, Reply<std::optional<HotspotInfo>> reply) const {
  // This searches the last report even when no browse is running, so a phone found earlier can
  // still be switched on.
  if (std::ranges::count(devices_, device.deviceIdentifier, &RdTetherDevice::deviceIdentifier) == 0) {
    logger.log("No matching remote hotspot device found for {}", device.deviceIdentifier);
    return reply({radioError(kM11ParamErr), std::nullopt});
  }
  // The session's answer and the timeout share one reply, as either may come first. If the session
  // has answered, release() gives the timer nothing and it ends quietly.
  const auto waiting = std::make_shared<Reply<std::optional<HotspotInfo>>>(std::move(reply));
  session_.enableRemoteHotspot(device.deviceIdentifier, [waiting](auto result) { (*waiting)(std::move(result)); });
  Timer::scheduleOneShot(longestEnabling, context_.queue, [waiting] {
    const auto unanswered = waiting->release();
    if (!unanswered) return;
    logger.log("FAILED to complete operation within {:.1f}s, continuing", longestEnabling.count());
    unanswered(std::tuple{Outcome{radioError(kM11TimeoutErr)}, std::optional<HotspotInfo>{}});
  });
}

}  // namespace zevovaze
