#include "peerlinkdCore/NANDiscovery/NANSubscribeAuthenticator.h"

#include "PeerFabric/NAN/NANTimeouts.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

namespace peerlink::NANSubscribe {

Authenticator::Authenticator(NANDiscoveryInstance& subscribe, const Configuration& configuration,
                             NANKnownPublishers& publishers)
    : subscribe_{subscribe},
      configuration_{configuration},
      statuses_{publishers.publishersAuthenticationStatus},
      longTermPairingKeys_{subscribe.loadPairingKeys(configuration.serviceName)} {
  longTermPairingKeys_.setUpdatedPairedDevicesHandler([&publishers] { publishers.clearBlacklist(); });
}

void Authenticator::handleAuthentication(const NANPeerServiceIdentifier& publisher, const Service& service) {
  if (const auto known = statuses_.find(publisher); known != statuses_.end()) {
    // One request at a time: a response does not tell which request it answers, so it could bring former information.
    if (std::holds_alternative<Status::RequestGenerated>(known->second.state) && !known->second.isExpired()) return;
    const bool hasChanged = service.infoMarker().differsFrom(known->second.marker);
    if (hasChanged || known->second.isExpired()) statuses_.erase(known);
    if (!hasChanged) return;
  }
  request(publisher, service);
}

void Authenticator::request(const NANPeerServiceIdentifier& publisher, const Service& service) {
  const auto& extension = service.serviceDescriptorExtension;
  const auto announced =
      extension && extension->serviceInfo ? extension->serviceInfo->genericServiceProtocol() : std::nullopt;
  if (!announced) {
    return logger.logError(
        "Unable to generate an authentication follow up message for {} because no service specific info was found in "
        "the publish",
        publisher);
  }
  const auto generated = longTermPairingKeys_.generateAuthenticationRequest(
      publisher.peerAddress, *announced,
      {configuration_.oweKeys, subscribe_.ownAddress(), configuration_.serviceSpecificInfo});
  if (!generated) {
    logger.logError("Failed while generating the authentication follow up message for {}", publisher);
    statuses_.insert_or_assign(publisher, Status{Status::Blacklisted{}, service.infoMarker()});
    return;
  }
  const Status::RequestGenerated waiting{generated->responseKeys, generated->pmk};
  statuses_.insert_or_assign(publisher, Status{waiting, service.infoMarker()});
  logger.log("Providing encrypted follow up to {}", publisher);
  subscribe_.sendFollowUp(generated->message, NANGenericServiceProtocol::AttributeFilter::proprietary, publisher);
}

/// A response does not tell which request it answers. The first may have answered a former one and hold former
/// information, so a later one replaces it for as long as a response may take.
auto Authenticator::handleResponse(const NANGenericServiceProtocol& response, const NANPeerServiceIdentifier& publisher)
    -> std::optional<Verified> {
  const auto fail = [&](std::string_view how) {
    logger.logError("Received an authentication response from {} but failed to verify {}", publisher, how);
    return std::nullopt;
  };
  const auto known = statuses_.find(publisher);
  const auto* state = known != statuses_.end() ? &known->second.state : nullptr;
  const auto* former = std::get_if<Status::Authenticated>(state);
  if (former != nullptr && (now() - known->second.lastUpdated > authenticationStatusTimeout ||
                            !response.customAttributes().encryptedSignature)) {
    return std::nullopt;
  }
  const auto* waiting = former != nullptr ? &*former->request : std::get_if<Status::RequestGenerated>(state);
  if (waiting == nullptr) return fail("the peer because missing peer's public OWE key or authentication state");

  const auto info =
      LongTermPairingKeys::verifyAuthenticationResponse(response, waiting->authenticationKeys, configuration_.oweKeys);
  if (!info) return fail("because authentication failed");
  const auto& key = waiting->pmk;
  if (!key) return fail("because PMK generation failed");
  if (isReplay(statuses_, publisher, *key)) return fail("because the response belongs to another publish");

  if (former != nullptr && former->publisherInfo == info) return std::nullopt;
  known->second = Status{Status::Authenticated{*key, *waiting, *info}, known->second.marker};
  return Verified{known->second.marker, *info};
}

}  // namespace peerlink::NANSubscribe
