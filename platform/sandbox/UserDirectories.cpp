/*
 * Finds the directories that depend on the user and creates the temporary and cache directories it
 * returns. In a simulated world the user comes from the process's identity and the home is fixed,
 * otherwise the real user ID and the host's accounts decide.
 */
#include "platform/sandbox/UserDirectories.h"

#include <unistd.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Users.h"

namespace platform {
namespace {

// For user 501 and the program "mail", the cache is cache/501/mail below the state directory, so
// neither users nor programs share one.
Path userDirectory(const Path& base, std::string_view program) {
  auto directory = base / std::to_string(Process::current().identity().userID) / program;
  Files::current().makeDirectories(directory, Files::privateDirectory);
  return directory;
}

}  // namespace

std::uint32_t realUserID() { return World::current().isSimulated() ? Process::current().identity().userID : getuid(); }

std::optional<Path> passwordEntryHome() {
  if (World::current().isSimulated()) return "/";
  const auto account = hostAccount(realUserID());
  if (account && !account->home.empty()) return account->home;
  // The account was found, so the missing home needs an error of its own.
  if (account) setLastError(errors::noSuchEntry);
  return std::nullopt;
}

Path userTemporaryDirectory(std::string_view program) { return userDirectory(runtimeDirectory() / "tmp", program); }
Path userCacheDirectory(std::string_view program) { return userDirectory(stateDirectory() / "cache", program); }

Path sharedTemporaryDirectory() {
  // From /var/lib/name the two steps up lead to /var/tmp. The dots are removed from the text
  // alone, without following symbolic links.
  auto directory = (machineStateDirectory() / "../../tmp").lexically_normal();
  Files::current().makeDirectories(directory);
  return directory;
}

}  // namespace platform
