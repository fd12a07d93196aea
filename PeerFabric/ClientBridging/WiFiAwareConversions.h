#pragma once

#include "PeerFabric/NANAttribute/ServiceDescriptor.h"
#include "PeerFabric/NANAttribute/ServiceDescriptorExtension.h"
#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "frameworks/hopkit/PeerlinkInternetSharingPolicy.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"

/// These convert between the objects that clients send and receive and the daemon's own. None means "not configured".
namespace peerlink {

/// The instance ID that no publish, subscribe or datapath ever gets.
inline constexpr std::uint8_t unassignedInstanceID = 0;

namespace NANPublish {

/// An automatic requester needs a policy.
std::optional<InternetSharingConfiguration> internetSharingFromClient(
    const hopkit::WiFiAwareInternetSharingConfiguration& client,
    const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy);

}  // namespace NANPublish

namespace NANDatapath {

hopkit::WiFiAwarePublisherDataSessionHandle clientIdentifier(const NANPeerServiceIdentifier& datapath);
NANPeerServiceIdentifier identifierFromClient(const hopkit::WiFiAwarePublisherDataSessionHandle& handle);

/// An automatic provider needs a policy.
std::optional<InternetSharingConfiguration> internetSharingFromClient(
    const hopkit::WiFiAwareInternetSharingConfiguration& client,
    const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy);

}  // namespace NANDatapath

/// The result is `off` when the requester has no need of a peer's internet.
hopkit::PeerlinkInternetSharingPolicy clientPolicy(InternetSharingPolicyChannelState state);

Layer3Protocol protocolTypeFromClient(hopkit::WiFiAwareProtocolType type);
hopkit::WiFiAwareProtocolType clientProtocolType(Layer3Protocol protocol);

/// A host name that is no valid service name is left out.
NANGenericServiceProtocol attributesFromClient(const hopkit::WiFiAwarePublishDatapathServiceSpecificInfo& info);
/// Gives none unless the peer has told both a transport protocol and a port.
std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo> clientDatapathInfo(
    const std::optional<NANServiceInfo>& received);
/// Another vendor's data is reported as the blob when there is no blob. Gives none when there is nothing to report.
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
