#pragma once

#include <string_view>

namespace platform {

/// One of the system's own shared libraries, loaded while the program runs. It is never unloaded, so what it has handed
/// out stays valid. Its code is the same for all processes of a simulation.
class SharedLibrary {
 public:
  /// Loads lib<name>.so from the folder in which the platform library is installed, and from nowhere else. A library
  /// that is missing, or that needs an undefined symbol, exports nothing.
  explicit SharedLibrary(std::string_view name);

  /// Returns the address of a symbol that the library exports with C linkage, or null.
  const void* find(const char* symbol) const;

 private:
  void* library_ = nullptr;
};

}  // namespace platform
