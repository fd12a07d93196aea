/*
 * Treats the preferences as one list, to describe them and to check the daemon's file for
 * mistakes. `fromEach` fixes the order of that list, so results of separate calls can be matched
 * by index. `logMistakes` reads the file itself, because a `PreferencesStorage` cannot list its
 * keys.
 */
#include "PeerFabric/Preferences/Preferences.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Preferences/SystemPreferences.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"
#include "platform/system/System.h"

namespace peerlink {
namespace {

/// Returns an array of what `take` makes of each preference.
auto fromEach(const Preferences& all, auto take) {
  // A preference that is left out here is missing from the description, and its key in the file is
  // logged as unknown. `take` must return the same type for each one, since the array has a single
  // element type.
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

void Preferences::logMistakes() const {
  const auto names = fromEach(*this, [](const auto& each) { return each.name(); });
  const auto file = platform::configurationDirectory() / fmt::format("{}.json", preferencesIdentifier);
  for (const auto& [key, value] : platform::readConfigurationFile(file).value_or(platform::Dictionary{})) {
    const auto expected = fromEach(*this, [&](const auto& each) { return each.expectedInsteadOf(value); });
    // An unknown key such as `fenel` gives 14, the number of names, and must not be used to index
    // `expected`; `nan` gives 9.
    const auto index = std::ranges::find(names, key.description()) - names.begin();
    const auto expectation = index < std::ssize(names) ? std::string{expected[index]} : fmt::format("one of {}", names);
    // An empty expectation means that the key is known and its value fits.
    if (expectation.empty()) continue;
    loggerFor(LogCategory::initialization).logError("Ignoring {}: {}: expected {}", file.string(), key, expectation);
  }
}

std::optional<std::string> userAssignedDeviceName() {
  const auto name = platform::deviceName();
  // Turns an empty name into none, so callers have one case to check.
  return name.empty() ? std::nullopt : std::optional{name};
}

}  // namespace peerlink
