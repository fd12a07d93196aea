/*
 * Demangles a type name and keeps its last part, cutting template arguments off first because they
 * may hold colons of their own.
 */
#include "platform/base/TextForm.h"

#include <boost/core/demangle.hpp>

namespace platform {

std::string shortTypeName(const std::type_info& type) {
  auto name = boost::core::demangle(type.name());
  name = name.substr(0, name.find('<'));
  return name.substr(name.rfind(':') + 1);
}

}  // namespace platform
