#include "platform/system/SharedLibrary.h"

#include <dlfcn.h>

#include <filesystem>

namespace platform {

SharedLibrary::SharedLibrary(std::string_view name) {
  static constexpr char somethingOfThisLayer = 0;
  Dl_info layer{};
  if (dladdr(&somethingOfThisLayer, &layer) == 0) return;
  const auto path = std::filesystem::path{layer.dli_fname}.replace_filename("lib" + std::string{name} + LIBRARY_SUFFIX);
  library_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
}

const void* SharedLibrary::find(const char* symbol) const {
  return library_ != nullptr ? dlsym(library_, symbol) : nullptr;
}

}  // namespace platform
