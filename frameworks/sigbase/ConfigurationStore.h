#pragma once

#include "platform/value/Value.h"

/// The system configuration store, which describes each network service in a few dictionaries. Any thread may call.
namespace sigbase::configurationStore {

enum class Domain {
  setup,  ///< What the user has set, in the machine's `NetworkConfiguration`.
  state,  ///< What the joined network has assigned.
};

enum class Entity { ipv4, ipv6, dns };

// Each of these properties is a list.
inline constexpr auto subnetMasks = "SubnetMasks";          ///< Dotted quads, in the IPv4 entity.
inline constexpr auto prefixLengths = "PrefixLength";       ///< Numbers, in the IPv6 entity.
inline constexpr auto serverAddresses = "ServerAddresses";  ///< Address texts, in the DNS entity.

/// Returns none if the service lacks the entity in that domain.
std::optional<platform::Dictionary> copy(Domain domain, const std::string& serviceID, Entity entity);

}  // namespace sigbase::configurationStore
