#pragma once

#include "platform/files/Files.h"

namespace platform {

/// A folder of data that can be updated apart from the programs. Nothing downloads assets here: an asset is the folder
/// assets/<type>/<any name> of the resource directory, and its Info.json reads `{"ContentVersion": 3}`, with
/// `"Installed": false` while its content is incomplete.
struct Asset {
  bool isInstalled = false;
  std::int64_t contentVersion = 0;
  Path folder;
};

/// Returns the assets of one type, in the order of their names, or none if the machine has no folder of assets at all.
/// An asset whose Info.json has a mistake is logged and left out.
std::optional<std::vector<Asset>> localAssets(std::string_view type);

}  // namespace platform
