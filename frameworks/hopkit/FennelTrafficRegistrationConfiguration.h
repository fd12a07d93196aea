#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "frameworks/hopkit/WiFiMACAddress.h"

namespace hopkit {

/// Traffic that a service expects on the Fennel link.
struct FennelTrafficRegistrationConfiguration {
  FennelTrafficRegistrationService uniqueIdentifier;
  WiFiMACAddress peerAddress;  ///< The zero address means no peer in particular.
  FennelTrafficRegistrationOptions options = 0;

  bool hasSimilarOptionsTo(const FennelTrafficRegistrationConfiguration& other) const {
    return options == other.options;
  }
  bool operator==(const FennelTrafficRegistrationConfiguration&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelTrafficRegistrationConfiguration, (), (uniqueIdentifier, peerAddress, options))

}  // namespace hopkit
