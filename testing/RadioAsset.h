#pragma once

#include <fmt/format.h>

#include "platform/system/Directories.h"
#include "platform/value/PropertyList.h"

/// Gives the current machine a radio asset, without which the agent makes no health checks.
inline void installRadioAsset(int version = 1, platform::Array disabledBuilds = {}, bool isInstalled = true) {
  using namespace platform;
  const auto folder = resourceDirectory() / "assets/radio" / std::to_string(version);
  const Dictionary versions{{"deskware", std::move(disabledBuilds)}};
  const Dictionary behavior{{"HealthMonitor", Dictionary{{"DisabledOSVersions", versions}}}};
  Files::current().replace(folder / "Info.json",
                           asBytes(fmt::format(R"({{"ContentVersion": {}, "Installed": {}}})", version, isInstalled)));
  Files::current().replace(folder / "wifiBehavior.plist", asBytes(*propertyListText(behavior)));
}
