#pragma once

#include "frameworks/wavekit/RdWiFiClient.h"
#include "frameworks/wavekit/UIProxy.h"
#include "frameworks/wavepanes/Texts.h"
#include "platform/desktop/Authorization.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Timer.h"
#include "zevovaze/Base/Log.h"

namespace platform {
class UserDefaults;
}

/// The per-user radio agent. It is written in the terms of the platform and of the radio framework.
namespace zevovaze {

using namespace platform;
using namespace wavekit;
using wavepanes::localized;

inline constexpr char diagnosticsApplication[] = "morvanesys.wifi.diagnostics";

/// What all subjects of the agent share. The agent lasts until its process's queues have stopped, so a subject's
/// handlers may hold `this`.
struct Context {
  /// All state belongs to the thread of this queue, and nothing on that thread blocks. Subjects call each other
  /// directly.
  const SerialQueue queue;
  /// Calls of the credential store and reads and writes of files block, so they run here, in order.
  const SerialQueue blockingQueue;
  /// Makes all changes of the user's secrets, on `blockingQueue`.
  const std::unique_ptr<wifiCredstore::Writer> secrets = std::make_unique<wifiCredstore::Writer>(blockingQueue);
  RdWiFiClient& wifi;
  UserDefaults& defaults;
  const bool isRescueimage;  ///< The agent runs in the installer or recovery environment.

  /// Tells whether the radio daemon lets the agent's user join and leave networks.
  bool mayJoin() const {
    return !wifi.interface().requiresAdministrator() || authorization::isAdministrator(currentUserID());
  }

  /// Runs `work` on `blockingQueue`, and then `done` with its result on `queue`.
  void runBlocking(auto work, auto done) const {
    blockingQueue.async([queue = queue, work = std::move(work), done = std::move(done)]() mutable {
      queue.async([result = work(), done = std::move(done)]() mutable { done(std::move(result)); });
    });
  }
};

}  // namespace zevovaze
