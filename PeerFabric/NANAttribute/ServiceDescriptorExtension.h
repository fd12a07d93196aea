#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANService/NANServiceDescriptorExtensionControl.h"
#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink::NANAttribute {

/// Goes with the service descriptor of the same instance: what the service needs beyond discovery, and room for
/// service info of more than 255 bytes.
struct ServiceDescriptorExtension {
  static constexpr auto attributeType = AttributeType::serviceDescriptorExtension;

  using Control = NANServiceDescriptorExtensionControl;

  struct RangeLimit {
    std::uint16_t ingressRangeLimit{};
    std::uint16_t egressRangeLimit{};

    bool operator==(const RangeLimit&) const = default;
  };

  std::uint8_t instanceID{};
  Control control;
  std::optional<RangeLimit> rangeLimit;
  std::optional<std::uint8_t> serviceUpdateIndicator;
  /// No control bit announces it: it is absent unless the body goes on with a whole block.
  std::optional<NANServiceInfo> serviceInfo;

  static ServiceDescriptorExtension read(BinaryDecoder& in);
  bool operator==(const ServiceDescriptorExtension&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceDescriptorExtension::RangeLimit, (), (ingressRangeLimit, egressRangeLimit))
BOOST_DESCRIBE_STRUCT(ServiceDescriptorExtension, (),
                      (instanceID, control, rangeLimit, serviceUpdateIndicator, serviceInfo))

}  // namespace peerlink::NANAttribute
