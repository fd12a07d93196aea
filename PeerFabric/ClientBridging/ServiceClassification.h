#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/DNSRecords/DNSRecords.h"
#include "PeerFabric/Fennel/UnicastMasterIndicationOptions.h"
#include "PeerFabric/NANService/NANDatapathTypes.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"

/// What the daemon knows about particular services of its clients.
namespace peerlink {

NANDatapath::ServiceType serviceTypeForTrafficRegistration(std::string_view service);

/// False for the low-latency services other than Vidcast.
bool isAdaptiveOrVidcast(std::string_view service);

/// The service type with which the datapaths of an offloaded DNS-SD service are requested.
hopkit::WiFiAwareServiceType datapathServiceType(const DNSRecords::Identifier& service);

/// A Fennel peer says that it starts or stops a service with us.
struct PeerServiceEvent {
  hopkit::FennelTrafficRegistrationConfiguration configuration;
  bool isStart = false;

  /// Gives none for an option that neither starts nor stops a service.
  static std::optional<PeerServiceEvent> fromOption(FennelActionFrame::UnicastMasterIndicationOptions option,
                                                    const WiFiAddress& peer);

  bool operator==(const PeerServiceEvent&) const = default;
};

}  // namespace peerlink
