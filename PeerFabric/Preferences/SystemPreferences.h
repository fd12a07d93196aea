#pragma once

#include "PeerFabric/Preferences/PreferencesStorage.h"

namespace peerlink {

/// Names the daemon's `platform::SettingsStore`.
inline constexpr auto preferencesIdentifier = "morvanesys.peerlink";

/// The process's one storage over that settings store, which p2p-main keeps in step with the file. A failed write is
/// only logged.
std::shared_ptr<PreferencesStorage> sharedSystemPreferences();

/// What the daemon reads its preferences from: a new lock over a new cache over `sharedSystemPreferences()`.
std::shared_ptr<PreferencesStorage> makeDaemonPreferencesStorage();

}  // namespace peerlink
