#pragma once

#include <tuple>

#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "frameworks/hopkit/WiFiMACAddress.h"
#include "platform/value/ErrorObject.h"

namespace hopkit {

/// Traffic that a service expects on the Fennel link. The service and the peer's MAC address identify a registration.
struct FennelTrafficRegistrationConfiguration {
  FennelTrafficRegistrationService uniqueIdentifier;
  WiFiMACAddress peerAddress;  ///< The zero address means no peer in particular.
  FennelTrafficRegistrationOptions options = 0;
  std::uint32_t preferredChannel = 0;  ///< A channel number of 0 leaves the choice to the radio.
  std::uint32_t secondaryPreferredChannel = 0;
  std::optional<std::string> localization;  ///< The language in which the client wants a conflict explained.

  /// Returns the error with which the daemon refuses `newService` while `existingService` is in force. It has a failure
  /// reason and a recovery suggestion. Only English texts exist; another localization is named in the description, if
  /// it is a short language tag such as "zh-Hant".
  static platform::ErrorObject localizedErrorForConflict(std::string_view existingService, std::string_view newService,
                                                         std::string_view localDeviceName,
                                                         std::string_view localization);

  /// These may change while the registration lasts.
  using Settings = std::tuple<FennelTrafficRegistrationOptions, std::uint32_t, std::uint32_t>;
  Settings settings() const { return {options, preferredChannel, secondaryPreferredChannel}; }
  bool hasSimilarOptionsTo(const FennelTrafficRegistrationConfiguration& other) const {
    return settings() == other.settings();
  }
  bool operator==(const FennelTrafficRegistrationConfiguration&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelTrafficRegistrationConfiguration, (),
                      (uniqueIdentifier, peerAddress, options, preferredChannel, secondaryPreferredChannel,
                       localization))

/// The domain of the conflict error, whose code is `platform::errors::busy`.
inline constexpr std::string_view conflictErrorDomain = "morvanesys.peerlink.conflict";

}  // namespace hopkit
