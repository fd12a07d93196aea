#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"

#include <fmt/format.h>

#include "platform/errors/ErrorNumber.h"

namespace hopkit {

platform::ErrorObject FennelTrafficRegistrationConfiguration::localizedErrorForConflict(
    std::string_view existingService, std::string_view newService, std::string_view localDeviceName,
    std::string_view localization) {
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
