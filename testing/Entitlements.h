#pragma once

#include "platform/msgport/Entitlements.h"
#include "platform/system/Setting.h"

/// Adds an entry to the current machine's table of entitlements.
inline void grantEntitlements(std::string_view program, platform::Dictionary entitlements) {
  using namespace platform;
  auto entries =
      readConfigurationFile(msgport::entitlementTablePath()).value()["Clients"].as<Array>().value_or(Array{});
  entries.emplace_back(Dictionary{{"Program", std::string{program}}, {"Entitlements", std::move(entitlements)}});
  writeConfigurationFile(msgport::entitlementTablePath(), {{"Clients", entries}});
}
