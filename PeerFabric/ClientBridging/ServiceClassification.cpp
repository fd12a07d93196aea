#include "PeerFabric/ClientBridging/ServiceClassification.h"

namespace peerlink {
namespace {

namespace services = hopkit::services;

struct PeerServiceEventCode {
  std::uint8_t code;
  const char* service;
  bool isStart;
};

// clang-format off
constexpr PeerServiceEventCode peerServiceEventCodes[] = {
    { 0, services::vidcast, true},                 {  1, services::vidcast, false},
    { 2, services::vidcast, true},                 {  3, services::vidcast, false},
    {14, services::realTimeMode, true},            { 15, services::realTimeMode, false},
    {16, services::deviceToDeviceMigration, true}, { 17, services::deviceToDeviceMigration, false},
    {21, services::deskspan, true},                { 22, services::deskspan, false},
    {23, services::tandem, true},                  { 24, services::tandem, false},
    {25, services::tandem, true},                  { 26, services::tandem, false},
    {32, services::mpRemoteCamera, true},          { 33, services::mpRemoteCamera, false},
                                                   {199, services::tandem, false},
};
// clang-format on

}  // namespace

NANDatapath::ServiceType serviceTypeForTrafficRegistration(std::string_view service) {
  const bool isLowLatency =
      service == services::vidcast || service == services::tandem || service == services::remoteCamera;
  return isLowLatency ? NANDatapath::ServiceType::lowLatency : NANDatapath::ServiceType::adaptive;
}

bool isAdaptiveOrVidcast(std::string_view service) {
  return service == services::vidcast ||
         serviceTypeForTrafficRegistration(service) == NANDatapath::ServiceType::adaptive;
}

hopkit::WiFiAwareServiceType datapathServiceType(const DNSRecords::Identifier& service) {
  using DNSRecords::Identifier;
  for (const auto* lowLatency : {&Identifier::vidcast, &Identifier::vidcastPeerToPeer, &Identifier::aurel,
                                 &Identifier::braidnet, &Identifier::panefeed}) {
    if (service == *lowLatency) return hopkit::WiFiAwareServiceType::lowLatency;
  }
  return hopkit::WiFiAwareServiceType::adaptive;
}

std::optional<PeerServiceEvent> PeerServiceEvent::fromCode(std::uint8_t code, const WiFiAddress& peer) {
  const auto* known = std::ranges::find(peerServiceEventCodes, code, &PeerServiceEventCode::code);
  if (known == std::end(peerServiceEventCodes)) return std::nullopt;
  return PeerServiceEvent{{known->service, peer.macAddressObject()}, known->isStart};
}

}  // namespace peerlink
