/*
 * Keeps the registrations that clients of this machine have made, those that peers have made
 * towards it, and reservations. Edits by clients and news from peers go through `change`, which
 * compares the state before and after and tells the owner once if it differs. `refusal` is the
 * gate for conflicts: it searches all three collections, ends parked entries that have outstayed
 * their time, and turns a remaining conflict into an error.
 */
#include "peerlinkdCore/FennelTraffic/TrafficRegistrations.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/Errors/ExplainedError.h"
#include "peerlinkdCore/Analytics/EventMetricsCommunicator.h"
#include "peerlinkdCore/Components/ActivityCoordinatorControls.h"
#include "peerlinkdCore/Components/Components.h"
#include "peerlinkdCore/FennelLink/FennelLink.h"
#include "peerlinkdCore/FennelTraffic/Conflicts.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {

using FennelActionFrame::UnicastMasterIndicationOptions;

// Both directions share `session_`. The responder side also gets a callback to the owner, for
// changes that happen outside `change`.
TrafficRegistrations::TrafficRegistrations(Owner& owner, FennelLink& link)
    : owner_{owner},
      link_{link},
      initiator_{*this, link, session_},
      responder_{link, session_, [this] { owner_.registrationsChanged(); }} {}

/// Tells the owner if `edit` has changed a table, even if it has then failed.
void TrafficRegistrations::change(std::invocable auto edit) {
  // Reservations have no revision, but their size is enough here: an edit either adds one or
  // removes one, never both.
  const auto version = [this] {
    return std::tuple{reservations_.size(), initiator_.table().revision(), responder_.table().revision()};
  };
  const auto tell = [&, before = version()] {
    if (version() != before) owner_.registrationsChanged();
  };
  try {
    edit();
  } catch (const WiFiError&) {
    tell();
    throw;
  }
  tell();
}

// The requests of clients

void TrafficRegistrations::reserve(const Registration& reservation) {
  change([&] {
    if (auto refused = refusal(reservation, Request::reservation)) throw ExplainedError{std::move(refused->error)};
    reservations_.push_back(RegistrationKey::of(reservation));
  });
}

// Removes a single match, so a service that was reserved twice needs two calls. An unknown
// reservation is ignored.
void TrafficRegistrations::unreserve(const Registration& reservation) {
  const auto found = std::ranges::find(reservations_, RegistrationKey::of(reservation));
  if (found != reservations_.end()) change([&] { reservations_.erase(found); });
}

void TrafficRegistrations::set(const Registration& registration) {
  change([&] { initiator_.set(registration); });
}

void TrafficRegistrations::update(const Registration& registration) {
  change([&] { initiator_.update(registration); });
}

/// A session that this side ends is over in both directions.
void TrafficRegistrations::clear(const Registration& registration) {
  change([&] {
    initiator_.clear(registration);
    const auto key = RegistrationKey::of(registration);
    const auto* opposite = responder_.table().find(key);
    if (opposite == nullptr) return;
    // The reason is put together before the call, while `opposite` still points to a live entry.
    responder_.clear(key, fmt::format("cleared initiator registration to {}{}", key.peer,
                                      opposite->isParked() ? " while in recovery" : ""));
  });
}

// Tries out the way to the peer by really registering the connectivity service, and leaves that
// registration in place on success. The result is 0, busy for a conflict, the driver's status, or
// `operationNotSupported` for another `WiFiError`.
std::int32_t TrafficRegistrations::queryVidcastConnectivity(const WiFiAddress& peer) {
  if (refusal({hopkit::services::vidcast, peer.macAddressObject()}, Request::registration)) {
    return platform::errors::busy;
  }
  try {
    set({hopkit::services::vidcastConnectivity, peer.macAddressObject()});
    return 0;
  } catch (const WiFiError& error) {
    const auto* status = std::get_if<Morvane80211Status>(&error.payload());
    return status != nullptr ? rawValue(*status) : std::int32_t{platform::errors::operationNotSupported};
  }
}

// Conflicts

auto TrafficRegistrations::availabilityConflict(const hopkit::FennelTrafficRegistrationService& service)
    -> std::optional<Refusal> {
  return refusal({service}, Request::availability);
}

void TrafficRegistrations::admit(const Registration& registration) {
  if (auto refused = refusal(registration, Request::registration)) throw ExplainedError{std::move(refused->error)};
}

/// The entries that this ends blocked nothing any more, so no service's availability changes here.
auto TrafficRegistrations::refusal(const Registration& configuration, Request request) -> std::optional<Refusal> {
  const auto wanted = RegistrationKey::of(configuration);
  // Other requests pass no peer, and the search then judges the service by itself: with a Tandem
  // running to one peer, a registration to a second is refused, while asking about Tandem in
  // general is not.
  const bool namesPeer = request == Request::registration || request == Request::recovery;
  const auto peer = namesPeer ? std::optional{wanted.peer} : std::nullopt;
  const auto [conflict, staleInitiators, staleResponders] =
      findConflictingService({reservations_, initiator_.table(), responder_.table()}, wanted.service, peer, now());

  // Stale entries are ended even when another entry still causes a refusal.
  for (const auto& key : staleInitiators) giveUp(key);
  for (const auto& key : staleResponders) {
    const auto successor = peer ? fmt::format("registration for {} to {}", wanted.service, *peer)
                                : fmt::format("reservation for {}", wanted.service);
    responder_.clear(
        key, fmt::format("new {} while in recovery for {}", successor, responder_.table().find(key)->timeParked()));
  }
  if (!conflict) return std::nullopt;

  // An availability check or a recovery is refused silently, a reservation with a log line, and a
  // registration with a log line and an analytics event.
  if (request == Request::registration || request == Request::reservation) {
    interfaceLogger.logError("Rejecting {} because of conflict with {}", wanted.service, conflict->description);
  }
  if (request == Request::registration)
    EventMetricsCommunicator::sendServiceRejection(conflict->service, wanted.service);
  return Refusal{
      Registration::localizedErrorForConflict(conflict->service, wanted.service, userAssignedDeviceName().value_or(""),
                                              configuration.localization.value_or("")),
      conflict->endsAt};
}

void TrafficRegistrations::giveUp(const RegistrationKey& parked) {
  // This must be a copy, because clearing removes the entry and the block below runs later.
  const auto registration = initiator_.table().find(parked)->configuration;
  // Only the initiator side is cleared. The same key may also be among the stale responders in
  // `refusal`, which still looks up that entry's parked time.
  initiator_.clear(registration);
  p2pMain().async(
      [coordinator = link_.components->activityCoordinator, registration] { coordinator->endActivity(registration); });
}

// Peers

void TrafficRegistrations::peerHeard(FennelPeer& peer, bool isNew,
                                     std::optional<UnicastMasterIndicationOptions> indication) {
  change([&] {
    // Both sides note the peer before its indication is handled, so a new peer is asked for
    // recovery before its start has any effect.
    initiator_.peerHeard(peer, isNew);
    responder_.peerHeard(peer);
    if (indication) handleIndication(*indication, peer);
  });
}

// What a peer starts makes this machine the responder, while the other two options concern
// registrations that this side initiated. Options beyond these are ignored.
void TrafficRegistrations::handleIndication(UnicastMasterIndicationOptions option, const FennelPeer& peer) {
  if (const auto event = PeerServiceEvent::fromOption(option, peer.macAddress)) {
    if (event->isStart) return responder_.start(event->configuration, peer);
    responder_.stop(RegistrationKey::of(event->configuration));
  } else if (option == UnicastMasterIndicationOptions::recovery) {
    initiator_.peerRequestedRecovery(peer.macAddress);
  } else if (option == UnicastMasterIndicationOptions::disconnectedInfrastructureForRetroMode) {
    initiator_.peerLeftInfrastructure(peer.macAddress);
  }
}

void TrafficRegistrations::peerLost(const WiFiAddress& peer) {
  change([&] {
    // Parking keeps the entries, so the peer can take them up again when it returns.
    const auto initiated = initiator_.park(peer);
    const auto responded = responder_.park(peer);
    if (initiated + responded == 0) return;
    interfaceLogger.log("Aged out {} with total traffic registrations: {}, total responder traffic registrations: {}",
                        peer, initiated, responded);
  });
}

// Queries

bool TrafficRegistrations::hasTrafficWith(const WiFiAddress& peer) const {
  return !initiator_.table().withPeer(peer).empty() || !responder_.table().withPeer(peer).empty();
}

std::vector<WiFiAddress> TrafficRegistrations::assistedDiscoveryPeers() const {
  std::vector<WiFiAddress> peers;
  for (const auto& [key, entry] : initiator_.table().entries()) {
    if (key.service == hopkit::services::assistedDiscovery && !entry.isParked()) peers.push_back(key.peer);
  }
  return peers;
}

// Parked registrations count too, and a service registered in both directions counts twice.
std::size_t TrafficRegistrations::size() const {
  return reservations_.size() + initiator_.table().entries().size() + responder_.table().entries().size();
}

}  // namespace peerlink
