#pragma once

#include <functional>

#include "frameworks/nearby/Devices.h"
#include "platform/files/Files.h"
#include "platform/queue/Timer.h"

namespace nearby {

/// Asks the devices nearby for the password of one network, from its construction until it is destroyed on `queue`. It
/// never prompts the user by itself.
class PasswordSharingService {
 public:
  using Handler = std::function<void(SharedNetworkInfo)>;

  static bool isAvailable();

  /// `receivedNetworkInfo` runs on `queue` when a device shares the password, and again if it shares another one.
  PasswordSharingService(std::string networkName, const platform::SerialQueue& queue, Handler receivedNetworkInfo);
  PasswordSharingService(const PasswordSharingService&) = delete;

  const std::string& networkName() const { return networkName_; }

 private:
  void deliverNewPassword();

  const std::string networkName_;
  const Handler receivedNetworkInfo_;
  std::optional<platform::crypto::SecretBytes> delivered_;
  platform::Timer firstAnswer_;
  platform::Files::Token scriptWatch_;
};

}  // namespace nearby
