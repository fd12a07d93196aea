#include "platform/system/Directories.h"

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
Path resourceDirectory() { return belowRoot("usr/share/morvane"); }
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
