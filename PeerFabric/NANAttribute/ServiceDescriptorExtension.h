#pragma once

#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANService/NANServiceDescriptorExtensionControl.h"
#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink::NANAttribute {

/// The service descriptor extension attribute (SDEA), which goes with the SDA of the same instance. It tells what the
/// service needs beyond discovery, and can hold service info of more than 255 bytes.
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
  /// No control bit announces the service info. It is absent unless a complete block follows the other fields.
  std::optional<NANServiceInfo> serviceInfo;

  static ServiceDescriptorExtension read(BinaryDecoder& in);
  bool operator==(const ServiceDescriptorExtension&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceDescriptorExtension::RangeLimit, (), (ingressRangeLimit, egressRangeLimit))
BOOST_DESCRIBE_STRUCT(ServiceDescriptorExtension, (),
                      (instanceID, control, rangeLimit, serviceUpdateIndicator, serviceInfo))

}  // namespace peerlink::NANAttribute
