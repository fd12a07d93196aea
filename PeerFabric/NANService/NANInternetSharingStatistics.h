#pragma once

#include <map>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/NANService/InternetSharingPolicyChannelState.h"

namespace peerlink {

/// What a device that shares its internet connection collects for analytics. The NAN interface keeps one for as long
/// as it provides.
struct NANInternetSharingStatistics {
  enum class Status { success, failed };
  BOOST_DESCRIBE_NESTED_ENUM(Status, success, failed)

  struct Provider {
    enum class SharingMode : std::uint8_t { bridged = 1, dhcpServer = 2 };
    BOOST_DESCRIBE_NESTED_ENUM(SharingMode, bridged, dhcpServer)

    SharingMode sharingMode = SharingMode::bridged;
    bool onEthernet = false;  ///< Whether the shared connection is wired.

    bool operator==(const Provider&) const = default;
  };

  /// The statistics of one requester, which it sends to the provider in its custom attributes.
  struct Requester {
    TimeInterval dhcpDelay;  ///< Sent as whole seconds in 32 bits, saturating.
    InternetSharingPolicyChannelState policy{};

    static Requester read(BinaryDecoder& in);
    void write(BinaryEncoder& out) const;

    bool operator==(const Requester&) const = default;
    BOOST_DESCRIBE_CLASS(Requester, (), (dhcpDelay, policy), (), ())
  };

  std::optional<Status> status{};  ///< None until the outcome is known.
  Provider provider{};
  std::map<NANPeerServiceIdentifier, Requester> requesters{};  ///< By datapath.
  bool submitted = false;

  bool operator==(const NANInternetSharingStatistics&) const = default;
};

}  // namespace peerlink
