/*
 * Searches the capability list; an empty one has none.
 */
#include "frameworks/wavekit/RdInterface.h"

#include <algorithm>

namespace wavekit {

bool RdInterface::has(Capability capability) const { return std::ranges::count(capabilities, capability) > 0; }

}  // namespace wavekit
