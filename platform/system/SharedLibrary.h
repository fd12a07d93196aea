#pragma once

#include <string_view>

namespace platform {

/// One of the system's own shared libraries, loaded while the program runs. It is never unloaded, so what it has handed
/// out stays valid. Its code is the same for all processes of a simulation.
class SharedLibrary {
 public:
  /// Loads lib<name>.so from the folder that this layer is installed in, and from nowhere else. One that is missing, or
  /// needs a symbol that nobody has, exports nothing.
  explicit SharedLibrary(std::string_view name);

  /// The address of what it exports with C linkage; null when there is no such thing.
  const void* find(const char* symbol) const;

 private:
  void* library_ = nullptr;
};

}  // namespace platform
