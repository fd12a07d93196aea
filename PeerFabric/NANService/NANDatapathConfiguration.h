#pragma once

#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "PeerFabric/NANService/NANServiceInfo.h"

/// The three steps of the handshake of a NAN data path (NDP): the subscriber requests, the publisher responds, and the
/// subscriber confirms. Both ends identify a datapath by the initiator's instance identifier and data address.
namespace peerlink::NANDatapath {

/// The initiator provides internet whenever the policy decides to. Comparisons ignore the policy.
struct AutomaticInternetProvider {
  std::shared_ptr<InternetSharingAutomaticProviderPolicy> policy;

  bool operator==(const AutomaticInternetProvider&) const { return true; }
};

/// The initiator asks for the publisher's internet.
struct InternetRequester {
  bool operator==(const InternetRequester&) const = default;
};

using InternetSharingConfiguration = std::variant<AutomaticInternetProvider, InternetRequester>;

/// The initiator's request.
struct Configuration {
  std::uint8_t instanceID;
  WiFiAddress initiatorDataAddress;
  std::uint8_t initiatorSubscribeID;
  NANServiceName serviceName;
  std::uint8_t responderPublishID;
  WiFiAddress responderManagementAddress;
  std::optional<P256PublicKey> responderPublicKey{};       ///< The OWE key of the publish.
  std::optional<std::uint8_t> responderUpdateIndicator{};  ///< It names the state of the publish's information.
  DatapathType type = DatapathType::unicast;
  ServiceType serviceType = ServiceType::adaptive;
  NANGenericServiceProtocol serviceSpecificInfo{};
  std::optional<SecurityConfiguration> securityConfiguration{};  ///< None for an open datapath.
  std::optional<InternetSharingConfiguration> internetSharingConfiguration{};
  std::optional<std::uint32_t> userID{};  ///< Whose clients may share the datapath. The daemon's own belong to no user.

  NANPeerServiceIdentifier identifier() const { return {instanceID, initiatorDataAddress}; }

  std::string description() const { return fmt::format("Configuration {}", identifier()); }
  bool operator==(const Configuration&) const = default;
};
static_assert(NANDatapathServiceConfiguration<Configuration>);

/// The responder's answer.
struct ResponseConfiguration {
  std::uint8_t instanceID;
  std::uint8_t publishID;
  WiFiAddress initiatorManagementAddress;
  WiFiAddress initiatorDataAddress;
  std::optional<NANServiceInfo> initiatorServiceInfo{};  ///< Unchanged from the request.
  WiFiAddress responderManagementAddress;
  WiFiAddress responderDataAddress;
  NANServiceName serviceName;
  ServiceType serviceType = ServiceType::adaptive;
  std::uint8_t dialogToken;  ///< Repeats the token of the request.
  Status status;
  std::optional<SecurityConfiguration> securityConfiguration{};
  std::optional<NANPublish::InternetSharingConfiguration> internetSharingConfiguration{};

  NANPeerServiceIdentifier identifier() const { return {instanceID, initiatorDataAddress}; }

  std::string description() const { return fmt::format("ResponseConfiguration {}", identifier()); }
  bool operator==(const ResponseConfiguration&) const = default;
};
static_assert(NANDatapathServiceConfiguration<ResponseConfiguration>);

/// The initiator's confirmation.
struct ConfirmationConfiguration {
  std::uint8_t instanceID;
  WiFiAddress initiatorDataAddress;
  Status status;

  bool operator==(const ConfirmationConfiguration&) const = default;
};

}  // namespace peerlink::NANDatapath
