#include "platform/sandbox/UserDirectories.h"

#include <pwd.h>
#include <unistd.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"

namespace platform {
namespace {

Path userDirectory(const Path& base, std::string_view program) {
  auto directory = base / std::to_string(Process::current().identity().userID) / program;
  Files::current().makeDirectories(directory, Files::privateDirectory);
  return directory;
}

}  // namespace

std::uint32_t realUserID() { return World::current().isSimulated() ? Process::current().identity().userID : getuid(); }

std::optional<Path> passwordEntryHome() {
  if (World::current().isSimulated()) return "/";
  passwd entry{};
  passwd* found = nullptr;
  std::array<char, 16384> texts;
  const int error = getpwuid_r(realUserID(), &entry, texts.data(), texts.size(), &found);
  if (found && entry.pw_dir && *entry.pw_dir != '\0') return entry.pw_dir;
  setLastError(errorFromHost(error != 0 ? error : ENOENT));
  return std::nullopt;
}

Path userTemporaryDirectory(std::string_view program) { return userDirectory(runtimeDirectory() / "tmp", program); }
Path userCacheDirectory(std::string_view program) { return userDirectory(stateDirectory() / "cache", program); }

}  // namespace platform
