/*
 * Tells a handler when logind announces sleep and when the machine is awake again. An inhibitor is
 * requested at the start and after each wake, and is passed to the handler with the news of sleep.
 * From then on the handler's side decides when it is released, and logind waits for that up to its
 * own time limit.
 */
#include <fcntl.h>

#include "platform/desktop/Bus.h"
#include "platform/desktop/SleepHandler.h"
#include "platform/files/Descriptor.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

constexpr LogHandle loginLogger{"morvanesys.platform", "power"};

constexpr char loginInterface[] = "org.freedesktop.login1.Manager";
constexpr char sleepMatchRule[] = "type='signal',sender='org.freedesktop.login1',member='PrepareForSleep'";

/// While the machine is awake, this object holds a delay inhibitor: a descriptor whose closing logind awaits before it
/// lets the machine sleep.
class LoginManager {
 public:
  LoginManager(SerialQueue queue, SleepHandler handler)
      : handler_{std::move(handler)},
        bus_{std::make_shared<Bus>(
            Bus::Kind::system, std::move(queue),
            Bus::Subscription{.matchRules = {sleepMatchRule},
                              .signal = [this](const BusMessage& signal) { handleSignal(signal); },
                              .connectionLost =
                                  [this] {
                                    loginLogger.logError("Sleep will go unnoticed: the system bus is lost");
                                    // Without the bus no announcement can arrive that would pass
                                    // the inhibitor on, so keeping it would hold up each sleep for
                                    // nothing.
                                    inhibitor_.reset();
                                  }})} {
    takeInhibitor();
  }

 private:
  void takeInhibitor() {
    const auto arguments = [](BusMessage& call) {
      call.append("ssss", "sleep", Process::current().name().c_str(), "Wi-Fi prepares for sleep", "delay");
    };
    bus_->call({"org.freedesktop.login1", "/org/freedesktop/login1", loginInterface}, "Inhibit", arguments,
               [this](const Bus::Answer& answer) {
                 const auto* reply = std::get_if<BusMessage>(&answer);
                 if (!reply) return loginLogger.log("Going on without logind: {}", std::get<std::string>(answer));
                 // The answer may come after sleep has been announced. It is then not kept, and
                 // the descriptor is closed along with the message.
                 if (int descriptor = -1; !isSleeping_ && reply->read("h", descriptor)) {
                   // The descriptor belongs to the message, so a duplicate is needed to outlast
                   // it. Close-on-exec keeps it out of programs started later, whose copies would
                   // go on delaying sleep.
                   inhibitor_ = std::make_shared<Descriptor>(fcntl(descriptor, F_DUPFD_CLOEXEC, 0));
                 }
               });
  }

  /// logind broadcasts, and the bus checks the sender of a broadcast against the match rule. Any other signal is
  /// forged.
  void handleSignal(const BusMessage& signal) {
    // sd-bus stores a boolean of type "b" in an int, so a bool would be too small here.
    int isSleeping = 0;
    if (!signal.isBroadcast() || !signal.isSignal(loginInterface, "PrepareForSleep")) return;
    if (!signal.read("b", isSleeping)) return;
    isSleeping_ = isSleeping != 0;
    if (!isSleeping_) takeInhibitor();
    // Leaves no reference here, so the descriptor closes as soon as the handler's side lets go. If
    // no inhibitor has been granted yet, the handler gets a null pointer.
    handler_(isSleeping_, std::exchange(inhibitor_, nullptr));
  }

  const SleepHandler handler_;
  const std::shared_ptr<Bus> bus_;
  // Although the type is void, the shared pointer remembers how to destroy the Descriptor, which
  // closes it.
  std::shared_ptr<void> inhibitor_;
  bool isSleeping_ = false;
};

}  // namespace

std::shared_ptr<void> observeLogind(SerialQueue queue, SleepHandler handler) {
  return std::make_shared<LoginManager>(std::move(queue), std::move(handler));
}

}  // namespace platform
