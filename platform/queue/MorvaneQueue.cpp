/*
 * Gives C callers a `SerialQueue` on the heap, with null in place of exceptions.
 */
#include "platform/queue/MorvaneQueue.h"

MorvaneQueueRef MorvaneQueueCreate(const char* label) {
  try {
    return new MorvaneQueue{platform::SerialQueue{label != nullptr ? label : ""}};
  } catch (const std::exception&) {
    return nullptr;
  }
}

void MorvaneQueueRelease(MorvaneQueueRef queue) { delete queue; }
