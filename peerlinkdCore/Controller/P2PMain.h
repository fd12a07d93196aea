#pragma once

#include "peerlinkdCore/Controller/P2PController.h"
#include "peerlinkdCore/Msgport/MsgportServer.h"
#include "platform/queue/SignalSource.h"

namespace peerlink {

/// The running daemon: the controller, the message server in front of it, and the shutdown. It belongs to the
/// peer-to-peer queue and lasts as long as the process.
class P2PMain {
 public:
  /// This is all that `main()` does. It enters the sandbox and returns; the daemon comes up on its queues once the
  /// radio is there. The process ends with status 1 when that fails, and with 0 after SIGTERM or SIGINT.
  static void launch();
  /// Gives the daemon of the current process, or null until it has come up.
  static P2PMain* current();

  /// Throws `std::system_error` when it cannot offer its service.
  explicit P2PMain(std::shared_ptr<InfrastructureWiFiDriver> driver);

  void start();

  P2PController& controller() { return controller_; }

 private:
  void handleTerminateSignal();

  P2PController controller_;
  MsgportServer msgportServer_;
  platform::SignalSource terminateSignalSource_;
  platform::SignalSource interruptedSignalSource_;
};

}  // namespace peerlink
