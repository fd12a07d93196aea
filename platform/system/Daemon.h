#pragma once

#include <string_view>

namespace platform {

/// Begins the `main()` of a daemon, which would otherwise start for any arguments and with any limits. `--help` and
/// `--version` print the program's name, its version and what it does, and end it. Any word but the daemon's own option
/// ends it with status 2. A program that may open too few files to serve its clients says so and ends.
void beginDaemon(int count, const char* const* arguments, std::string_view purpose, std::string_view option = {});

}  // namespace platform
