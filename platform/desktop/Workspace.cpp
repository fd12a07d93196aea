/*
 * Turns an application identifier into a command from applications.json and starts it as a
 * separate process. Both public functions go through launch(), which reads the file anew for each
 * call, appends any further arguments, and then either spawns the command or records it on the
 * simulated desktop.
 */
#include "platform/desktop/Workspace.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cctype>
#include <csignal>
#include <thread>

#include "platform/desktop/SimulatedDesktop.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform::workspace {
namespace {

constexpr LogHandle workspaceLogger{"morvanesys.platform", "workspace"};

using Command = std::vector<std::string>;

Command commandOf(std::string_view identifier) {
  return readTrustedSettings(configurationDirectory() / "applications.json", [&](const Setting& file) {
    Command command;
    for (const auto& word : file[identifier].elements()) command.push_back(*word.required().text());
    // posix_spawn does not search PATH, so a relative name would depend on the working directory.
    // An empty command passes, and launch() reports it as a missing application.
    if (!command.empty() && !command.front().starts_with('/')) file[identifier].reject("an absolute path first");
    return command;
  });
}

/// Returns 0 or the host's error number. The application gets a session of its own and none of our blocked signals.
int spawn(Command command) {
  // These pointers lead into the strings of command, which must stay unchanged until the spawn.
  // The list has to end with a null pointer.
  std::vector<char*> arguments;
  for (auto& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  sigset_t noSignals;
  sigemptyset(&noSignals);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setsigmask(&attributes, &noSignals);
  // The empty mask takes effect only with the SETSIGMASK flag. Without it the child would inherit
  // the signals that the calling thread blocks.
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK);
  pid_t child = 0;
  // The error number is the return value and not errno. It may be ENOENT, for example, if the
  // program does not exist.
  const int error = posix_spawn(&child, arguments.front(), nullptr, &attributes, arguments.data(), environ);
  posix_spawnattr_destroy(&attributes);
  // A child for which nobody waits would stay in the table of processes.
  if (error == 0) std::thread{[child] { TEMP_FAILURE_RETRY(waitpid(child, nullptr, 0)); }}.detach();
  return error;
}

bool launch(std::string_view identifier, const Command& furtherArguments) {
  auto command = commandOf(identifier);
  if (command.empty()) {
    workspaceLogger.log("This machine has no application {}", identifier);
    return false;
  }
  command.insert(command.end(), furtherArguments.begin(), furtherArguments.end());
  if (World::current().isSimulated()) {
    SimulatedDesktop::of(Machine::current()).launched.push_back(command);
    return true;
  }
  const int error = spawn(command);
  if (error != 0)
    workspaceLogger.logError("Cannot start {}: {}", command.front(), std::generic_category().message(error));
  return error == 0;
}

}  // namespace

bool launchApplication(std::string_view identifier) { return launch(identifier, {}); }

bool openURL(const std::string& url, std::string_view applicationIdentifier) {
  // An empty string gives a null character here, which is no letter, so it is refused like "-e".
  // The cast is needed because isalpha is undefined for negative values.
  return std::isalpha(static_cast<unsigned char>(url[0])) && launch(applicationIdentifier, {url});
}

}  // namespace platform::workspace
