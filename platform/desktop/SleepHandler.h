#pragma once

#include <functional>
#include <memory>

namespace platform {

/// Hears that the machine is about to sleep, which it puts off while `delay` is held, or that it has woken.
using SleepHandler = std::function<void(bool isSleeping, std::shared_ptr<void> delay)>;

}  // namespace platform
