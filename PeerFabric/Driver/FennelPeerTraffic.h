#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/Channel.h"
#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"

namespace peerlink {

/// Traffic for which the driver is to reserve time on the Fennel link.
struct FennelPeerTraffic {
  /// What the driver tells traffic apart by. Several transactions have the same record, and a traffic registration may
  /// have that of a transaction.
  struct Record {
    hopkit::FennelTrafficRegistrationService service;
    std::uint32_t latencyClass = 0;
    WiFiAddress peer;

    auto operator<=>(const Record&) const = default;
  };

  Record record() const;
  bool operator==(const FennelPeerTraffic&) const = default;

  hopkit::FennelTrafficRegistrationService service;
  std::optional<WiFiAddress> peer;
  /// When a transaction is given, its own service is registered instead of `service`.
  std::optional<hopkit::PeerlinkSPITransactionType> transaction;
  Channel preferredChannel;
  Channel secondaryPreferredChannel;
  hopkit::FennelTrafficRegistrationOptions options = 0;
  std::optional<WiFiAddress> ssidHash;
};
BOOST_DESCRIBE_STRUCT(FennelPeerTraffic::Record, (), (service, latencyClass, peer))

}  // namespace peerlink
