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
      session_{context.queue, [this](const auto& devices) { updatedFoundDevices(devices); }} {}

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

void RemoteHotspots::updatedFoundDevices(const std::vector<nearby::RemoteHotspotDevice>& devices) {
  state_ = State::browsing;
  devices_.clear();
  for (const auto& device : devices) {
    devices_.push_back({.deviceIdentifier = device.deviceIdentifier,
                        .deviceName = device.deviceName,
                        .signalStrength = device.signalStrength,
                        .batteryLife = device.batteryLife,
                        .networkType = device.networkType,
                        .deviceGroup = device.group});
  }
  reportToDaemon();
  onDevicesFound_();
}

void RemoteHotspots::enableTetherDevice(const RdTetherDevice& device, Reply<std::optional<HotspotInfo>> reply) {
  if (std::ranges::count(devices_, device.deviceIdentifier, &RdTetherDevice::deviceIdentifier) == 0) {
    logger.log("No matching remote hotspot device found for {}", device.deviceIdentifier);
    return reply({radioError(kM11ParamErr), std::nullopt});
  }
  const auto number = ++lastEnabling_;
  const auto giveUp = [this, number] {
    logger.log("FAILED to complete operation within {:.1f}s, continuing", longestEnabling.count());
    finishEnabling(number, radioError(kM11TimeoutErr));
  };
  enablings_[number] = {.reply = std::move(reply), .timeLimit = {longestEnabling, context_.queue, giveUp}};
  session_.enableRemoteHotspot(device.deviceIdentifier,
                               [this, number](auto result) { finishEnabling(number, std::move(result)); });
}

void RemoteHotspots::finishEnabling(std::uint64_t number, nearby::RemoteHotspotSession::EnableResult result) {
  const auto enabling = enablings_.extract(number);
  if (!enabling) return;
  auto& reply = enabling.mapped().reply;
  auto* hotspot = std::get_if<nearby::HotspotInfo>(&result);
  if (hotspot == nullptr) return reply({std::get<ErrorObject>(result), std::nullopt});
  reply({std::nullopt, HotspotInfo{.name = std::move(hotspot->name),
                                   .password = std::move(hotspot->password),
                                   .channel = static_cast<std::uint8_t>(hotspot->channel)}});
}

}  // namespace zevovaze
