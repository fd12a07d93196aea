/*
 * Works out where the directories of the programs lie. Machine-wide paths go through `belowRoot`,
 * so that MORVANE_ROOT moves them together, while per-user paths prefer the variables of the
 * desktop session. `useUserDirectories` sets a flag of the process that redirects the state and
 * lock directories, so it has to be called before either is used.
 */
#include "platform/system/Directories.h"

#include <dlfcn.h>

#include "platform/base/Fatal.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Users.h"

namespace platform {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "directories"};

Path belowRoot(const Path& directory) {
  const auto root = Process::current().environment("MORVANE_ROOT").value_or("");
  // `directory` must be relative, since joining an absolute path would discard the root. With the
  // root /tmp/x, etc/morvanesys becomes /tmp/x/etc/morvanesys.
  return Path{root.empty() ? "/" : root} / directory;
}

bool isRootMoved() { return Process::current().environment("MORVANE_ROOT") || World::current().isSimulated(); }

/// An XDG variable whose path is not absolute counts as unset, as it does for other desktop programs.
std::optional<Path> directoryNamedBy(std::string_view variable) {
  const auto path = Process::current().environment(variable);
  // With a moved root, the session's variables would lead back out of it, so they are ignored.
  if (isRootMoved() || !path || !path->starts_with('/')) return std::nullopt;
  return *path;
}

struct DirectoryChoice {
  std::atomic<bool> isPerUser = false;
};

std::atomic<bool>& usesUserDirectories() { return Process::current().the<DirectoryChoice>().isPerUser; }

Path userStateDirectory() {
  return directoryNamedBy("XDG_STATE_HOME").value_or(homeDirectory() / ".local/state") / "morvanesys";
}

bool isWritableOnlyByUs(const Path& path) {
  // The write bits of the group and of others, in octal: mode 0644 passes, 0664 does not.
  constexpr std::uint32_t writableByOthers = 0022;
  const auto status = Files::current().status(path);
  return status && (status->ownerID == 0 || status->ownerID == Process::current().identity().userID) &&
         (status->mode & writableByOthers) == 0;
}

}  // namespace

Path configurationDirectory() { return belowRoot("etc/morvanesys"); }
Path stateDirectory() { return usesUserDirectories() ? userStateDirectory() : machineStateDirectory(); }
Path runtimeDirectory() { return belowRoot("run/morvanesys"); }

void useUserDirectories() {
  // Set first, because `stateDirectory` below already depends on it. It stays set even if the
  // directory cannot be made.
  usesUserDirectories() = true;
  try {
    Files::current().makeDirectories(stateDirectory(), Files::privateDirectory);
  } catch (const FileError& error) {
    logger.logError("Cannot make the directory for this user's state: {}", error.what());
  }
}

Path machineStateDirectory() { return belowRoot("var/lib/morvanesys"); }
Path lockDirectory() { return usesUserDirectories() ? userRuntimeDirectory(currentUserID()) : runtimeDirectory(); }

Path userRuntimeDirectory(std::uint32_t userID) {
  // XDG_RUNTIME_DIR describes the current user only. For any other, say 1000, the path is
  // run/user/1000/morvanesys below the root.
  const auto named = userID == currentUserID() ? directoryNamedBy("XDG_RUNTIME_DIR") : std::nullopt;
  return named.value_or(belowRoot("run/user") / std::to_string(userID)) / "morvanesys";
}

Path homeDirectory() {
  if (const auto named = directoryNamedBy("HOME")) return *named;
  // The host's account would name a home outside a moved root, so there the user's number names
  // the folder instead.
  const auto account = isRootMoved() ? std::nullopt : hostAccount(currentUserID());
  return account ? Path{account->home} : belowRoot("home") / std::to_string(currentUserID());
}

Path libraryDirectory() {
  // Its address lies within this library, so `dladdr` finds the library's file and not that of the
  // program which loaded it.
  static constexpr char somethingOfThisLibrary = 0;
  Dl_info library{};
  if (dladdr(&somethingOfThisLibrary, &library) == 0) fatal("The platform library cannot find itself");
  return Path{library.dli_fname}.parent_path();
}

Path resourceDirectory() {
  return isRootMoved() ? belowRoot("usr/share/morvane")
                       : (libraryDirectory() / RESOURCES_FROM_LIBRARIES).lexically_normal();
}
Path managedProfileDirectory() { return belowRoot("etc/morvane/managed"); }

bool isTrustedFile(const Path& path) {
  try {
    const auto target = Files::current().canonical(path);
    // If `path` is a symbolic link, its target may lie in another folder. Both folders count as
    // well as the target, because whoever can write to a folder can replace what is in it.
    return std::ranges::all_of(std::array{path.parent_path(), target.parent_path(), target}, isWritableOnlyByUs);
  } catch (const FileError&) {
    // A path that cannot be resolved gets the same answer as one that others may write to.
    return false;
  }
}

}  // namespace platform
