/*
 * Runs each pass as a chain of asynchronous steps: a scan, then one ANQP query at a time, then the
 * owner's callback. Each step starts the next from its completion handler. Stopping lets a pass
 * under way finish, or else the next one run, before the timer is dropped.
 */
#include "zevovaze/State/ScanManager.h"

#include <algorithm>

namespace zevovaze {
namespace {

constexpr auto maxANQPAge = 1s;

std::vector<SSID> hiddenSSIDs(const std::vector<RdNetworkProfile>& profiles) {
  std::vector<SSID> ssids;
  for (const auto& profile : profiles) {
    if (profile.mayBeHidden() && !profile.ssidData.empty()) ssids.push_back(profile.ssidData);
  }
  return ssids;
}

}  // namespace

ScanManager::ScanManager(const Context& context, std::function<void()> onPassEnded)
    : context_{context}, onPassEnded_{std::move(onPassEnded)} {}

void ScanManager::start() {
  if (std::exchange(state_, State::running) == State::running) return;
  timer_ = {0s, context_.queue, interval, [this] { beginPass(); }};
}

void ScanManager::stopAfterNextPass() {
  if (state_ == State::running) state_ = State::stoppingAfterNextPass;
}

void ScanManager::beginPass() {
  // A tick during a pass is dropped, not queued. If a pass takes 8 seconds, the tick at 6 is lost
  // and the next pass begins at 12.
  if (std::exchange(isPassUnderWay_, true)) return;
  auto& wifi = context_.wifi;
  ScanRequest request;
  if (wifi.interface().has(Capability::scanWithSSIDList)) request.ssids = hiddenSSIDs(wifi.allNetworkProfiles());
  wifi.scan(std::move(request), [this](const Outcome&, std::vector<RdNetwork> networks) {
    const bool knowsPasspoint = std::ranges::any_of(context_.wifi.allNetworkProfiles(), &RdNetworkProfile::isPasspoint);
    // Without a Passpoint profile every network is erased, and the pass ends with no query.
    std::erase_if(networks, [&](const auto& network) { return !knowsPasspoint || !network.isPasspoint; });
    queryANQPElements(std::move(networks));
  });
}

void ScanManager::queryANQPElements(std::vector<RdNetwork> networks) {
  if (networks.empty()) return endPass();
  auto network = std::move(networks.back());
  networks.pop_back();
  // The outcome is ignored, so a failed query does not break the chain.
  context_.wifi.queryANQPElements(
      std::move(network), maxANQPAge,
      [this, rest = std::move(networks)](const Outcome&) mutable { queryANQPElements(std::move(rest)); });
}

void ScanManager::endPass() {
  isPassUnderWay_ = false;
  if (state_ == State::stoppingAfterNextPass) {
    state_ = State::stopped;
    timer_ = {};
  }
  onPassEnded_();
}

}  // namespace zevovaze
