/*
 * Vets the command line and the limit on open files, and returns only if the daemon may go on.
 */
#include "platform/system/Daemon.h"

#include <sys/resource.h>

#include <filesystem>
#include <span>

#include <fmt/core.h>

namespace platform {

void beginDaemon(int count, const char* const* arguments, std::string_view purpose, std::string_view option) {
  // `count` must be at least 1, because the first word is taken as the program's name.
  const std::span words{arguments, static_cast<std::size_t>(count)};
  const auto name = std::filesystem::path{words.front()}.filename().string();
  for (const std::string_view word : words.subspan(1)) {
    if (word == "--help" || word == "--version") {
      fmt::print("{} {}: {}\n", name, PEERLINK_VERSION, purpose);
      std::exit(EXIT_SUCCESS);
    }
    // `option` is empty for a daemon that has none. Without the first test, an empty argument
    // would match it and pass.
    if (word.empty() || word != option) {
      fmt::print(stderr, "usage: {} [--help | --version]\n", name);
      std::exit(2);
    }
  }

  // A daemon has some sixty files open before its first client.
  constexpr rlim_t fewestFiles = 128;
  rlimit files{};
  // Looks at the soft limit, the one in force: 64 ends the program, 128 passes. If the limit
  // cannot be read, the daemon starts anyway.
  if (getrlimit(RLIMIT_NOFILE, &files) == 0 && files.rlim_cur < fewestFiles) {
    fmt::print(stderr, "{} cannot start: it may have only {} files open at a time (ulimit -n), and needs {}\n", name,
               files.rlim_cur, fewestFiles);
    std::exit(EXIT_FAILURE);
  }
}

}  // namespace platform
