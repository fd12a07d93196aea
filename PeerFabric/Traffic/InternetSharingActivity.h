#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// What the driver is told about this device's part in relaying the infrastructure network.
struct InternetSharingActivity {
  enum class Role { provider, requester };
  BOOST_DESCRIBE_NESTED_ENUM(Role, provider, requester)

  Role role = Role::provider;
  bool status = false;
  std::uint8_t requesters = 0;

  bool operator==(const InternetSharingActivity&) const = default;
};
BOOST_DESCRIBE_STRUCT(InternetSharingActivity, (), (role, status, requesters))

}  // namespace peerlink
