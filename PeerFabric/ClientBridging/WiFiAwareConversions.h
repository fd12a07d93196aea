#pragma once

#include "PeerFabric/NANAttribute/ServiceDescriptor.h"
#include "PeerFabric/NANAttribute/ServiceDescriptorExtension.h"
#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"

/// Between the objects that clients send and get, and the daemon's own. None means "not configured".
namespace peerlink {

/// No publish, subscribe or datapath has it.
inline constexpr std::uint8_t unassignedInstanceID = 0;

namespace NANPublish {

/// For an automatic requester, `policy` must hold a `std::shared_ptr<InternetSharingAutomaticRequesterPolicy>`.
std::optional<InternetSharingConfiguration> internetSharingFromClient(
    const hopkit::WiFiAwareInternetSharingConfiguration& client);

std::optional<FurtherServiceDiscoveryFunction> serviceDiscoveryMessageMode(
    const hopkit::WiFiAwarePublishConfiguration& client);

}  // namespace NANPublish

namespace NANDatapath {

hopkit::WiFiAwarePublisherDataSessionHandle clientIdentifier(const NANPeerServiceIdentifier& datapath);
NANPeerServiceIdentifier identifierFromClient(const hopkit::WiFiAwarePublisherDataSessionHandle& handle);

/// For an automatic provider, `policy` must hold a `std::shared_ptr<InternetSharingAutomaticProviderPolicy>`.
std::optional<InternetSharingConfiguration> internetSharingFromClient(
    const hopkit::WiFiAwareInternetSharingConfiguration& client);

}  // namespace NANDatapath

Layer3Protocol protocolTypeFromClient(hopkit::WiFiAwareProtocolType type);
hopkit::WiFiAwareProtocolType clientProtocolType(Layer3Protocol protocol);

/// A host name that is no valid service name is left out.
NANGenericServiceProtocol attributesFromClient(const hopkit::WiFiAwarePublishDatapathServiceSpecificInfo& info);
/// None without both a transport protocol and a port.
std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo> clientDatapathInfo(
    const NANGenericServiceProtocol& attributes);
/// Another vendor's data stands in for a missing blob. None when there is nothing to tell.
std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo> clientServiceInfo(
    const NANGenericServiceProtocol& attributes);

/// The service's information comes from `extraAttributes`, else from the extension if there is one, else from the
/// descriptor.
hopkit::WiFiAwareDiscoveryResult clientDiscoveryResult(
    const NANPeerServiceIdentifier& publisher, std::uint8_t subscribeID, std::string serviceName,
    const NANAttribute::ServiceDescriptor& descriptor,
    const std::optional<NANAttribute::ServiceDescriptorExtension>& extension,
    const std::optional<NANGenericServiceProtocol>& extraAttributes, std::int32_t rssi);

}  // namespace peerlink
