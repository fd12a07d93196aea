#pragma once

#include "frameworks/radiostat/Requests.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class RSEngine;

/// Carries out a maintenance command on the engine's queue. The result always holds "Command" and "Success"; a command
/// that does not exist is no error.
Outcome<Dictionary> runManagementCommand(RSEngine& engine, ManagementCommand command);

}  // namespace radiostatd
