#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/ChannelInformation.h"

namespace peerlink {

/// The infrastructure network that the radio is associated with.
struct WiFiNetwork {
  std::string ssid;
  WiFiAddress bssid;
  ChannelInformation channelInfo;

  bool operator==(const WiFiNetwork&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiNetwork, (), (ssid, bssid, channelInfo))

/// Why the daemon asks the system to leave the infrastructure network.
BOOST_DEFINE_ENUM_CLASS(InfrastructureDisableReason, infrastructureRelayEnabled, lowLatencyRequired, unspecified)

}  // namespace peerlink
