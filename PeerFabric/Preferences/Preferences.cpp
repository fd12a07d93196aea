#include "PeerFabric/Preferences/Preferences.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Preferences/SystemPreferences.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"
#include "platform/system/System.h"

namespace peerlink {
namespace {

/// Returns an array of what `take` makes of each preference.
auto fromEach(const Preferences& all, auto take) {
  return std::array{take(all.automaticallyUseEncryption),
                    take(all.disableAuthentication),
                    take(all.subscribeFilterEnabled),
                    take(all.unsolicitedPublishOnUpdate),
                    take(all.unsolicitedPublishSeconds),
                    take(all.internetSharingOptions),
                    take(all.createNetworkAgent),
                    take(all.fennel),
                    take(all.fennelMACAddress),
                    take(all.nan),
                    take(all.nanMACAddress),
                    take(all.nanDataMACAddress),
                    take(all.enableUserspaceP2POptions),
                    take(all.reportSoftErrorsWithBugdrop)};
}

}  // namespace

std::string Preferences::description() const {
  return fmt::to_string(fmt::join(fromEach(*this, [](const auto& each) { return each.description(); }), "\n"));
}

void Preferences::logUnknownKeys() const {
  const auto names = fromEach(*this, [](const auto& each) { return each.name(); });
  const auto file = platform::configurationDirectory() / fmt::format("{}.json", preferencesIdentifier);
  for (const auto& [key, value] : platform::readConfigurationFile(file).value_or(platform::Dictionary{})) {
    if (std::ranges::count(names, key.description()) > 0) continue;
    loggerFor(LogCategory::initialization).logError("Ignoring {}: {}: expected one of {}", file.string(), key, names);
  }
}

std::optional<std::string> userAssignedDeviceName() {
  const auto name = platform::deviceName();
  return name.empty() ? std::nullopt : std::optional{name};
}

}  // namespace peerlink
