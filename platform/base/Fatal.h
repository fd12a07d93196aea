#pragma once

#include <source_location>
#include <string_view>

namespace platform {

/// Aborts the process because of a programming error. Input from outside must never lead here.
[[noreturn]] void fatal(std::string_view message, std::source_location where = std::source_location::current());

}  // namespace platform
