#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"

#include <algorithm>
#include <locale>

#include <fmt/format.h>

#include "platform/errors/ErrorNumber.h"

namespace hopkit {
namespace {

/// A user reads the localization in a notice, so a client must not be able to write a message of its own into it.
bool isLanguageTag(std::string_view text) {
  constexpr std::size_t longestTag = 16;
  const auto mayBeInTag = [](char c) { return c == '-' || c == '_' || std::isalnum(c, std::locale::classic()); };
  return text.size() <= longestTag && std::ranges::all_of(text, mayBeInTag);
}

}  // namespace

platform::ErrorObject FennelTrafficRegistrationConfiguration::localizedErrorForConflict(
    std::string_view existingService, std::string_view newService, std::string_view localDeviceName,
    std::string_view localization) {
  if (!isLanguageTag(localization)) localization = "";
  const bool isEnglish = localization.empty() || localization.substr(0, localization.find_first_of("-_")) == "en";
  const auto missingTranslation = isEnglish ? "" : fmt::format(" (no translation for {})", localization);
  const auto device = localDeviceName.empty() ? "This device" : localDeviceName;
  return {.domain = std::string{conflictErrorDomain},
          .code = platform::errors::busy,
          .description = fmt::format("Cannot start {}{}", newService, missingTranslation),
          .failureReason = fmt::format("{} is already using {}.", device, existingService),
          .recoverySuggestion = fmt::format("Stop {} and try again.", existingService)};
}

}  // namespace hopkit
