#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// Where a service that authenticates its peers finds the long-term pairing keys. The raw value is the number that
/// clients use; any other number of theirs means that the service does not authenticate.
enum class PairingAuthenticationType : std::uint8_t { credstore = 1 };
BOOST_DESCRIBE_ENUM(PairingAuthenticationType, credstore)

}  // namespace peerlink
