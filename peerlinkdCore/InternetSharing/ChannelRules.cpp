/*
 * Decides from channels alone whether a device should take its internet from a peer. Requester and
 * provider each have a rule, and both rest on the same reasons for a single-band radio. The
 * functions keep no state.
 */
#include "peerlinkdCore/InternetSharing/ChannelRules.h"

#include <algorithm>

namespace peerlink {
namespace {

using ChannelState = InternetSharingPolicyChannelState;

/// Gives the reasons that hold for a single-band radio whatever the channel of the other side.
std::optional<ChannelState> singleBandReason(RequesterRadio requester) {
  if (requester.supportsSimultaneousDualBand) return std::nullopt;
  // Channel 0 must be tested before the band, since it stands for no connection.
  if (requester.infraChannel.channel() == Channel::zero) return ChannelState::noInfrastructure;
  if (requester.infraChannel.is2_4GHz()) return ChannelState::on2_4GHz;
  return std::nullopt;
}

bool hasDFSChannel(std::span<const Channel> channels) { return std::ranges::any_of(channels, &Channel::isDFS); }

}  // namespace

std::optional<ChannelState> reasonToRequestInternet(RequesterRadio requester, ChannelInformation providerChannel,
                                                    std::size_t preferredChannelCount) {
  const auto ownChannel = requester.infraChannel;
  // With one channel to visit there is no switching between channels, so neither DFS nor a
  // difference counts.
  if (ownChannel.isSameChannel(providerChannel) || preferredChannelCount < 2) {
    return singleBandReason(requester);
  }
  return providerChannel.isDFS() || ownChannel.isDFS() ? ChannelState::dfsChannel : ChannelState::differentChannel;
}

ChannelState channelStateOfRequester(RequesterRadio requester, std::span<const Channel> preferredChannels) {
  if (const auto reason = singleBandReason(requester)) return *reason;
  // The size is tested before DFS, so a list of only channel 100 gives sameChannel. An empty list
  // gives differentChannel.
  if (preferredChannels.size() == 1) return ChannelState::sameChannel;
  return hasDFSChannel(preferredChannels) ? ChannelState::dfsChannel : ChannelState::differentChannel;
}

bool parentCanRunWithoutSharing(RequesterRadio requester, std::span<const Channel> preferredChannels) {
  // Having no infrastructure is no obstacle here, unlike 2.4 GHz.
  return singleBandReason(requester) != ChannelState::on2_4GHz && !hasDFSChannel(preferredChannels);
}

}  // namespace peerlink
