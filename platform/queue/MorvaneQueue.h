#pragma once

#ifdef __cplusplus
#include "platform/queue/SerialQueue.h"

/// A serial queue as the C interfaces take it. C++ wraps a queue of its own for the call; the callee keeps a copy.
struct MorvaneQueue {
  platform::SerialQueue queue;
};

extern "C" {
#endif

typedef const struct MorvaneQueue* MorvaneQueueRef;

/// Creates a queue with its own thread; the caller releases it. Returns null if no thread or descriptor is left.
MorvaneQueueRef MorvaneQueueCreate(const char* label);
void MorvaneQueueRelease(MorvaneQueueRef queue);

#ifdef __cplusplus
}
#endif
