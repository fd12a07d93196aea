#include "PeerFabric/Preferences/Preferences.h"

namespace peerlink {

std::string Preferences::description() const {
  const auto lines = [](const auto&... preference) {
    return fmt::to_string(fmt::join(std::array{preference.description()...}, "\n"));
  };
  return lines(automaticallyUseEncryption, disableAuthentication, subscribeFilterEnabled, unsolicitedPublishOnUpdate,
               unsolicitedPublishSeconds, internetSharingOptions, createNetworkAgent, fennel, fennelMACAddress, nan,
               nanMACAddress, nanDataMACAddress, enableUserspaceP2POptions, reportSoftErrorsWithBugdrop);
}

std::optional<std::string> userAssignedDeviceName() {
  const auto name = platform::deviceName();
  return name.empty() ? std::nullopt : std::optional{name};
}

}  // namespace peerlink
