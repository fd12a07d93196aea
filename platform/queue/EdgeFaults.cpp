/*
 * Draws from the current world's random numbers whether a fault happens.
 */
#include "platform/queue/EdgeFaults.h"

#include "platform/queue/Random.h"

namespace platform {

EdgeFaults& EdgeFaults::current() { return World::current().the<EdgeFaults>(); }

bool EdgeFaults::strikes(EdgeFault fault) {
  if (!World::current().isSimulated()) return false;
  auto& kind = current().kinds_[fault];
  // With 4 opportunities, a draw of 12 strikes and 10 does not.
  if (kind.opportunities == 0 || randomInFullRange<std::uint32_t>() % kind.opportunities != 0) return false;
  ++kind.count;
  return true;
}

}  // namespace platform
