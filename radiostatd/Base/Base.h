#pragma once

#include "frameworks/radiostat/Error.h"
#include "frameworks/radiostat/GroupType.h"
#include "radiostatd/Base/Log.h"

namespace platform {
class UserDefaults;
}

/// The radio analytics daemon. It is written in the terms of the platform and of its client framework.
namespace radiostatd {

using namespace platform;
using namespace radiostat;

/// The name of the daemon's user defaults, sandbox profile and temporary directory.
inline constexpr std::string_view daemonIdentifier = "morvanesys.radiostatd";

/// The daemon's own user defaults, one object for the process.
UserDefaults& standardUserDefaults();

}  // namespace radiostatd
