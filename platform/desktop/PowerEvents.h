#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "platform/queue/SerialQueue.h"

namespace platform {

/// The parts of the machine that have power.
struct PowerCapabilities {
  enum Bit : std::uint32_t { cpu = 0x1, graphics = 0x2, audio = 0x4, network = 0x8, disk = 0x10, earlyWake = 0x8000 };

  bool has(Bit bit) const { return (bits & bit) != 0; }
  bool meansSleep() const { return !has(cpu); }

  std::uint32_t bits = 0;
};

/// Tells when the machine goes to sleep and wakes, which logind announces, and when the screen goes dark and comes back
/// (see `isScreenBlanked`). Without logind it logs that, and the machine seems never to sleep.
///
/// Any thread may make the object and ask for the capabilities. Handlers run on the given queue, and none is called
/// once the object has been destroyed there.
class PowerEvents {
 public:
  /// Releasing the last copy acknowledges the change. The machine delays its sleep until then, for 5 s at most.
  using Token = std::shared_ptr<void>;

  /// Each handler may be left out.
  struct Handlers {
    std::function<void(PowerCapabilities, Token)> capabilitiesChanged;
    /// A change of the screen calls one of these, and then `capabilitiesChanged` unless the machine sleeps.
    std::function<void()> displayWillSleep;
    std::function<void()> displayDidWake;
  };

  PowerEvents(SerialQueue queue, Handlers handlers);
  PowerEvents(PowerEvents&&) = default;
  PowerEvents& operator=(PowerEvents&&) = default;

  PowerCapabilities capabilities() const;

 private:
  class State;
  std::shared_ptr<State> state_;
};

}  // namespace platform
