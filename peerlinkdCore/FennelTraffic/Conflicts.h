#pragma once

#include "peerlinkdCore/FennelTraffic/RegistrationTable.h"

/// Vidcast, Tandem and RemoteCamera exclude each other, and the last two run with one peer at a time. No other service
/// conflicts with anything. A parked registration keeps its place for a while, in case its peer returns.
namespace peerlink {

struct ServicesInForce {
  std::span<const RegistrationKey> reservations;
  const RegistrationTable& initiator;
  const RegistrationTable& responder;
};

struct Conflict {
  hopkit::FennelTrafficRegistrationService service;
  std::string description;          ///< "responder for Tandem from 02:11:22:33:44:55"
  std::optional<TimePoint> endsAt;  ///< The time at which a parked registration loses its place.
};

struct ConflictSearch {
  std::optional<Conflict> conflict;
  /// These parked registrations would conflict, but have lost their place. The caller must end them.
  std::vector<RegistrationKey> staleInitiators, staleResponders;
};

/// Without a peer, as for a reservation, a service never conflicts with itself.
ConflictSearch findConflictingService(const ServicesInForce& inForce,
                                      const hopkit::FennelTrafficRegistrationService& service,
                                      const std::optional<WiFiAddress>& peer, TimePoint time);

}  // namespace peerlink
