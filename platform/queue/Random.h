#pragma once

#include "platform/base/Bytes.h"
#include "platform/queue/World.h"

namespace platform {

/// The host's secure random bytes; in the simulation, bytes that follow from the seed.
inline void fillRandom(MutableBytes bytes) { World::current().fillRandom(bytes); }

template <PlainData T>
T randomInFullRange() {
  T value;
  fillRandom(mutableBytesOf(value));
  return value;
}

}  // namespace platform
