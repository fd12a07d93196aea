/*
 * Works out the 5 GHz channels that the datapaths need and posts them to the host when they differ
 * from the last list.
 */
#include "standins/radio/NAN/NANPreferredChannels.h"

#include "platform/drvbus/NANEventRecords.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

void NANPreferredChannels::update(std::span<const NANDataLink> links) {
  std::set<std::uint8_t> channels;
  for (const auto& link : links) channels.insert({station_.channel(), link.peerInfrastructureChannel});
  std::erase_if(channels, [](auto one) { return is2_4GHz(one) || std::ranges::count(supportedChannels, one) == 0; });
  if (channels.empty() && !links.empty()) channels = {secondSocialChannel5GHz};
  // The member takes a copy, so `channels` still holds the new list for the event.
  if (std::exchange(channels_, channels) == channels) return;

  drvbus::morvane80211_nan_preferred_channels_changed_event event{};
  // The set is sorted, so a full event keeps the lowest channels.
  event.num_channels = std::min(channels.size(), event.preferredChannels.size());
  std::copy_n(channels.begin(), event.num_channels, event.preferredChannels.begin());
  chip_.post(Role::nan, drvbus::Event::nanPreferredChannelsChanged, bytesOf(event));
}

}  // namespace standins::radio
