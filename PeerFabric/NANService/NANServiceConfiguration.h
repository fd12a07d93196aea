#pragma once

#include <concepts>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "PeerFabric/NANService/NANSecurityConfiguration.h"

namespace peerlink {

/// What the discovery engine needs of any configuration in order to file its service under `identifier()`.
template <class T, class Identifier>
concept NANServiceConfiguration =
    std::equality_comparable<T> && platform::SelfDescribing<T> && std::same_as<decltype(T::instanceID), std::uint8_t> &&
    std::same_as<decltype(T::serviceName), NANServiceName> &&
    std::same_as<decltype(std::declval<const T&>().identifier()), Identifier>;

/// A publish or a subscribe.
template <class T>
concept NANDiscoveryServiceConfiguration = NANServiceConfiguration<T, std::uint8_t>;

/// Either end of a datapath.
template <class T>
concept NANDatapathServiceConfiguration =
    NANServiceConfiguration<T, NANPeerServiceIdentifier> &&
    std::same_as<decltype(T::serviceType), NANDatapath::ServiceType> &&
    std::same_as<decltype(T::securityConfiguration), std::optional<NANDatapath::SecurityConfiguration>>;

}  // namespace peerlink
