/*
 * Small helpers for metrics, Wi-Fi Protected Setup and the hiding of BSSIDs, which share no state.
 */
#include "frameworks/wavekit/Functions.h"

#include <fmt/format.h>

#include "platform/crypto/Digest.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Random.h"
#include "platform/system/System.h"
#include "platform/system/Users.h"

namespace wavekit {

bool RdIsInstallEnvironment() { return platform::isFeatureEnabled("InstallEnvironment"); }

std::string RdHashedSSIDUsingDeviceID(const SSID& ssid) {
  // The device name steps in if the query gives no text, so the hash of the same SSID changes if
  // that fallback starts or stops being used.
  const auto device = platform::deviceQuery("DeviceID").as<std::string>().value_or(platform::deviceName());
  return platform::hexString(platform::crypto::SHA256{}.update(platform::asBytes(device)).update(ssid).finish());
}

std::uint64_t RdCurrentTimestamp() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(platform::wallClock().time_since_epoch()).count();
}

std::string generateWPSPin() {
  // Padding keeps leading zeros, so 42 becomes "0000042" and the weights fall on the right places.
  auto pin = fmt::format("{:07}", platform::randomInFullRange<std::uint64_t>() % 10'000'000);
  // The digits are weighted 3 and 1 in turn, and the check digit brings their sum to a multiple of 10.
  int sum = 0;
  for (std::size_t place = 0; place < pin.size(); ++place) sum += (pin[place] - '0') * (place % 2 == 0 ? 3 : 1);
  // For "1234567" the sum is 60 and the PIN "12345670". The outer remainder turns a 10 into 0,
  // which keeps the check to one digit.
  return pin + std::to_string((10 - sum % 10) % 10);
}

bool locationServicesBlockBSSIDAccess(const platform::msgport::Peer& client) {
  return client.userID != platform::rootUserID && !platform::msgport::isEntitled(client, locationEntitlement);
}

void removeBSSIDs(RdNetwork& network) {
  network.bssid.reset();
  network.colocatedBSSIDs.clear();
}

}  // namespace wavekit
