/*
 * Logs only when the total is a power of two: at 1, 2, 4, 8 drops.
 */
#include "platform/log/DropCounter.h"

#include <bit>

#include "platform/log/LogHandle.h"

namespace platform {

void DropCounter::countDrop() {
  static constexpr LogHandle dropLogger{"morvanesys.platform", "drops"};
  if (std::has_single_bit(++total_)) dropLogger.logError("A queue is full: dropped {} {} so far", total_, subject_);
}

}  // namespace platform
