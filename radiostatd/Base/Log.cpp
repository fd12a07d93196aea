#include "radiostatd/Base/Log.h"

#include "platform/value/Value.h"

namespace radiostatd {
namespace {

/// "void radiostatd::Registrations::purge(radiostat::GroupType)" becomes "Registrations::purge".
std::string_view shortFunctionName(std::string_view signature) {
  constexpr std::string_view enclosingScopes[] = {"radiostatd::", "{anonymous}::", "(anonymous namespace)::"};
  auto end = signature.find('(');
  while (end != signature.npos && signature.substr(end).starts_with("(anonymous")) end = signature.find('(', end + 1);
  auto name = signature.substr(0, end);
  for (const auto scope : enclosingScopes) {
    if (const auto found = name.rfind(scope); found != name.npos) name.remove_prefix(found + scope.size());
  }
  return name.substr(name.rfind(' ') + 1);
}

}  // namespace

void Logger::write(platform::LogLevel level, const std::source_location& where, fmt::string_view format,
                   fmt::format_args arguments) const {
  if (!handle_.isEnabled(level)) return;
  handle_.write(
      level,
      fmt::format("{}::{}:{}", shortFunctionName(where.function_name()), where.line(), fmt::vformat(format, arguments)),
      where);
}

void Logger::logNestedDictionary(platform::LogLevel level, std::string_view prefix,
                                 const platform::Dictionary& dictionary, std::size_t indent,
                                 std::source_location where) const {
  if (!handle_.isEnabled(level)) return;
  for (const auto& [key, value] : dictionary) {
    const auto* nested = value.get<platform::Dictionary>();
    handle_.write(
        level, fmt::format("{} {:{}}{} = {}", prefix, "", indent, key.description(), nested ? "" : value.description()),
        where);
    if (nested) logNestedDictionary(level, prefix, *nested, indent + 2, where);
  }
}

std::string trimTokenForLogging(std::string_view token) {
  constexpr std::size_t mostShown = 8;
  return fmt::format("...{}", token.substr(token.size() - std::min(mostShown, token.size() / 2)));
}

}  // namespace radiostatd
