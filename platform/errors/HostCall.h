#pragma once

#include <cerrno>
#include <string>
#include <system_error>

namespace platform {

/// Returns the result of a system call of the host. If the call failed, this throws a `std::system_error` that names
/// `subject` and the reason in `errno`.
inline int checked(long result, const std::string& subject) {
  if (result < 0) throw std::system_error{errno, std::generic_category(), subject};
  return static_cast<int>(result);
}

}  // namespace platform
