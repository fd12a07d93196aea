#pragma once

#include <functional>

#include "frameworks/wavekit/Credentials.h"
#include "platform/files/Files.h"
#include "platform/queue/Timer.h"

namespace nearby {

/// Asks the devices nearby for the password of one network, from its construction until it is destroyed on `queue`. It
/// never prompts the user by itself.
class PasswordSharingService {
 public:
  using Handler = std::function<void(const wavekit::Password&)>;

  static bool isAvailable();

  /// `receivedPassword` runs on `queue` when a device shares the password, and again if it shares another one.
  PasswordSharingService(std::string networkName, const platform::SerialQueue& queue, Handler receivedPassword);
  PasswordSharingService(const PasswordSharingService&) = delete;

 private:
  void deliverNewPassword();

  const std::string networkName_;
  const Handler receivedPassword_;
  std::optional<wavekit::Password> delivered_;
  platform::Timer firstAnswer_;
  platform::Files::Token scriptWatch_;
};

}  // namespace nearby
