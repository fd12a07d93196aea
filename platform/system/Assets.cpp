/*
 * Builds the list of assets from the Info.json in each folder of the type. The inner `try` limits
 * a mistake to its own asset, while a failure to read the folders themselves gives up the whole
 * list.
 */
#include "platform/system/Assets.h"

#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {

std::optional<std::vector<Asset>> localAssets(std::string_view type) try {
  const auto root = resourceDirectory() / "assets";
  if (!Files::current().status(root)) return std::nullopt;
  std::vector<Asset> assets;
  for (const auto& name : Files::current().list(root / type)) {
    try {
      const auto folder = root / type / name;
      const auto info = Setting::fromFile(folder / "Info.json");
      // An asset counts as installed unless its file says otherwise, although the field itself
      // defaults to false.
      assets.push_back({.isInstalled = info["Installed"].boolean().value_or(true),
                        .contentVersion = *info["ContentVersion"].required().integer<std::int64_t>(),
                        .folder = folder});
    } catch (const SettingError& error) {
      logIgnored(error);
    }
  }
  return assets;
} catch (const FileError& error) {
  logIgnored(SettingError{error.what()});
  return std::nullopt;
}

}  // namespace platform
