#include "radiostatd/Base/Log.h"

#include "platform/log/FunctionName.h"
#include "platform/value/Value.h"

namespace radiostatd {

void Logger::write(platform::LogLevel level, const std::source_location& where, fmt::string_view format,
                   fmt::format_args arguments) const {
  if (!handle_.isEnabled(level)) return;
  const auto function = platform::shortFunctionName(where.function_name(), "radiostatd::");
  handle_.write(level, fmt::format("{}::{}:{}", function, where.line(), fmt::vformat(format, arguments)), where);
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
