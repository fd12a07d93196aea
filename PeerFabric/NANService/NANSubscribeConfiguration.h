#pragma once

#include "PeerFabric/Addresses/NANBloomFilter.h"
#include "PeerFabric/Keys/OWEKeys.h"
#include "PeerFabric/Keys/PairingAuthenticationType.h"
#include "PeerFabric/NAN/NANAwakeDWInterval.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"
#include "PeerFabric/NANService/NANMatchingFilter.h"
#include "PeerFabric/NANService/NANServiceConfiguration.h"

namespace peerlink::NANSubscribe {

/// A passive subscribe only listens for publishes; an active one also sends subscribe messages.
BOOST_DEFINE_FIXED_ENUM_CLASS(SubscribeType, std::uint8_t, passive, active)

/// All that the driver needs to run one of our subscribes. Each configuration generates OWE keys of its own.
///
///     Configuration subscribe{.instanceID = 7, .serviceName = name, .serviceSpecificInfo = {.blob = bytes}};
struct Configuration {
  std::uint8_t instanceID;
  NANServiceName serviceName;
  NANGenericServiceProtocol serviceSpecificInfo{};
  SubscribeType type = SubscribeType::active;
  bool rangingMandatory = false;
  std::uint64_t queryPeriod = 1;
  NANAwakeDWInterval awakeDWInterval = defaultAwakeDWInterval;
  NANMatchingFilter matchingFilterRx{NANMatchingFilter::FilterType::subscribeReceive};
  NANMatchingFilter matchingFilterTx{NANMatchingFilter::FilterType::subscribeTransmit};
  NANMatchingFilter::RespondCondition matchingFilterCondition = NANMatchingFilter::RespondCondition::txEqualRx;
  std::optional<NANBloomFilter> bloomFilter{};
  bool enableFastDiscovery = false;
  OWEKeys oweKeys = OWEKeys::generate();
  std::optional<PairingAuthenticationType> authenticationType{};
  std::optional<std::uint32_t> userID{};  ///< Whose client has asked for it. The daemon's own belong to no user.

  std::uint8_t identifier() const { return instanceID; }
  bool hasAuthenticationType() const { return authenticationType.has_value(); }

  std::string description() const { return fmt::format("Configuration {}", identifier()); }
  bool operator==(const Configuration&) const = default;
};
static_assert(NANDiscoveryServiceConfiguration<Configuration>);

}  // namespace peerlink::NANSubscribe
