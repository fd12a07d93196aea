/*
 * Loads a library from the platform's own folder and looks up symbols in it.
 */
#include "platform/system/SharedLibrary.h"

#include <dlfcn.h>

#include "platform/system/Directories.h"

namespace platform {

SharedLibrary::SharedLibrary(std::string_view name) {
  const auto path = libraryDirectory() / ("lib" + std::string{name} + LIBRARY_SUFFIX);
  // RTLD_NOW makes an undefined symbol fail here and not at its first use. The handle is then
  // null, which `find` checks.
  library_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
}

const void* SharedLibrary::find(const char* symbol) const {
  return library_ != nullptr ? dlsym(library_, symbol) : nullptr;
}

}  // namespace platform
