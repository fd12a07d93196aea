#include "radiostatd/Base/Log.h"

#include "platform/value/Value.h"

namespace radiostatd {

void logNestedDictionary(std::string_view prefix, const platform::Dictionary& dictionary, std::size_t indent) {
  constexpr auto level = platform::LogLevel::debug;
  if (!platform::LogHandle::isEnabled(level)) return;
  for (const auto& [key, value] : dictionary) {
    const auto* nested = value.get<platform::Dictionary>();
    plainLogger.write(level, fmt::format("{} {:{}}{} = {}", prefix, "", indent, key.description(),
                                         nested ? "" : value.description()));
    if (nested) logNestedDictionary(prefix, *nested, indent + 2);
  }
}

std::string trimTokenForLogging(std::string_view token) {
  constexpr std::size_t mostShown = 8;
  return fmt::format("...{}", token.substr(token.size() - std::min(mostShown, token.size() / 2)));
}

}  // namespace radiostatd
