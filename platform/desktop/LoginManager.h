#pragma once

#include "platform/desktop/Bus.h"
#include "platform/desktop/SleepHandler.h"

namespace platform {

/// Hears of sleep from logind, on the system bus. While the machine is awake it holds a delay inhibitor: a descriptor
/// whose closing logind awaits before it lets the machine sleep. Make and destroy the object on its queue.
class LoginManager {
 public:
  LoginManager(SerialQueue queue, SleepHandler handler);
  LoginManager(const LoginManager&) = delete;

 private:
  void takeInhibitor();
  void handleSignal(const BusMessage& signal);

  const SleepHandler handler_;
  const std::shared_ptr<Bus> bus_;
  std::shared_ptr<void> inhibitor_;
  bool isSleeping_ = false;
};

}  // namespace platform
