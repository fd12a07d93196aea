#include "zevovaze/Agent/Launch.h"

#include <algorithm>

#include "WlanCtl/Morvane80211Logging.h"
#include "frameworks/wavekit/Functions.h"
#include "platform/queue/Process.h"
#include "platform/queue/SignalSource.h"
#include "platform/system/Directories.h"
#include "zevovaze/Agent/RdZevovaze.h"

namespace zevovaze {
namespace {

[[noreturn]] void exitWith(int status) {
  logger.log("Terminating zevovaze...");
  Process::current().exit(status);
}

const char* environmentName(bool isRescueimage) { return isRescueimage ? "Rescueimage" : "non-Rescueimage"; }

/// What the program holds for as long as it runs.
class Program {
 public:
  Program(const SerialQueue& queue, bool isRescueimage)
      : queue_{queue},
        agent_{queue, isRescueimage},
        terminateSignal_{Signal::terminate, queue, [this] { end(); }},
        interruptSignal_{Signal::interrupt, queue, [this] { end(); }} {
    logger.log("Preparing to run zevovaze...");
    agent_.activate();
  }

 private:
  void end() {
    if (std::exchange(isEnding_, true)) return;
    constexpr auto timeToStore = 3s;
    Timer::scheduleOneShot(timeToStore, queue_, [] { exitWith(EXIT_SUCCESS); });
    agent_.invalidate([] { exitWith(EXIT_SUCCESS); });
  }

  const SerialQueue queue_;
  RdZevovaze agent_;
  const SignalSource terminateSignal_;
  const SignalSource interruptSignal_;
  bool isEnding_ = false;
};

}  // namespace

void launch(const std::vector<std::string>& arguments) {
  if (nrv_init("zevovaze", "per-user agent") != 0) {
    systemLog.logError("FAILED to initialize Wi-Fi logging for zevovaze");
    exitWith(EXIT_FAILURE);
  }
  const bool isRescueimage = RdIsInstallEnvironment();
  if (isRescueimage != (std::ranges::count(arguments, "-Rescueimage") > 0)) {
    systemLog.logError("Attempting to launch {} zevovaze in {}, exiting", environmentName(!isRescueimage),
                       environmentName(isRescueimage));
    exitWith(EXIT_FAILURE);
  }
  const auto& identity = Process::current().identity();
  logger.log("zevovaze launched [uid={}, gid={} isRescueimage={}]", identity.userID, identity.groupID,
             isRescueimage ? "yes" : "no");

  const SerialQueue queue{"morvanesys.zevovaze"};
  queue.async([queue, isRescueimage] {
    try {
      useUserDirectories();
      Process::current().keep(std::make_shared<Program>(queue, isRescueimage));
    } catch (const std::runtime_error& error) {
      logger.log("Failed initializing zevovaze!");
      systemLog.logError("FAILED to initialize RdZevovaze: {}", error.what());
      exitWith(EXIT_FAILURE);
    }
  });
}

}  // namespace zevovaze
