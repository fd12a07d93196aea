/*
 * Brings the daemon up and takes it down again. Launching enters the sandbox, then waits on the
 * peer-to-peer queue until the radio's infrastructure interface appears; only then are the driver,
 * the controller and the message server made. Starting installs the signal handlers, queues the
 * cleanup of both links and opens the server. A terminate or interrupt signal passes from the
 * peer-to-peer queue to the Fennel queue, then to the NAN queue, and back to end the process.
 */
#include "peerlinkdCore/Controller/P2PMain.h"

#include <system_error>

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "PeerFabric/Preferences/SystemPreferences.h"
#include "PeerFabric/Sandbox/Sandbox.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/Controller/RequestDispatcher.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "platform/drvbus/Registry.h"
#include "platform/queue/Process.h"

namespace peerlink {
namespace {

using platform::Process;

constexpr auto startLogger = loggerFor(LogCategory::initialization);
constexpr std::string_view sandboxProfile = "morvanesys.peerlinkd";

/// Waits for the radio's infrastructure interface, then brings the daemon up and holds it.
class Launcher {
 public:
  P2PMain* main() { return main_ ? &*main_ : nullptr; }

  void waitForRadio() {
    namespace drvbus = platform::drvbus;
    // The callback only queues the work. This function is itself running on that queue, so
    // `watch_` is set before the work looks at it.
    const auto matched = [this](const drvbus::Service&) { p2pMain().async([this] { addedWiFiInterface(); }); };
    auto [watch, existing] = drvbus::Registry::current().watch(
        {.key = drvbus::keys::interfaceRole, .value = std::string{drvbus::roles::infrastructure}}, matched, {});
    watch_ = std::move(watch);
    // An interface that was there already is handled at once, and a match that is also reported is
    // dropped by the check on `watch_`.
    if (!existing.empty()) return addedWiFiInterface();
    startLogger.log("Waiting for the radio's infrastructure interface");
  }

 private:
  void addedWiFiInterface() {
    // Taking the watch out both ends it and marks the start as done, so `main_` is made and
    // started only once.
    if (!std::exchange(watch_, nullptr)) return;  // A second match was already on its way.
    if (!makeMain()) {
      startLogger.logError("P2PMain initialization failed");
      Process::current().exit(EXIT_FAILURE);
    }
    main_->start();
  }

  // Gives false when there is no device, no driver, or when construction throws a system error. In
  // the last case `main_` stays empty.
  bool makeMain() {
    const auto device = MorvaneDevice::make();
    auto driver = device ? makeInfrastructureDriver<WlanCtlDriver>(device) : nullptr;
    if (!driver) return false;
    try {
      main_.emplace(std::move(driver));
    } catch (const std::system_error& error) {
      startLogger.logError("Cannot offer the service {}: {}", hopkit::peerlinkServiceName, error.what());
    }
    return main_.has_value();
  }

  platform::drvbus::Registry::Watch watch_;
  std::optional<P2PMain> main_;
};

}  // namespace

void P2PMain::launch() {
  // This has to come before the sandbox is entered.
  platform::msgport::prepareForSandbox();
  if (!Sandbox::enter(sandboxProfile) || !Sandbox::check()) Process::current().exit(EXIT_FAILURE);
  startLogger.log("Peerlink version: Peerlink-{} {} {}", PEERLINK_VERSION, __DATE__, __TIME__);

  const auto launcher = std::make_shared<Launcher>();
  Process::current().keep(launcher);
  // The process keeps the launcher alive through `keep`; this weak entry only lets `current` find
  // it.
  Process::current().the<std::weak_ptr<Launcher>>() = launcher;
  p2pMain().async([launcher] { launcher->waitForRadio(); });
}

// Gives null until the radio has appeared and `P2PMain` is built, so callers must allow for that.
P2PMain* P2PMain::current() {
  const auto launcher = Process::current().the<std::weak_ptr<Launcher>>().lock();
  return launcher ? launcher->main() : nullptr;
}

P2PMain::P2PMain(std::shared_ptr<InfrastructureWiFiDriver> driver)
    : controller_{std::move(driver), Preferences{makeDaemonPreferencesStorage()}},
      msgportServer_{[this](const auto& session) { RequestDispatcher::accept(controller_, session); }} {
  p2pMain().assertCurrent();
}

void P2PMain::start() {
  controller_.components().preferences.logMistakes();
  terminateSignalSource_ = {platform::Signal::terminate, p2pMain(), [this] { handleTerminateSignal(); }};
  interruptedSignalSource_ = {platform::Signal::interrupt, p2pMain(), [this] { handleTerminateSignal(); }};
  // Both cleanups are queued before the server starts, so they come ahead of the work that
  // clients' requests put on these queues.
  nanMain().async([this] { controller_.startNAN(); });
  fennelMain().async([this] { controller_.endAbandonedFennelServices(); });
  msgportServer_.start();
}

/// Each step comes after the work that the one before it has left on the queues. Clients are still served meanwhile, so
/// NAN goes off last, and its queue then waits for the end. Otherwise they would switch it on again.
void P2PMain::handleTerminateSignal() {
  startLogger.log("Received a terminate signal, will disable all interfaces");
  controller_.activityCoordinator().deactivateAllActivities();
  fennelMain().async([this] {
    // Asking makes the interface if there is none yet. It gives null when the preferences forbid
    // the link or the radio refuses, and the shutdown then goes on to NAN.
    if (auto* fennel = controller_.fennelInterface()) fennel->shutDown();
    nanMain().async([this] {
      if (auto* nan = controller_.nanInterface()) nan->setState(NANState::disabled);
      p2pMain().runAndWait([] { Process::current().exit(EXIT_SUCCESS); });
    });
  });
}

}  // namespace peerlink
