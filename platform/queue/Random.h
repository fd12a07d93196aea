#pragma once

#include "platform/base/Bytes.h"
#include "platform/queue/World.h"

namespace platform {

/// Fills `bytes` from the host's secure generator, or in a simulation from its seed.
inline void fillRandom(MutableBytes bytes) { World::current().fillRandom(bytes); }

template <PlainData T>
T randomInFullRange() {
  T value;
  fillRandom(mutableBytesOf(value));
  return value;
}

}  // namespace platform
