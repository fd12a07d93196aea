#pragma once

#include <stdexcept>

namespace platform::crypto {

/// The crypto library ran out of memory or was called wrongly. Bad input never causes it, so only a caller that can
/// refuse a request catches it.
struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};

}  // namespace platform::crypto
