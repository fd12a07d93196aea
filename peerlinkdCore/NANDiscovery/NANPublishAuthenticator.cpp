#include "peerlinkdCore/NANDiscovery/NANPublishAuthenticator.h"

#include <algorithm>

#include "PeerFabric/NAN/NANTimeouts.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryInstance.h"

namespace peerlink::NANPublish {

Authenticator::Authenticator(NANDiscoveryInstance& publish, const Configuration& configuration)
    : publish_{publish},
      configuration_{configuration},
      longTermPairingKeys_{publish.loadPairingKeys(configuration.serviceName)} {
  longTermPairingKeys_.setUpdatedPairedDevicesHandler([this] { pairedDevicesUpdated(); });
}

ByteString Authenticator::authenticationToken() const {
  return longTermPairingKeys_.authenticationToken(configuration_.oweKeys(), publish_.ownAddress());
}

void Authenticator::handle(const NANGenericServiceProtocol& message, const NANPeerServiceIdentifier& subscriber) {
  const bool isRequest = message.customAttributes().publicKey.has_value();
  if (!isRequest && pmk(subscriber)) return;
  // A failed request never replaces an authentication, or a forged one could undo it.
  if (authenticate(message, subscriber) != Outcome::mayRetry || pmk(subscriber)) return;
  store(subscriber, {Status::RequestReceived{message}}, mostPending);
  expiryTimer_ = {authenticationStatusTimeout + 1s, nanMain(), [this] { dropExpired(); }};
}

auto Authenticator::authenticate(const NANGenericServiceProtocol& request, const NANPeerServiceIdentifier& subscriber)
    -> Outcome {
  const auto fail = [&](std::string_view reason, Outcome outcome = Outcome::refused) {
    loggerFor(LogCategory::publish).logError("Failed to authenticate {} because {}", subscriber, reason);
    return outcome;
  };
  if (!request.customAttributes().publicKey) return fail("missing public key in the authentication request");
  const auto response = longTermPairingKeys_.generateAuthenticationResponse(
      subscriber.peerAddress, request,
      {configuration_.oweKeys(), publish_.ownAddress(), configuration_.serviceSpecificInfo()});
  if (!response) return fail("authentication response generation failed", Outcome::mayRetry);
  const auto& key = response->pmk;
  if (!key) return fail("PMK generation failed");
  if (isReplay(subscribersAuthenticationStatus_, subscriber, *key) || std::ranges::count(supersededPMKs_, *key) > 0)
    return fail("the request belongs to another subscribe");

  if (const auto former = pmk(subscriber); former && former != key) {
    if (supersededPMKs_.size() >= mostAuthenticated) supersededPMKs_.pop_front();
    supersededPMKs_.push_back(*former);
  }
  store(subscriber, {Status::Authenticated{*key}}, mostAuthenticated);
  publish_.sendFollowUp(response->message, NANGenericServiceProtocol::AttributeFilter::proprietary, subscriber);
  return Outcome::answered;
}

std::optional<NANPMK> Authenticator::pmk(const NANPeerServiceIdentifier& subscriber) const {
  const auto status = subscribersAuthenticationStatus_.find(subscriber);
  return status != subscribersAuthenticationStatus_.end() ? status->second.pmk() : std::nullopt;
}

void Authenticator::store(const NANPeerServiceIdentifier& subscriber, Status status, std::size_t limit) {
  auto& statuses = subscribersAuthenticationStatus_;
  dropExpired();
  statuses.erase(subscriber);
  std::vector<std::pair<TimePoint, NANPeerServiceIdentifier>> sameKind;
  for (const auto& [other, known] : statuses) {
    if (known.state.index() == status.state.index()) sameKind.emplace_back(known.lastUpdated, other);
  }
  if (sameKind.size() >= limit) statuses.erase(std::ranges::min(sameKind).second);
  statuses.emplace(subscriber, std::move(status));
}

void Authenticator::dropExpired() {
  std::erase_if(subscribersAuthenticationStatus_, [](const auto& entry) { return entry.second.isExpired(); });
}

/// A look-up that finds no paired device reloads the store, so this may also run in the middle of `authenticate`.
void Authenticator::pairedDevicesUpdated() {
  if (!publish_.isActive()) return;
  dropExpired();
  for (const auto statuses = subscribersAuthenticationStatus_; const auto& [subscriber, status] : statuses) {
    const auto* pending = std::get_if<Status::RequestReceived>(&status.state);
    if (pending != nullptr) authenticate(pending->requestData, subscriber);
  }
}

}  // namespace peerlink::NANPublish
