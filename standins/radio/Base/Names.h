#pragma once

#include "platform/radioport/Role.h"

/// The virtual radio stands in for a kernel driver and its chip. It is written in the platform's terms.
namespace standins::radio {

using namespace platform;
using radioport::interfaceName;
using radioport::Role;

}  // namespace standins::radio
