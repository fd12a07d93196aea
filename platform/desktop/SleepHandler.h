#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

/// Hears that the machine is about to sleep, which it puts off while `delay` is held, or that it has woken.
using SleepHandler = std::function<void(bool isSleeping, std::shared_ptr<void> delay)>;

/// Hears of sleep from logind, on the system bus. Call this and release the result on `queue`, where the handler runs.
std::shared_ptr<void> observeLogind(SerialQueue queue, SleepHandler handler);

}  // namespace platform
