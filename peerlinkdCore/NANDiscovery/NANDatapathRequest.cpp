/*
 * Turns a client's request for a datapath into the configuration with which the initiator starts
 * it, or logs the reason and throws. The subscribe has to match the service name and have
 * discovered the publisher before its announcement is used. Internet sharing is settled next,
 * because it decides the kind of data interface, and that in turn affects which key may be used.
 * The interface is ensured last, so that a refused request does not bring one into being.
 */
#include "peerlinkdCore/NANDiscovery/NANDatapathRequest.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"
#include "peerlinkdCore/NANDiscovery/NANServiceRequests.h"
#include "peerlinkdCore/NANDiscovery/NANSubscribeInstance.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {
namespace {

// The reason goes to the log alone, and the error carries just the code.
[[noreturn]] void refuseDatapath(PeerlinkError code, std::string_view reason) {
  engineLogger.logError("{}", reason);
  throw WiFiError{code};
}

// A publisher without a known service gives an empty marker, whose public key is missing, so
// callers must allow for none.
NANPeer::Service::InfoMarker infoMarkerOf(const NANPeerServiceIdentifier& publisher,
                                          const NANSubscribe::Instance& subscribe) {
  const auto* service = subscribe.publishers().service(publisher);
  return service != nullptr ? service->infoMarker() : NANPeer::Service::InfoMarker{};
}

/// Chooses the key of one datapath. In order of preference it is the client's own, the one that pairing has left, or
/// one agreed by OWE from the public key that the publisher announces.
class SecurityChoice {
 public:
  using KeyOrigin = NANDatapath::KeyOrigin;
  using Security = std::optional<NANDatapath::SecurityConfiguration>;

  // Keeps references into the subscribe and a view of the link's cipher suites, so it must not
  // outlive either. It is meant to be used within one expression.
  SecurityChoice(const NANSubscribe::Instance& subscribe, const NANPeerServiceIdentifier& publisher,
                 const NANLink& link)
      : subscribe_{subscribe},
        name_{subscribe.configuration().serviceName},
        isPaired_{subscribe.configuration().hasAuthenticationType()},
        publisher_{publisher},
        suites_{link.nanCapabilities.supportedCipherSuites},
        mustEncrypt_{link.components->preferences.automaticallyUseEncryption.get()} {}

  /// Gives none for an open datapath.
  Security choose(const hopkit::WiFiAwareDatapathConfiguration& request, bool requestsInternet) const {
    const auto* extension = extensionThatRequiresSecurity();
    const bool hasOwnKey = request.pmk || request.pmkID || request.passphrase;
    // A provider of internet may hold a key for each requester, which its one publish does not announce.
    if (hasOwnKey && (extension != nullptr || requestsInternet)) return fromClient(request);
    if (extension != nullptr) {
      // Without a common suite, or with automatic encryption switched off, neither key is taken
      // and the refusals below decide.
      const auto suite = preferredSharedKeySuite(suites_);
      if (suite && mustEncrypt_ && isPaired_) return {{*suite, pairedKey(), {}, {}, KeyOrigin::pairing}};
      if (suite && mustEncrypt_) return {{*suite, agreedKey(), {}, {}, KeyOrigin::agreement}};
    }
    // A client's key that was not used above is refused here instead of being dropped silently.
    // For example, a PMK for a publisher that does not require security, with no internet
    // requested, ends here even if encryption is not demanded.
    if (hasOwnKey || mustEncrypt_ || isPaired_) {
      refuse(fmt::format(
          "Unable to derive a security configuration but encryption required: {}, authentication required: {}",
          mustEncrypt_, isPaired_));
    }
    // Reached when nothing on our side asks for security but the publisher does. If it does not
    // either, the datapath is open.
    if (extension != nullptr) {
      refuse(fmt::format("Publisher {} {} requires security, but no security configuration was provided or derivable",
                         publisher_, name_));
    }
    return std::nullopt;
  }

 private:
  using Extension = NANAttribute::ServiceDescriptorExtension;

  [[noreturn]] static void refuse(std::string_view reason) {
    refuseDatapath(PeerlinkError::invalidSecurityParameters, reason);
  }

  // Gives null if the service is unknown, has no such extension or does not set the flag. The
  // pointer leads into what the subscribe knows of the publisher and is good for as long as that
  // stays unchanged.
  const Extension* extensionThatRequiresSecurity() const {
    const auto* service = subscribe_.publishers().service(publisher_);
    if (service == nullptr || !service->serviceDescriptorExtension) return nullptr;
    const auto& extension = *service->serviceDescriptorExtension;
    return extension.control.contains(NANServiceDescriptorExtensionFlag::securityRequired) ? &extension : nullptr;
  }

  NANDatapath::SecurityConfiguration fromClient(const hopkit::WiFiAwareDatapathConfiguration& request) const {
    // Puts the single key into the lists that a publish uses, so that one conversion serves both
    // sides.
    hopkit::WiFiAwarePublishDatapathSecurityConfiguration given{.pmkID = request.pmkID};
    if (request.pmk) given.pmkList.push_back(*request.pmk);
    if (request.passphrase) given.passphraseList.push_back(*request.passphrase);
    auto security = securityFromClient(given, suites_).front();
    // Pairing brings its own key, so a client's key beside it is refused. This comes after the
    // conversion because the message says whether a PMKID was given.
    if (isPaired_) {
      refuse(fmt::format("Unable to derive security parameters with client-provided PMK{} with authentication type",
                         security.pmkID ? " and PMKID" : ""));
    }
    // Moves the passphrase out, so that the configuration goes on with just the key derived from
    // it. Suite, service name and publisher address all enter, so the same passphrase gives
    // another key for another publisher.
    if (const auto passphrase = std::exchange(security.passphrase, std::nullopt)) {
      security.key = passphrase->pmk(security.cipherSuite, name_, publisher_.peerAddress);
    }
    return security;
  }

  // There is a key only after the authentication exchange with this publisher has succeeded. Until
  // then the datapath is refused and does not fall back to OWE.
  NANPMK pairedKey() const {
    if (auto key = subscribe_.publishers().pmk(publisher_)) return *key;
    refuse(fmt::format("Unable to find an authenticated PMK for the discovered publisher {} {}", publisher_, name_));
  }

  // Fails in two ways that the log keeps apart: the publisher has announced no public key, or it
  // has announced one from which no PMK can be derived.
  NANPMK agreedKey() const {
    const auto publicKey = infoMarkerOf(publisher_, subscribe_).publicKey();
    if (!publicKey) {
      refuse(fmt::format("Unable to find security parameters included for the discovered publisher {} {}", publisher_,
                         name_));
    }
    if (auto key = subscribe_.configuration().oweKeys.pmk(*publicKey, OWEKeys::Role::subscriber)) return *key;
    refuse(fmt::format("Failed to derive the PMK using the OWE keys for {} and the publisher {} {}", subscribe_,
                       publisher_, name_));
  }

  const NANSubscribe::Instance& subscribe_;
  const NANServiceName& name_;
  const bool isPaired_;
  const NANPeerServiceIdentifier publisher_;
  const std::span<const NANCipherSuite> suites_;
  const bool mustEncrypt_;
};

/// Beside what the client tells about itself, this names the subscribe, by which the publisher finds what it knows of
/// this subscriber.
NANGenericServiceProtocol initiatorInfo(const hopkit::WiFiAwareDatapathConfiguration& request,
                                        const NANSubscribe::Configuration& subscribe) {
  const auto& given = request.serviceSpecificInfo;
  auto info = given ? attributesFromClient(*given) : NANGenericServiceProtocol{};
  auto& custom = info.modifyCustomAttributes();
  custom.datapathSubscribeID = subscribe.instanceID;
  // The publisher needs our public key to reach the PMK that `agreedKey()` derives. With pairing
  // the key stems from the authentication exchange, so none is sent.
  if (!subscribe.hasAuthenticationType()) custom.publicKey = subscribe.oweKeys.publicKey();
  return info;
}

}  // namespace

NANDatapath::Configuration configurationFromClient(
    const hopkit::WiFiAwareDatapathConfiguration& request, const NANServiceName& name,
    const NANSubscribe::Instance& subscribe, NANLink& link,
    const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy) {
  const auto& result = request.discoveryResult;
  const NANPeerServiceIdentifier publisher{result.publishID, WiFiAddress::fromMacAddress(result.publisherAddress)};
  if (subscribe.configuration().serviceName != name) {
    refuseDatapath(
        PeerlinkError::invalidHandle,
        fmt::format("{} did not match with the service name provided for the datapath: {}", subscribe, name));
  }
  // The publisher's ID and address come from the client's copy of a discovery result, which may be
  // out of date by now.
  if (!subscribe.publishers().isDiscovered(publisher)) {
    refuseDatapath(PeerlinkError::invalidHandle,
                   fmt::format("Unable to start datapath because {} has not discovered {}", subscribe, publisher));
  }

  // Public key and update indicator are taken from one marker, so that they belong to the same
  // announcement.
  const auto announced = infoMarkerOf(publisher, subscribe);
  NANDatapath::Configuration configuration{
      .instanceID = unassignedInstanceID,
      .initiatorSubscribeID = subscribe.instanceID(),
      .serviceName = name,
      .responderPublishID = publisher.instanceID,
      .responderManagementAddress = publisher.peerAddress,
      .responderPublicKey = announced.publicKey(),
      .responderUpdateIndicator = announced.updateIndicator,
      .serviceType = NANDatapath::serviceTypeFromClient(rawValue(request.serviceType)),
      .serviceSpecificInfo = initiatorInfo(request, subscribe.configuration())};
  if (const auto& sharing = request.internetSharingConfiguration) {
    configuration.internetSharingConfiguration = NANDatapath::internetSharingFromClient(*sharing, policy);
  }
  // The sharing configuration must be filled in by now, since the kind of interface is read from
  // the whole configuration.
  const auto ndiKind = ndiKindOf(configuration);
  configuration.securityConfiguration =
      SecurityChoice{subscribe, publisher, link}.choose(request, /*requestsInternet=*/ndiKind == NDIKind::sharing);
  // The address exists only once the interface does, so this creates it if need be. Everything
  // that can refuse the request has to come before.
  configuration.initiatorDataAddress = link.secondaryInterfaces().ensureNDI(ndiKind).macAddress.get();
  return configuration;
}

}  // namespace peerlink
