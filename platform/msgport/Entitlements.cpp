#include "platform/msgport/Entitlements.h"

#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform::msgport {
namespace {

bool fits(const Value& entry, const Peer& peer) {
  const auto& user = entry["User"];
  return !peer.executable.empty() && entry["Program"] == peer.executable &&
         (user.isNull() || user.integer<std::uint32_t>() == peer.userID);
}

}  // namespace

Path entitlementTablePath() { return configurationDirectory() / "entitlements.json"; }

Value entitlement(const Peer& peer, std::string_view name) {
  const auto table = readTrustedConfigurationFile(entitlementTablePath()).value_or(Dictionary{});
  for (const auto& entry : table["Clients"].as<Array>().value_or(Array{})) {
    const auto& value = entry["Entitlements"][name];
    if (!value.isNull() && fits(entry, peer)) return value;
  }
  return {};
}

}  // namespace platform::msgport
