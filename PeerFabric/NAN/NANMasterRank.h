#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"

namespace peerlink {

/// The rank with which a device stands in the election of its cluster's anchor master. The chip runs the election, so
/// ranks are only compared for equality here.
struct NANMasterRank {
  std::uint8_t masterPreference{};
  std::uint8_t randomFactor{};
  WiFiAddress address;

  bool operator==(const NANMasterRank&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANMasterRank, (), (masterPreference, randomFactor, address))

}  // namespace peerlink
