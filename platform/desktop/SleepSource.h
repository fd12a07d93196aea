#pragma once

#include <functional>
#include <memory>

#include "platform/queue/SerialQueue.h"

namespace platform {

/// Hears that the machine is about to sleep, which it puts off while `delay` is held, or that it has woken.
using SleepHandler = std::function<void(bool isSleeping, std::shared_ptr<void> delay)>;

/// Calls `handler` on `queue` until the result is released there. The source is logind, or the simulated desktop. Call
/// this on `queue`.
std::shared_ptr<void> observeSleep(const SerialQueue& queue, SleepHandler handler);

}  // namespace platform
