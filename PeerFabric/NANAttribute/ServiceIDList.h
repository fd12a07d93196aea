#pragma once

#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/NANAttribute/AttributeType.h"

namespace peerlink::NANAttribute {

/// The services that the sender publishes.
struct ServiceIDList {
  static constexpr auto attributeType = AttributeType::serviceIDList;

  std::vector<NANServiceName::Hash> services;

  bool operator==(const ServiceIDList&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceIDList, (), (services))

/// The services that the sender subscribes to.
struct SubscribeServiceIDs {
  static constexpr auto attributeType = AttributeType::subscribeServiceIDs;

  std::vector<NANServiceName::Hash> services;

  bool operator==(const SubscribeServiceIDs&) const = default;
};
BOOST_DESCRIBE_STRUCT(SubscribeServiceIDs, (), (services))

}  // namespace peerlink::NANAttribute
