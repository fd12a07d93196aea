#pragma once

#include <string_view>

namespace platform {

/// With the scope "radiostatd::", "void radiostatd::Registrations::purge(radiostat::GroupType)" becomes
/// "Registrations::purge". A lambda gets the name of the function that it stands in.
inline std::string_view shortFunctionName(std::string_view signature, std::string_view programScope) {
  const std::string_view enclosingScopes[] = {programScope, "{anonymous}::", "(anonymous namespace)::"};
  auto end = signature.find('(');
  while (end != signature.npos && signature.substr(end).starts_with("(anonymous")) end = signature.find('(', end + 1);
  auto name = signature.substr(0, end);
  for (const auto scope : enclosingScopes) {
    if (const auto found = name.rfind(scope); found != name.npos) name.remove_prefix(found + scope.size());
  }
  return name.substr(name.rfind(' ') + 1);
}

}  // namespace platform
