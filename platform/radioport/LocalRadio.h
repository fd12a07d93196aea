#pragma once

#include <functional>
#include <memory>

#include "platform/queue/Process.h"

namespace platform::radioport {

struct RadioObserver;
struct RadioProtocol;

/// Where a radio that runs inside this program, as in a test or a simulation, offers itself to the processes of its
/// machine. They then call it directly. It must be there before a process first uses the driver.
struct LocalRadio {
  static LocalRadio& current() { return Machine::current().the<LocalRadio>(); }

  /// Empty when the machine has no such radio.
  std::function<std::unique_ptr<RadioProtocol>(std::shared_ptr<RadioObserver>)> openSession;
};

}  // namespace platform::radioport
