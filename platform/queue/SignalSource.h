#pragma once

#include "platform/queue/SerialQueue.h"

namespace platform {

enum class Signal { interrupt = 2, user1 = 10, terminate = 15 };

/// Turns a signal to the current process into calls of a handler on a queue. Without a source the signal ends the
/// process. Once the source is destroyed on its queue, the handler is never called again. A closed terminal (SIGHUP)
/// counts as `terminate`, unless the program was started to outlast it, as `nohup` does.
class SignalSource {
 public:
  SignalSource() = default;
  SignalSource(Signal signal, const SerialQueue& queue, Task handler);

  SignalSource(SignalSource&&) = default;
  SignalSource& operator=(SignalSource&&) = default;

  /// Signals a simulated process.
  static void send(Signal signal, Process& process);

 private:
  struct Catcher;
  struct Catchers;
  std::shared_ptr<Catcher> catcher_;
};

}  // namespace platform
