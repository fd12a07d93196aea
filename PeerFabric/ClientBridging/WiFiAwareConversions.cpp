/*
 * Translates Wi-Fi Aware settings, handles and discovery results between the clients' types and
 * the daemon's. Requests from clients are checked as they are converted, and a combination that
 * fits no supported role comes out as none. In the other direction, received attributes are
 * reduced to what a client can be told, with the discovery result built on top of the service
 * information and discovery function helpers. The functions keep no state, so they can be called
 * in any order.
 */
#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"

namespace peerlink {
namespace {

using ClientSharing = hopkit::WiFiAwareInternetSharingConfiguration;
using hopkit::WiFiAwareFurtherServiceDiscovery;

// An absent function is handled first, so that the comparison below only has to tell GAS from the
// rest, which is reported as follow-up.
WiFiAwareFurtherServiceDiscovery clientDiscoveryFunction(NANServiceDescriptorExtensionControl control) {
  const auto function = furtherServiceDiscoveryFunction(control);
  if (!function) return WiFiAwareFurtherServiceDiscovery::none;
  return function == NANPublish::FurtherServiceDiscoveryFunction::gas ? WiFiAwareFurtherServiceDiscovery::gas
                                                                      : WiFiAwareFurtherServiceDiscovery::followUp;
}

}  // namespace

std::optional<NANPublish::InternetSharingConfiguration> NANPublish::internetSharingFromClient(
    const ClientSharing& client, const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy) {
  // The three fields must agree on one role. A named interface with `provider` set and `automatic`
  // clear makes a provider; the same with `automatic` set matches neither branch and gives none.
  if (client.interfaceName && !client.automatic && client.provider) return InternetProvider{*client.interfaceName};
  if (!client.interfaceName && client.automatic && !client.provider && policy)
    return AutomaticInternetRequester{policy};
  return std::nullopt;
}

hopkit::WiFiAwarePublisherDataSessionHandle NANDatapath::clientIdentifier(const NANPeerServiceIdentifier& datapath) {
  return {datapath.instanceID, datapath.peerAddress.macAddressObject()};
}

// Inverse of `clientIdentifier`: the instance ID travels as the datapath ID and the peer's address
// as the initiator's data address.
NANPeerServiceIdentifier NANDatapath::identifierFromClient(const hopkit::WiFiAwarePublisherDataSessionHandle& handle) {
  return {handle.datapathID, WiFiAddress::fromMacAddress(handle.initiatorDataAddress)};
}

std::optional<NANDatapath::InternetSharingConfiguration> NANDatapath::internetSharingFromClient(
    const ClientSharing& client, const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy) {
  // The roles are mirrored from the publishing side: here the plain case is the requester, which
  // needs no policy, and the automatic one is the provider. An interface name rules out both.
  if (client.interfaceName) return std::nullopt;
  if (!client.automatic && !client.provider) return InternetRequester{};
  if (client.automatic && client.provider && policy) return AutomaticInternetProvider{policy};
  return std::nullopt;
}

Layer3Protocol protocolTypeFromClient(hopkit::WiFiAwareProtocolType type) {
  // Whatever is not TCP becomes the default protocol, so a round trip through `clientProtocolType`
  // preserves TCP but need not preserve other values.
  return type == hopkit::WiFiAwareProtocolType::tcp ? Layer3Protocol::tcp : defaultLayer3Protocol;
}

hopkit::WiFiAwareProtocolType clientProtocolType(Layer3Protocol protocol) {
  return protocol == Layer3Protocol::tcp ? hopkit::WiFiAwareProtocolType::tcp : hopkit::WiFiAwareProtocolType::udp;
}

NANGenericServiceProtocol attributesFromClient(const hopkit::WiFiAwarePublishDatapathServiceSpecificInfo& info) {
  return {.port = info.servicePort,
          .transportProtocol = protocolTypeFromClient(info.protocolType),
          .serviceName = info.hostname ? NANServiceName::validate(*info.hostname) : std::nullopt};
}

std::optional<hopkit::WiFiAwarePublishDatapathServiceSpecificInfo> clientDatapathInfo(
    const std::optional<NANServiceInfo>& received) {
  const auto attributes = received ? received->genericServiceProtocol() : std::nullopt;
  // Tests that the port is present, not its value, so a port of 0 that was received is still
  // reported.
  if (!attributes || !attributes->transportProtocol || !attributes->port) return std::nullopt;
  hopkit::WiFiAwarePublishDatapathServiceSpecificInfo info{clientProtocolType(*attributes->transportProtocol),
                                                           *attributes->port};
  if (attributes->serviceName) info.hostname = attributes->serviceName->string();
  return info;
}

hopkit::PeerlinkInternetSharingPolicy clientPolicy(InternetSharingPolicyChannelState state) {
  using Policy = hopkit::PeerlinkInternetSharingPolicy;
  // Without a default case, the compiler can warn when a new state is not handled here. Both
  // states that break out end in `off`.
  switch (state) {
    case InternetSharingPolicyChannelState::on2_4GHz:
      return Policy::for2_4GHz;
    case InternetSharingPolicyChannelState::differentChannel:
      return Policy::forMultiple5GHz;
    case InternetSharingPolicyChannelState::dfsChannel:
      return Policy::forDFS;
    case InternetSharingPolicyChannelState::noInfrastructure:
    case InternetSharingPolicyChannelState::sameChannel:
      break;
  }
  return Policy::off;
}

std::optional<hopkit::WiFiAwarePublishServiceSpecificInfo> clientServiceInfo(
    const NANGenericServiceProtocol& attributes) {
  hopkit::WiFiAwarePublishServiceSpecificInfo info{attributes.instanceName, attributes.textInfo, attributes.blob};
  if (!info.blob && attributes.vendorAttribute) {
    // The vendor attribute can hold other alternatives; for those the pointer is null and the blob
    // stays unset.
    const auto* vendor = std::get_if<NANGenericServiceProtocol::VendorSpecific>(&*attributes.vendorAttribute);
    if (vendor != nullptr) info.blob = vendor->data;
  }
  if (!info.instanceName && !info.txtRecordData && !info.blob) return std::nullopt;
  return info;
}

hopkit::WiFiAwareDiscoveryResult clientDiscoveryResult(
    const NANPeerServiceIdentifier& publisher, std::uint8_t subscribeID, std::string serviceName,
    const NANAttribute::ServiceDescriptor& descriptor,
    const std::optional<NANAttribute::ServiceDescriptorExtension>& extension,
    const std::optional<NANGenericServiceProtocol>& extraAttributes, std::int32_t rssi) {
  // An extension takes precedence even if it carries no service information; the descriptor's is
  // not consulted then.
  const auto& announced = extension ? extension->serviceInfo : descriptor.serviceInfo;
  // The sources are not merged: when `extraAttributes` is present, nothing is taken from the
  // announced information, even for fields that it lacks.
  const auto attributes = extraAttributes || !announced
                              ? extraAttributes
                              : announced->genericServiceProtocol(/*withCustomAttributes=*/false);
  // Without an extension, a default control supplies the flags and the discovery function below.
  const auto control = extension ? extension->control : NANServiceDescriptorExtensionControl{};
  return {.serviceName = std::move(serviceName),
          .serviceSpecificInfo = attributes ? clientServiceInfo(*attributes) : std::nullopt,
          .publishID = publisher.instanceID,
          .subscribeID = subscribeID,
          .publisherAddress = publisher.peerAddress.macAddressObject(),
          .datapathSupported = control.contains(NANServiceDescriptorExtensionFlag::datapathRequired),
          .datapathCipherSuite = control.contains(NANServiceDescriptorExtensionFlag::securityRequired),
          .fsdFunction = clientDiscoveryFunction(control),
          .rssi = rssi};
}

}  // namespace peerlink
