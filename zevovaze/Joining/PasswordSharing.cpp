#include "zevovaze/Joining/PasswordSharing.h"

#include "zevovaze/Joining/Securities.h"

namespace zevovaze {

bool PasswordSharing::isSupported() const {
  return !context_.isRescueimage && nearby::PasswordSharingService::isAvailable();
}

void PasswordSharing::start(const RdNetwork& network, Handler onPassword) {
  stop();
  if (!hasPassphrase(network) || !network.ssid()) return;
  networkName_ = network.ssid();
  onPassword_ = std::move(onPassword);
  if (mustPause()) {
    logger.log(
        "Activating WiFi password sharing service in suspended state (networkName='{}', fennelRealTimeModeActive={:d}, "
        "displayOff={:d})",
        *networkName_, isInFennelRealTimeMode(), isDisplayAsleep_);
  } else {
    logger.log("Activating WiFi password sharing service (networkName='{}')", *networkName_);
    activate();
  }
}

void PasswordSharing::stop() {
  if (!networkName_) return;
  logger.log("Invalidating WiFi password sharing service (networkName='{}')", *networkName_);
  networkName_.reset();
  service_.reset();
  onPassword_ = nullptr;
}

void PasswordSharing::setDisplayAsleep(bool isAsleep) {
  isDisplayAsleep_ = isAsleep;
  pauseOrResume();
}

void PasswordSharing::activate() { service_.emplace(*networkName_, context_.queue, onPassword_); }

void PasswordSharing::pauseOrResume() {
  if (!networkName_) return;
  if (service_ && mustPause()) {
    logger.log("Suspending WiFi password sharing service (networkName='{}')", *networkName_);
    service_.reset();
  } else if (!service_ && !mustPause()) {
    logger.log("Resuming WiFi password sharing service (networkName='{}')", *networkName_);
    activate();
  }
}

}  // namespace zevovaze
