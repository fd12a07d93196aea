#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// How a requester's infrastructure channel relates to the channel of its datapath, which is its reason for wanting a
/// peer's internet. The raw values are sent to peers.
enum class InternetSharingPolicyChannelState : std::uint8_t {
  noInfrastructure = 0,
  on2_4GHz = 1,
  sameChannel = 2,
  differentChannel = 3,
  dfsChannel = 4,
};
BOOST_DESCRIBE_ENUM(InternetSharingPolicyChannelState, noInfrastructure, on2_4GHz, sameChannel, differentChannel,
                    dfsChannel)

}  // namespace peerlink
