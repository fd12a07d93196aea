#pragma once

#include "frameworks/nearby/PasswordSharingService.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// Asks the devices nearby for a network's password while the user is asked for it. It pauses while the display sleeps
/// and while Fennel needs the radio in real time.
class PasswordSharing {
 public:
  using Handler = nearby::PasswordSharingService::Handler;

  explicit PasswordSharing(const Context& context) : context_{context} {}

  bool isSupported() const;
  /// Does nothing unless the network has a WPA passphrase.
  void start(const RdNetwork& network, Handler onPassword);
  void stop();

  void setDisplayAsleep(bool isAsleep);
  /// Call this when Fennel's real-time mode has begun or ended.
  void pauseOrResume();

 private:
  bool isInFennelRealTimeMode() const { return context_.wifi.interface().isFennelRealTimeModeInProgress; }
  bool mustPause() const { return isDisplayAsleep_ || isInFennelRealTimeMode(); }
  void activate();

  const Context& context_;
  bool isDisplayAsleep_ = false;
  std::optional<std::string> networkName_;  ///< It is there from `start` to `stop`, also during a pause.
  Handler onPassword_;
  std::optional<nearby::PasswordSharingService> service_;
};

}  // namespace zevovaze
