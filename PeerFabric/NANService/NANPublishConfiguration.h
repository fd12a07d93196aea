#pragma once

#include <memory>

#include "PeerFabric/Keys/OWEKeys.h"
#include "PeerFabric/Keys/PairingAuthenticationType.h"
#include "PeerFabric/NAN/NANAwakeDWInterval.h"
#include "PeerFabric/NANService/InternetSharingPolicies.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"
#include "PeerFabric/NANService/NANMatchingFilter.h"
#include "PeerFabric/NANService/NANServiceConfiguration.h"
#include "PeerFabric/NANService/NANServiceDescriptorExtensionControl.h"

namespace peerlink::NANPublish {

/// The publisher shares the internet connection of this interface.
struct InternetProvider {
  std::string interfaceName;

  bool operator==(const InternetProvider&) const = default;
};

/// The publisher asks for internet whenever the policy decides to. Comparisons ignore the policy.
struct AutomaticInternetRequester {
  std::shared_ptr<InternetSharingAutomaticRequesterPolicy> policy;

  bool operator==(const AutomaticInternetRequester&) const { return true; }
};

using InternetSharingConfiguration = std::variant<InternetProvider, AutomaticInternetRequester>;

inline bool providesInternet(const std::optional<InternetSharingConfiguration>& sharing) {
  return sharing && std::holds_alternative<InternetProvider>(*sharing);
}

/// The datapath that a subscriber may set up with a publish.
struct DatapathConfiguration {
  NANDatapath::ParametersType parametersType = NANDatapath::ParametersType::ndp;
  std::optional<NANDatapath::ParametersMulticastType> multicastType{};
  NANDatapath::ServiceType serviceType = NANDatapath::ServiceType::adaptive;
  NANGenericServiceProtocol serviceSpecificInfo{};
  std::vector<NANDatapath::SecurityConfiguration> securityConfiguration{};  ///< Empty for an open datapath.

  bool operator==(const DatapathConfiguration&) const = default;
};

/// The fields of a `Configuration` that may be written freely.
struct Settings {
  std::uint8_t instanceID;
  NANServiceName serviceName;
  NANMatchingFilter matchingFilterTx{NANMatchingFilter::FilterType::publishTransmit};
  NANMatchingFilter matchingFilterRx{NANMatchingFilter::FilterType::publishReceive};
  PublishType type = PublishType::solicited;
  SolicitedTransmissionType solicitedTransmissionType = SolicitedTransmissionType::multicast;
  EventCondition eventCondition = EventCondition::none;
  NANMatchingFilter::RespondCondition matchingFilterCondition = NANMatchingFilter::RespondCondition::txEqualRx;
  bool rangingRequired = false;
  std::optional<FurtherServiceDiscoveryFunction> furtherServiceDiscoveryFunction{};
  WiFiAddress managementAddress{};
  WiFiAddress responderAddress{};  ///< The address of our NAN data interface (NDI).
  std::uint64_t announcementPeriod = 1;
  NANAwakeDWInterval awakeDWInterval = defaultAwakeDWInterval;
  bool enableFastDiscovery = false;
  DatapathConfiguration datapathConfiguration{};
  std::optional<InternetSharingConfiguration> internetSharingConfiguration{};
  std::optional<PairingAuthenticationType> authenticationType{};
  std::optional<std::uint32_t> userID{};  ///< Whose client has asked for it. The daemon's own belong to no user.

  bool operator==(const Settings&) const = default;
};

/// All that the driver needs to run one of our publishes. Subscribers notice new information only by the service update
/// indicator, so the information and the keys change only through setters that increment it.
///
///     Configuration publish{{.instanceID = 12, .serviceName = name}, {.instanceName = "Living Room"}};
class Configuration : public Settings {
 public:
  /// Generates OWE keys, adds the public key to `info` and starts the update indicator at a random value.
  explicit Configuration(Settings settings, NANGenericServiceProtocol info = {});

  std::uint8_t identifier() const { return instanceID; }
  bool hasAuthenticationType() const { return authenticationType.has_value(); }
  NANServiceDescriptorExtensionControl serviceDescriptorExtensionControl() const;

  const NANGenericServiceProtocol& serviceSpecificInfo() const { return serviceSpecificInfo_; }
  std::uint8_t serviceUpdateIndicator() const { return serviceUpdateIndicator_; }
  const OWEKeys& oweKeys() const { return oweKeys_; }

  /// Stores `info` as it is: the public key is not added again.
  void setServiceSpecificInfo(NANGenericServiceProtocol info);

  /// Calls `change(info)`. If that throws, the information and the indicator stay as they were.
  void modifyServiceSpecificInfo(std::invocable<NANGenericServiceProtocol&> auto change) {
    auto info = serviceSpecificInfo_;
    change(info);
    setServiceSpecificInfo(std::move(info));
  }

  /// Also puts the new public key into the information.
  void setOWEKeys(const OWEKeys& keys);

  std::string description() const { return fmt::format("Configuration {}", identifier()); }
  bool operator==(const Configuration&) const = default;

 private:
  NANGenericServiceProtocol serviceSpecificInfo_;
  std::uint8_t serviceUpdateIndicator_;
  OWEKeys oweKeys_;
};
static_assert(NANDiscoveryServiceConfiguration<Configuration>);

}  // namespace peerlink::NANPublish
