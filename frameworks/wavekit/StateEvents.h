#pragma once

#include "frameworks/wavekit/RdInterface.h"
#include "frameworks/wavekit/Requests.h"

namespace wavekit {

/// Returns the events that tell a client how the interface has changed.
std::vector<Event> eventsBetween(const RdInterface& before, const RdInterface& after);

}  // namespace wavekit
