/*
 * Brings the daemon from the start of its process to a running engine, in an order that matters:
 * the user's directories are resolved, the persistence directory is created, the sandbox is
 * entered with the resolved paths, and then the engine is built. An unresolved directory, a
 * refused sandbox or a runtime_error from the engine ends the process, while a persistence
 * directory that cannot be created is only logged. Once the program runs, a launch notice makes it
 * hold a transaction for a limited time.
 */
#include "radiostatd/Engine/Launch.h"

#include "platform/msgport/Peer.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Process.h"
#include "platform/sandbox/Sandbox.h"
#include "platform/sandbox/UserDirectories.h"
#include "platform/system/ActivityTransaction.h"
#include "radiostatd/Engine/RSEngine.h"

namespace radiostatd {
namespace {

/// The notices with which the system's services announce that they are about to need the daemon.
constexpr std::string_view launchEvents[] = {"morvanesys.noticehub.matching", "morvanesys.telem.launch.wifi"};
constexpr auto holdAfterLaunchEvent = 30s;

/// The program's directories, as canonical paths. None, with the reason in the log, when one cannot be had.
std::optional<SandboxParameters> userDirectories() {
  constexpr std::string_view program = "radiostatd";
  std::optional<Path> home = Process::current().environment("HOME");
  if (!home) {
    logger.logDebug("$HOME not set, falling back to using getpwuid");
    home = passwordEntryHome();
  }
  if (!home) {
    logger.logError("failed to get passwd entry for uid {}", realUserID());
    return std::nullopt;
  }
  // Tells the handler below which of the three directories was being resolved, so it must be set
  // before the call that can throw.
  std::string_view sought = "user's home";
  try {
    auto& files = Files::current();
    SandboxParameters directories{.home = files.canonical(*home)};
    sought = "temporary";
    directories.temporaryDirectory = files.canonical(userTemporaryDirectory(program));
    sought = "cache";
    directories.cacheDirectory = files.canonical(userCacheDirectory(program));
    return directories;
  } catch (const FileError& error) {
    logger.logError("failed to resolve {} directory: {}", sought, error.what());
    return std::nullopt;
  }
}

/// What the program holds for as long as it runs.
class Program {
 public:
  explicit Program(const Path& persistenceDirectory) : engine_{persistenceDirectory} {
    for (const auto event : launchEvents) {
      launchObservers_.emplace_back(event, mainQueue_, [this, event] { holdTransaction(event); });
    }
  }

 private:
  /// A second event during the hold does not extend it.
  void holdTransaction(std::string_view event) {
    logger.log("Wake notify received ({}), staying dirty (holding a transaction) for {} seconds", event,
               holdAfterLaunchEvent.count());
    // Returning here leaves the running timer alone: with events at 0 s and 14 s, the hold still
    // ends at 30 s.
    if (keepAlive_) return;
    keepAlive_.emplace("morvanesys.radiostat.keepalive");
    holdExpiry_ = {holdAfterLaunchEvent, mainQueue_, [this] {
                     logger.log("Transaction hold expired");
                     keepAlive_.reset();
                   }};
  }

  // Members are built in this order and destroyed in reverse. The queue therefore exists before
  // the observers and the timer that use it, and the timer goes before the transaction that its
  // callback resets.
  const SerialQueue mainQueue_{"morvanesys.radiostatd.main"};
  RSEngine engine_;
  std::vector<NoticeObserver> launchObservers_;
  std::optional<ActivityTransaction> keepAlive_;
  Timer holdExpiry_;
};

}  // namespace

void launch() {
  auto& process = Process::current();
  msgport::prepareForSandbox();
  const auto directories = userDirectories();
  if (!directories) process.exit(EXIT_FAILURE);

  const auto persistenceDirectory = PersistenceFile::directoryIn(directories->home);
  try {
    // The sandbox can allow only a directory that exists.
    Files::current().makeDirectories(persistenceDirectory, Files::privateDirectory);
  } catch (const FileError& error) {
    logger.logError("Failed to create directory for persistence file: {}", error.what());
  }
  if (const auto failure = enterSandbox(daemonIdentifier, *directories)) {
    logger.logError("Failed to enter sandbox: {}", *failure);
    process.exit(EXIT_FAILURE);
  }
  logger.log("STARTUP ({}) isSandboxed: {}", process.identity().processID, isSandboxed() ? "YES" : "NO");

  try {
    // The process takes a share in the program, which would otherwise be destroyed as soon as this
    // statement ends.
    process.keep(std::make_shared<Program>(persistenceDirectory));
  } catch (const std::runtime_error& error) {
    logger.logError("FAILED to initialize! {}", error.what());
    process.exit(EXIT_FAILURE);
  }
}

}  // namespace radiostatd
