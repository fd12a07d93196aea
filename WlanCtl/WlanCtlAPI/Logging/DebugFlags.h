#pragma once

#include "platform/files/Files.h"

namespace wlanctl {

/// Reads the two debug-flag words of the process, and again after each change for as long as the token lives.
platform::Files::Token watchDebugFlagPreferences();

}  // namespace wlanctl
