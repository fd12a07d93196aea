#pragma once

#include <string_view>

namespace platform {

/// Serves `--help` and `--version`: prints the program's name, its version and what it does, and ends it. A daemon
/// calls this first, because it would start for any arguments.
void answerUsageQuestion(int count, const char* const* arguments, std::string_view purpose);

}  // namespace platform
