#pragma once

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "PeerFabric/NANService/NANPublishTypes.h"

namespace peerlink {

enum class NANServiceDescriptorExtensionFlag : std::uint16_t {
  furtherServiceDiscoveryRequired = 0x0001,
  furtherServiceDiscoveryWithGAS = 0x0002,
  datapathRequired = 0x0004,
  multicastDatapath = 0x0008,
  manyToManyMulticast = 0x0010,
  qosRequired = 0x0020,
  securityRequired = 0x0040,
  rangingRequired = 0x0080,
  rangeLimitPresent = 0x0100,
  serviceUpdateIndicatorPresent = 0x0200,
};

/// The control field of the service descriptor extension attribute (SDEA): what a service needs beyond discovery. Our
/// publishes give theirs to the driver.
using NANServiceDescriptorExtensionControl = BitSet<NANServiceDescriptorExtensionFlag>;

/// The bits that announce `function`.
NANServiceDescriptorExtensionControl serviceDescriptorExtensionControl(
    NANPublish::FurtherServiceDiscoveryFunction function);

/// Each of these gives none when the service does not require the feature.
std::optional<NANPublish::FurtherServiceDiscoveryFunction> furtherServiceDiscoveryFunction(
    NANServiceDescriptorExtensionControl);
std::optional<NANDatapath::ParametersType> datapathParametersType(NANServiceDescriptorExtensionControl);
std::optional<NANDatapath::ParametersMulticastType> datapathMulticastType(NANServiceDescriptorExtensionControl);

}  // namespace peerlink
