/*
 * Prints the message with the file and line of the caller to stderr, then aborts the process.
 */
#include "platform/base/Fatal.h"

#include <cstdlib>

#include <fmt/core.h>

namespace platform {

void fatal(std::string_view message, std::source_location where) {
  fmt::print(stderr, "Fatal error: {} [{}:{}]\n", message, where.file_name(), where.line());
  std::abort();
}

}  // namespace platform
