/*
 * Sorts services into low-latency and adaptive kinds and turns a Fennel peer's indication option
 * into a start or stop event. The string-based checks and the record-based one keep separate
 * lists, so a service added to one is not known to the other. The event lookup relies on a single
 * table that pairs options with service names.
 */
#include "PeerFabric/ClientBridging/ServiceClassification.h"

namespace peerlink {
namespace {

namespace services = hopkit::services;

using UMIOption = FennelActionFrame::UnicastMasterIndicationOptions;

struct IndicatedService {
  const char* service;
  UMIOption start;
  UMIOption stop;
};

// A service appears twice when two option pairs announce it; both then give events with the same
// service name.
constexpr IndicatedService indicatedServices[] = {
    {services::vidcast, UMIOption::legacyVidcastStart, UMIOption::legacyVidcastStop},
    {services::vidcast, UMIOption::realtimeVidcastStart, UMIOption::realtimeVidcastStop},
    {services::realTimeMode, UMIOption::realtimeStartRequest, UMIOption::realtimeStopRequest},
    {services::deviceToDeviceMigration, UMIOption::highThroughputStart, UMIOption::highThroughputStop},
    {services::deskspan, UMIOption::deskspanStart, UMIOption::deskspanStop},
    {services::tandem, UMIOption::legacyTandemStart, UMIOption::legacyTandemStop},
    {services::tandem, UMIOption::tandemStart, UMIOption::tandemStop},
    {services::mpRemoteCamera, UMIOption::mpRemoteCameraStart, UMIOption::mpRemoteCameraStop},
};

}  // namespace

NANDatapath::ServiceType serviceTypeForTrafficRegistration(std::string_view service) {
  const bool isLowLatency =
      service == services::vidcast || service == services::tandem || service == services::remoteCamera;
  return isLowLatency ? NANDatapath::ServiceType::lowLatency : NANDatapath::ServiceType::adaptive;
}

// For example, tandem is low-latency and gives false, while a name that no list knows is adaptive
// and gives true.
bool isAdaptiveOrVidcast(std::string_view service) {
  return service == services::vidcast ||
         serviceTypeForTrafficRegistration(service) == NANDatapath::ServiceType::adaptive;
}

hopkit::WiFiAwareServiceType datapathServiceType(const DNSRecords::Identifier& service) {
  using DNSRecords::Identifier;
  for (const auto* lowLatency : {&Identifier::vidcast, &Identifier::vidcastPeerToPeer, &Identifier::aurel,
                                 &Identifier::braidnet, &Identifier::panefeed}) {
    // Compares whole identifiers: the name without regard to case, but also protocol and version,
    // so "_vidcast" over UDP is adaptive.
    if (service == *lowLatency) return hopkit::WiFiAwareServiceType::lowLatency;
  }
  return hopkit::WiFiAwareServiceType::adaptive;
}

std::optional<PeerServiceEvent> PeerServiceEvent::fromOption(UMIOption option, const WiFiAddress& peer) {
  for (const auto& [service, start, stop] : indicatedServices) {
    if (option == start || option == stop) return PeerServiceEvent{{service, peer.macAddressObject()}, option == start};
  }
  return std::nullopt;
}

}  // namespace peerlink
