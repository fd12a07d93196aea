#pragma once

#include "PeerFabric/Channels/CountryCode.h"
#include "PeerFabric/NANAttribute/AttributeType.h"

namespace peerlink::NANAttribute {

/// The country whose rules the sender follows. The daemon also gives its own to the driver, as `encode(body)`.
struct CountryCode {
  static constexpr auto attributeType = AttributeType::countryCode;

  peerlink::CountryCode code;

  bool operator==(const CountryCode&) const = default;
};
BOOST_DESCRIBE_STRUCT(CountryCode, (), (code))

}  // namespace peerlink::NANAttribute
