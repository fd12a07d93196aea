#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"

namespace peerlink {

/// Names an activity. Options are no part of the name, so a request with other options finds the same activity.
struct ActivityKey {
  enum class Kind { suspension, reservation, registration, transaction };

  static ActivityKey of(Kind kind, const hopkit::FennelTrafficRegistrationConfiguration& configuration) {
    return {kind, configuration.uniqueIdentifier, WiFiAddress::fromMacAddress(configuration.peerAddress)};
  }

  bool namesPeer() const { return peer != WiFiAddress{}; }
  auto operator<=>(const ActivityKey&) const = default;

  Kind kind{};
  hopkit::FennelTrafficRegistrationService service;
  WiFiAddress peer;
  hopkit::PeerlinkSPITransactionType transaction{};
};

}  // namespace peerlink
