#pragma once

#include <source_location>
#include <string_view>

namespace platform {

/// Ends the process over a programming error. Nothing that comes from outside may lead here.
[[noreturn]] void fatal(std::string_view message, std::source_location where = std::source_location::current());

}  // namespace platform
