#include "platform/system/Directories.h"

#include <dlfcn.h>

#include "platform/base/Fatal.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

Path belowRoot(const Path& directory) {
  const auto root = Process::current().environment("MORVANE_ROOT").value_or("");
  return Path{root.empty() ? "/" : root} / directory;
}

bool isWritableOnlyByUs(const Path& path) {
  constexpr std::uint32_t writableByOthers = 0022;
  const auto status = Files::current().status(path);
  return status && (status->ownerID == 0 || status->ownerID == Process::current().identity().userID) &&
         (status->mode & writableByOthers) == 0;
}

}  // namespace

Path configurationDirectory() { return belowRoot("etc/morvanesys"); }
Path stateDirectory() { return belowRoot("var/lib/morvanesys"); }
Path runtimeDirectory() { return belowRoot("run/morvanesys"); }

Path libraryDirectory() {
  static constexpr char somethingOfThisLibrary = 0;
  Dl_info library{};
  if (dladdr(&somethingOfThisLibrary, &library) == 0) fatal("The platform library cannot find itself");
  return Path{library.dli_fname}.parent_path();
}

Path resourceDirectory() {
  const bool isMoved = Process::current().environment("MORVANE_ROOT") || World::current().isSimulated();
  return isMoved ? belowRoot("usr/share/morvane") : (libraryDirectory() / RESOURCES_FROM_LIBRARIES).lexically_normal();
}
Path managedProfileDirectory() { return belowRoot("etc/morvane/managed"); }

bool isTrustedFile(const Path& path) {
  try {
    const auto target = Files::current().canonical(path);
    return std::ranges::all_of(std::array{path.parent_path(), target.parent_path(), target}, isWritableOnlyByUs);
  } catch (const FileError&) {
    return false;
  }
}

}  // namespace platform
