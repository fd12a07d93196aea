#pragma once

#include "frameworks/hopkit/WiFiAwareDiscoveryResult.h"
#include "platform/crypto/SecretBytes.h"

/// These records configure a subscribe, a publish and a NAN datapath (NDP).
namespace hopkit {

/// With `credstore` a service speaks only to paired devices; any other number counts as `none`. The daemon makes an
/// identity for the service at its first use, and two devices are paired once their credential stores have exchanged
/// those. Publisher and subscriber must both ask for it, and nothing else changes for them: a publisher is found only
/// after it has proved its identity, its information travels sealed, and datapaths need no passphrase. Messages are
/// not encrypted.
///
///     WiFiAwareSubscriber subscriber{
///         {.serviceName = "chat", .authenticationType = WiFiAwareAuthenticationType::credstore}, queue, handlers};
enum class WiFiAwareAuthenticationType : std::int64_t { none = 0, credstore = 1 };
BOOST_DESCRIBE_ENUM(WiFiAwareAuthenticationType, none, credstore)

/// The traffic that a datapath is scheduled for. Any other number counts as `adaptive`.
enum class WiFiAwareServiceType : std::int64_t { adaptive = 0, realtime = 1, lowLatency = 2 };
BOOST_DESCRIBE_ENUM(WiFiAwareServiceType, adaptive, realtime, lowLatency)

/// Asks to be found sooner, at the cost of power. Only its presence counts.
using WiFiAwareFastDiscoveryConfiguration = std::monostate;

struct WiFiAwareInternetSharingConfiguration {
  std::optional<std::string> interfaceName;
  bool automatic = false;
  bool provider = false;

  /// These two configurations are for a publish.
  static WiFiAwareInternetSharingConfiguration provideInternetToInitiators(std::string fromInterface) {
    return {.interfaceName = std::move(fromInterface), .provider = true};
  }
  static WiFiAwareInternetSharingConfiguration automaticallyRequestInternetFromInitiators() {
    return {.automatic = true};
  }

  /// These two configurations are for a datapath.
  static WiFiAwareInternetSharingConfiguration requestInternetFromResponder() { return {}; }
  static WiFiAwareInternetSharingConfiguration automaticallyProvideInternetToResponder() {
    return {.automatic = true, .provider = true};
  }
};
BOOST_DESCRIBE_STRUCT(WiFiAwareInternetSharingConfiguration, (), (interfaceName, automatic, provider))

struct WiFiAwareSubscribeConfiguration {
  std::string serviceName;
  std::optional<platform::ByteString> serviceSpecificInfo;
  std::optional<WiFiAwareFastDiscoveryConfiguration> fastDiscoveryConfiguration;
  WiFiAwareAuthenticationType authenticationType = WiFiAwareAuthenticationType::none;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareSubscribeConfiguration, (),
                      (serviceName, serviceSpecificInfo, fastDiscoveryConfiguration, authenticationType))

/// The keys with which a publisher accepts datapaths. A pairwise master key (PMK) of 32 zero bytes asks the daemon to
/// agree on a key with each peer, and counts only if there is no other. A publish with this configuration is refused if
/// it has no usable key or passphrase.
struct WiFiAwarePublishDatapathSecurityConfiguration {
  static constexpr bool isSecret = true;

  std::vector<platform::crypto::SecretBytes> pmkList;
  std::optional<platform::ByteString> pmkID;
  std::vector<platform::crypto::SecretBytes> passphraseList;  ///< UTF-8; at most 16.
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublishDatapathSecurityConfiguration, (), (pmkList, pmkID, passphraseList))

struct WiFiAwarePublishDatapathConfiguration {
  static constexpr bool isSecret = true;

  WiFiAwareServiceType serviceType = WiFiAwareServiceType::adaptive;
  std::optional<WiFiAwarePublishDatapathServiceSpecificInfo> serviceSpecificInfo;
  std::optional<WiFiAwarePublishDatapathSecurityConfiguration> securityConfiguration;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublishDatapathConfiguration, (),
                      (serviceType, serviceSpecificInfo, securityConfiguration))

struct WiFiAwarePublishConfiguration {
  static constexpr bool isSecret = true;

  std::string serviceName;
  std::optional<WiFiAwarePublishServiceSpecificInfo> serviceSpecificInfo;
  std::optional<WiFiAwareFastDiscoveryConfiguration> fastDiscoveryConfiguration;
  WiFiAwareAuthenticationType authenticationType = WiFiAwareAuthenticationType::none;
  // The next two change nothing: subscribers ask for the information in a follow-up whenever it is long.
  bool furtherServiceDiscoveryRequired = false;
  bool jumboServiceDiscoveryMessages = false;
  std::optional<WiFiAwarePublishDatapathConfiguration> datapathConfiguration;
  std::optional<WiFiAwareInternetSharingConfiguration> internetSharingConfiguration;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublishConfiguration, (),
                      (serviceName, serviceSpecificInfo, fastDiscoveryConfiguration, authenticationType,
                       furtherServiceDiscoveryRequired, jumboServiceDiscoveryMessages, datapathConfiguration,
                       internetSharingConfiguration))

/// A datapath to a publisher. The subscribe that found it must still run.
struct WiFiAwareDatapathConfiguration {
  static constexpr bool isSecret = true;

  WiFiAwareDiscoveryResult discoveryResult;
  WiFiAwareServiceType serviceType = WiFiAwareServiceType::adaptive;
  std::optional<platform::crypto::SecretBytes> passphrase;  ///< UTF-8
  std::optional<platform::crypto::SecretBytes> pmk;
  std::optional<platform::ByteString> pmkID;
  std::optional<WiFiAwarePublishDatapathServiceSpecificInfo> serviceSpecificInfo;
  std::optional<WiFiAwareInternetSharingConfiguration> internetSharingConfiguration;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDatapathConfiguration, (),
                      (discoveryResult, serviceType, passphrase, pmk, pmkID, serviceSpecificInfo,
                       internetSharingConfiguration))

}  // namespace hopkit
