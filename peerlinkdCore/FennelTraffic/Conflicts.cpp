#include "peerlinkdCore/FennelTraffic/Conflicts.h"

#include "PeerFabric/ClientBridging/ServiceClassification.h"

namespace peerlink {
namespace {

struct RegistrationSide {
  std::string_view noun;
  std::string_view preposition;
  TimeInterval recoveryWindow;  ///< How long a parked registration keeps its place.
};

constexpr RegistrationSide initiatorSide{.noun = "registration", .preposition = "to", .recoveryWindow = 300s};
constexpr RegistrationSide responderSide{.noun = "responder", .preposition = "from", .recoveryWindow = 20s};

struct ConflictRequest {
  const hopkit::FennelTrafficRegistrationService& service;
  std::optional<WiFiAddress> peer;
  TimePoint time;

  bool conflictsWith(const RegistrationKey& existing) const {
    if (!existing.isLowLatency()) return false;
    return existing.service != service || (peer && *peer != existing.peer && !isAdaptiveOrVidcast(service));
  }
};

std::optional<Conflict> searchSide(const RegistrationTable& table, const RegistrationSide& side,
                                   const ConflictRequest& request, std::vector<RegistrationKey>& stale) {
  for (const auto& [key, entry] : table.entries()) {
    if (entry.isParked() || !request.conflictsWith(key)) continue;
    return Conflict{key.service, fmt::format("{} for {} {} {}", side.noun, key.service, side.preposition, key.peer)};
  }
  for (const auto& [key, entry] : table.entries()) {
    if (!entry.isParked() || !request.conflictsWith(key)) continue;
    if (const auto endsAt = *entry.agedOutTime + side.recoveryWindow; request.time < endsAt) {
      return Conflict{key.service,
                      fmt::format("{} (in recovery for {}) for {} {} {}", side.noun, request.time - *entry.agedOutTime,
                                  key.service, side.preposition, key.peer),
                      endsAt};
    }
    stale.push_back(key);
  }
  return std::nullopt;
}

}  // namespace

ConflictSearch findConflictingService(const ServicesInForce& inForce,
                                      const hopkit::FennelTrafficRegistrationService& service,
                                      const std::optional<WiFiAddress>& peer, TimePoint time) {
  if (serviceTypeForTrafficRegistration(service) != NANDatapath::ServiceType::lowLatency) return {};
  for (const auto& reservation : inForce.reservations) {
    if (reservation.isLowLatency() && reservation.service != service) {
      return {.conflict = Conflict{reservation.service, "reservation for " + reservation.service}};
    }
  }
  const ConflictRequest request{service, peer, time};
  ConflictSearch search;
  search.conflict = searchSide(inForce.initiator, initiatorSide, request, search.staleInitiators);
  if (!search.conflict) search.conflict = searchSide(inForce.responder, responderSide, request, search.staleResponders);
  return search;
}

}  // namespace peerlink
