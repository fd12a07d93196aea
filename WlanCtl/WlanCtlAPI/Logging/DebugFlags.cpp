/*
 * Holds two separate sets of debug flags. The first is a pair of words for the process, read from
 * a preferences file at the start of a watch and after each change, and served from atomics. The
 * second is kept for each interface in the network configuration, which every call opens anew; a
 * setter locks it, edits it, commits and applies. The two sets share no state.
 */
#include "WlanCtl/WlanCtlAPI/Logging/DebugFlags.h"

#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/queue/Process.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

constexpr auto preferencesIdentifier = "morvanesys.radiant.preferences.plist";
constexpr auto familyKey = "FamilyDebugFlags";
constexpr auto vendorKey = "VendorDebugFlags";

struct DebugFlags {
  std::mutex updating;  // This keeps an older reading from being stored after a newer one.
  // Atomic so that the getters need no lock. A reader may still see one word from a new reading
  // and the other from the old one.
  std::atomic<std::uint32_t> userLand = 0;
  std::atomic<std::uint32_t> global = 0;
};

DebugFlags& debugFlags() { return platform::Process::current().the<DebugFlags>(); }

// The result is a reference that the caller must release. It is null if the interface has no
// settings or the key is absent.
MorvaneValueRef copyInterfaceFlags(const char* interfaceName, const char* key) {
  MorvaneValueRef copy = nullptr;
  if (interfaceName == nullptr) return copy;
  exported([&] {
    platform::net::NetworkConfiguration configuration;
    const auto* settings = configuration.interfaceSettings(interfaceName);
    if (settings != nullptr && settings->contains(key)) copy = platform::ownedRef((*settings)[key]);
    return 0;
  });
  return copy;
}

bool storeInterfaceFlags(const char* interfaceName, const char* key, const platform::Value* flags) {
  platform::net::NetworkConfiguration configuration;
  // The settings are fetched only once the lock is held; without it the call returns false and
  // changes nothing.
  auto* settings = configuration.lock() ? configuration.interfaceSettings(interfaceName) : nullptr;
  if (settings == nullptr) return false;
  settings->remove(key);
  if (flags != nullptr) settings->set(key, *flags);
  // Applying depends on a successful commit, so false can also mean that the change was committed
  // but not applied.
  return configuration.commit() && configuration.apply();
}

bool setInterfaceFlags(const char* interfaceName, const char* key, MorvaneValueRef flags) {
  return interfaceName != nullptr &&
         exported([&] { return storeInterfaceFlags(interfaceName, key, platform::valueOf(flags)) ? 0 : -1; }) == 0;
}

}  // namespace

platform::Files::Token watchDebugFlagPreferences() {
  const platform::SerialQueue queue{"morvanesys.lib80211.preferences"};
  auto token =
      platform::SettingsStore{preferencesIdentifier}.observeChanges(queue, [] { updateDebugFlagPreferences(); });
  // The first reading comes after the observer is in place. In the other order, a change between
  // the two steps would go unnoticed.
  updateDebugFlagPreferences();
  return token;
}

extern "C" void updateDebugFlagPreferences() {
  exported([] {
    auto& flags = debugFlags();
    const std::lock_guard lock{flags.updating};
    platform::SettingsStore preferences{preferencesIdentifier};
    // If synchronizing fails, both words keep their last values. If it succeeds, a key that is
    // missing or not a number sets its word to 0.
    if (preferences.synchronize()) {
      flags.userLand = preferences.get("RadiantUserLandDebug").number<std::uint32_t>().value_or(0);
      flags.global = preferences.get("RadiantGlobalDebug").number<std::uint32_t>().value_or(0);
    }
    return 0;
  });
}

extern "C" std::uint32_t gUserLandDebugFlags() { return debugFlags().userLand; }
extern "C" std::uint32_t gGlobalDebugFlags() { return debugFlags().global; }

extern "C" MorvaneValueRef copyFamilyDebugFlagsForInterface(const char* interfaceName) {
  return copyInterfaceFlags(interfaceName, familyKey);
}
extern "C" MorvaneValueRef copyVendorDebugFlagsForInterface(const char* interfaceName) {
  return copyInterfaceFlags(interfaceName, vendorKey);
}
extern "C" bool setFamilyDebugFlagsForInterface(const char* interfaceName, MorvaneValueRef flags) {
  return setInterfaceFlags(interfaceName, familyKey, flags);
}
extern "C" bool setVendorDebugFlagsForInterface(const char* interfaceName, MorvaneValueRef flags) {
  return setInterfaceFlags(interfaceName, vendorKey, flags);
}

}  // namespace wlanctl
