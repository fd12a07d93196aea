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

/// What a service needs beyond discovery. A publish gives it to the driver; a peer's arrives in the service descriptor
/// extension attribute.
using NANServiceDescriptorExtensionControl = BitSet<NANServiceDescriptorExtensionFlag>;

/// The bits that announce `function`.
NANServiceDescriptorExtensionControl serviceDescriptorExtensionControl(
    NANPublish::FurtherServiceDiscoveryFunction function);

/// Each of these is none when the service does not ask for the thing.
std::optional<NANPublish::FurtherServiceDiscoveryFunction> furtherServiceDiscoveryFunction(
    NANServiceDescriptorExtensionControl);
std::optional<NANDatapath::ParametersType> datapathParametersType(NANServiceDescriptorExtensionControl);
std::optional<NANDatapath::ParametersMulticastType> datapathMulticastType(NANServiceDescriptorExtensionControl);

}  // namespace peerlink
