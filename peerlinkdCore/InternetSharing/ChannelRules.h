#pragma once

#include <span>

#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/NANService/InternetSharingPolicyChannelState.h"

/// A radio that serves an access point and a low-latency datapath on different channels must keep switching between
/// them. These rules tell when it does better to leave its access point and take its internet from the peer.
///
/// The driver's preferred channel list (PCL) holds the channels that the radio has to visit. Channel 0 stands for no
/// infrastructure connection.
namespace peerlink {

/// What the rules need to know of the device that would request internet.
struct RequesterRadio {
  ChannelInformation infraChannel;
  bool supportsSimultaneousDualBand = false;
};

/// The requester's rule. It gives the reason to ask a provider for internet, or none.
std::optional<InternetSharingPolicyChannelState> reasonToRequestInternet(RequesterRadio requester,
                                                                         ChannelInformation providerChannel,
                                                                         std::size_t preferredChannelCount);

/// The provider's rule. It gives the reason for which the requester is taken to need internet.
InternetSharingPolicyChannelState channelStateOfRequester(RequesterRadio requester,
                                                          std::span<const Channel> preferredChannels);

/// Tells whether the low-latency datapath is still of use once the requester has gone back to its access point.
bool parentCanRunWithoutSharing(RequesterRadio requester, std::span<const Channel> preferredChannels);

}  // namespace peerlink
