#include "peerlinkdCore/NANDiscovery/NANServiceRequests.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Pairing/AuthenticationMessage.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {
namespace {

/// Deriving the key of a passphrase takes milliseconds, on the queue that all clients share.
constexpr std::size_t mostPassphrases = 16;

template <class T>
T orRefuse(std::optional<T> value, PeerlinkError code) {
  if (!value) throw WiFiError{code};
  return *std::move(value);
}

NANGenericServiceProtocol admitInfo(NANGenericServiceProtocol info, const NANLink& link, bool isSealed) {
  if (fitsIntoOneRequest(info, link, isSealed)) return info;
  engineLogger.logError("Cannot create new service because its service specific info is too long");
  throw WiFiError{PeerlinkError::invalidRequest};
}

std::optional<PairingAuthenticationType> authenticationFor(hopkit::WiFiAwareAuthenticationType asked,
                                                           const Preferences& preferences) {
  if (preferences.disableAuthentication.get()) return std::nullopt;
  return fromRaw<PairingAuthenticationType>(rawValue(asked));
}

NANCipherSuite sharedKeySuite(std::span<const NANCipherSuite> suites) {
  return orRefuse(preferredSharedKeySuite(suites), PeerlinkError::invalidSecurityParameters);
}

NANPublish::DatapathConfiguration datapathFromClient(const hopkit::WiFiAwarePublishDatapathConfiguration& client,
                                                     std::span<const NANCipherSuite> suites, bool mustBeSecure) {
  NANPublish::DatapathConfiguration datapath{.serviceType =
                                                 NANDatapath::serviceTypeFromClient(rawValue(client.serviceType))};
  if (client.serviceSpecificInfo) datapath.serviceSpecificInfo = attributesFromClient(*client.serviceSpecificInfo);
  auto& security = datapath.securityConfiguration;
  if (client.securityConfiguration) security = securityFromClient(*client.securityConfiguration, suites);
  if (security.empty() && mustBeSecure) security.push_back({sharedKeySuite(suites), NANPMK::zero()});
  return datapath;
}

NANPublish::Settings settingsFromClient(const hopkit::WiFiAwarePublishConfiguration& request, NANServiceName name,
                                        const NANLink& link,
                                        const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy) {
  const auto& preferences = link.components->preferences;
  NANPublish::Settings settings{.instanceID = unassignedInstanceID,
                                .serviceName = std::move(name),
                                .enableFastDiscovery = request.fastDiscoveryConfiguration.has_value(),
                                .authenticationType = authenticationFor(request.authenticationType, preferences)};
  settings.datapathConfiguration =
      datapathFromClient(request.datapathConfiguration.value_or(hopkit::WiFiAwarePublishDatapathConfiguration{}),
                         link.nanCapabilities.supportedCipherSuites,
                         settings.authenticationType || preferences.automaticallyUseEncryption.get());
  if (const auto& sharing = request.internetSharingConfiguration) {
    settings.internetSharingConfiguration = NANPublish::internetSharingFromClient(*sharing, policy);
  }
  return settings;
}

}  // namespace

std::vector<NANDatapath::SecurityConfiguration> securityFromClient(
    const hopkit::WiFiAwarePublishDatapathSecurityConfiguration& client, std::span<const NANCipherSuite> suites) {
  if (client.passphraseList.size() > mostPassphrases) throw WiFiError{PeerlinkError::invalidSecurityParameters};
  auto keys = client.pmkList;
  // Any stranger can agree on a key, so the zero key counts only if the client gives nothing else.
  const auto isZero = [](const auto& key) { return NANPMK::fromData(key.bytes()) == NANPMK::zero(); };
  const bool mayAgree = std::erase_if(keys, isZero) > 0;

  const auto firstKey = keys.empty() ? std::nullopt : NANPMK::fromData(keys.front().bytes());
  const auto pmkID = client.pmkID ? NANPMK::ID::fromData(*client.pmkID) : std::nullopt;
  if (const auto suite = preferredPublicKeySuite(suites); suite && firstKey && pmkID)
    return {{*suite, *firstKey, pmkID}};

  const auto suite = sharedKeySuite(suites);
  std::vector<NANDatapath::SecurityConfiguration> list;
  for (const auto& bytes : keys) {
    if (const auto key = NANPMK::fromData(bytes.bytes())) list.push_back({suite, *key});
  }
  for (const auto& text : client.passphraseList) {
    auto passphrase = NANPassphrase::make(asText(text.bytes()));
    if (passphrase) list.push_back({.cipherSuite = suite, .passphrase = std::move(passphrase)});
  }
  if (list.empty() && mayAgree) list.push_back({suite, NANPMK::zero()});
  if (!list.empty()) return list;
  engineLogger.logError("Refusing a client that asks for security and gives no usable key or passphrase");
  throw WiFiError{PeerlinkError::invalidSecurityParameters};
}

NANServiceName serviceNameFromClient(std::string_view text) {
  return orRefuse(NANServiceName::validate(text), PeerlinkError::invalidRequest);
}

NANSubscribe::Configuration configurationFromClient(const hopkit::WiFiAwareSubscribeConfiguration& request,
                                                    NANServiceName name, const NANLink& link) {
  const auto authentication = authenticationFor(request.authenticationType, link.components->preferences);
  return {.instanceID = unassignedInstanceID,
          .serviceName = std::move(name),
          .serviceSpecificInfo = admitInfo({.blob = request.serviceSpecificInfo}, link, authentication.has_value()),
          .enableFastDiscovery = request.fastDiscoveryConfiguration.has_value(),
          .authenticationType = authentication};
}

NANPublish::Configuration configurationFromClient(
    const hopkit::WiFiAwarePublishConfiguration& request, NANServiceName name, const NANLink& link,
    const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy) {
  auto settings = settingsFromClient(request, std::move(name), link, policy);
  const auto given = request.serviceSpecificInfo.value_or(hopkit::WiFiAwarePublishServiceSpecificInfo{});
  auto info = admitInfo({.instanceName = given.instanceName, .textInfo = given.txtRecordData, .blob = given.blob}, link,
                        settings.authenticationType.has_value());
  return NANPublish::Configuration{std::move(settings), std::move(info)};
}

/// The size is added up here, because the encoder leaves out a value that is too long for an attribute.
bool fitsIntoOneRequest(const NANGenericServiceProtocol& info, const NANLink& link, bool isSealed) {
  constexpr std::size_t envelopeSize = 4;  // The envelope is an OUI and a protocol type.
  constexpr std::size_t attributeHeaderSize = 3;
  const auto sizeOf = [](const auto& value) { return value ? attributeHeaderSize + value->size() : 0; };
  return envelopeSize + (isSealed ? authenticationMessageOverhead : 0) + sizeOf(info.instanceName) +
             sizeOf(info.textInfo) + sizeOf(info.blob) <=
         link.driver().maximumServiceInfoSize();
}

}  // namespace peerlink
