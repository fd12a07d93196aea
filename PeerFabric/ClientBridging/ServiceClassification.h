#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"

/// What the daemon knows about particular services of its clients.
namespace peerlink {

NANDatapath::ServiceType serviceTypeForTrafficRegistration(std::string_view service);

/// False for the low-latency services other than Vidcast.
bool isAdaptiveOrVidcast(std::string_view service);

/// What the datapaths of an offloaded DNS-SD service are asked for with.
hopkit::WiFiAwareServiceType datapathServiceType(const DNSRecords::Identifier& service);

/// A Fennel peer says that it starts or stops a service with us.
struct PeerServiceEvent {
  hopkit::FennelTrafficRegistrationConfiguration configuration;
  bool isStart = false;

  /// From the code in the peer's data-path state; none for one that means nothing of the kind.
  static std::optional<PeerServiceEvent> fromCode(std::uint8_t code, const WiFiAddress& peer);

  bool operator==(const PeerServiceEvent&) const = default;
};

}  // namespace peerlink
