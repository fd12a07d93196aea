/*
 * Looks the running build of the system up in a list that the newest installed radio asset
 * carries, to decide whether health checks are off.
 */
#include "zevovaze/State/HealthAsset.h"

#include "platform/system/Assets.h"
#include "platform/system/SystemVersion.h"
#include "platform/value/PropertyList.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {
namespace {

Array disabledBuilds(const std::vector<Asset>& assets) try {
  const Asset* newest = nullptr;
  for (const auto& asset : assets) {
    // The comparison begins at 0, so an asset with content version 0 is passed over, and of equal
    // versions the first wins.
    if (asset.isInstalled && asset.contentVersion > (newest != nullptr ? newest->contentVersion : 0)) newest = &asset;
  }
  const auto file = newest != nullptr ? Files::current().read(newest->folder / "wifiBehavior.plist") : std::nullopt;
  const auto behavior = file ? parsePropertyList(asText(*file)) : std::nullopt;
  // Without a property list that parses, the list of builds is empty, which leaves the checks on.
  if (!behavior) return {};
  return (*behavior)["HealthMonitor"]["DisabledOSVersions"]["deskware"].as<Array>().value_or(Array{});
} catch (const FileError& error) {
  logger.log("Failed to read the radio asset: {}", error.what());
  return {};
}

}  // namespace

bool isHealthDisabledByAsset() {
  const auto assets = localAssets("radio");
  if (!assets) return true;
  const auto build = systemVersion().buildVersion;
  const bool isDisabled = build && std::ranges::count(disabledBuilds(*assets), Value{*build}) > 0;
  logger.log("Wi-Fi Health is {} in deskware-{}", isDisabled ? "disabled" : "enabled", build.value_or("(null)"));
  return isDisabled;
}

}  // namespace zevovaze
