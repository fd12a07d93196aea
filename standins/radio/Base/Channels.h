#pragma once

#include "platform/drvbus/ChannelFlags.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// Peers report that they meet on these channels. The air itself has none: every radio hears every frame.
inline constexpr std::uint8_t socialChannel2_4GHz = 6;
inline constexpr std::uint8_t socialChannel5GHz = 44;
inline constexpr std::uint8_t secondSocialChannel5GHz = 149;

inline constexpr std::uint8_t supportedChannels[] = {1,   2,   3,   4,   5,   6,   7,   8,   9,   10,  11,  36,
                                                     40,  44,  48,  52,  56,  60,  64,  100, 104, 108, 112, 116,
                                                     120, 124, 128, 132, 136, 140, 144, 149, 153, 157, 161, 165};

/// Of the 6 GHz band the radio has the preferred scanning channels (PSC), and only for the station.
inline constexpr std::uint8_t supported6GHzChannels[] = {5,   21,  37,  53,  69,  85,  101, 117,
                                                         133, 149, 165, 181, 197, 213, 229};
inline constexpr std::uint8_t operatingClass6GHz = 131;

inline constexpr std::int16_t noiseFloor = -92;  ///< In dBm, on every channel.
/// The modulation and coding scheme (MCS) that the station reports for its link, whatever the rate.
inline constexpr std::int32_t linkMCS = 7;

constexpr bool is2_4GHz(std::uint32_t channel) { return channel <= drvbus::last2_4GHzChannel; }
constexpr bool isDFS(std::uint32_t channel) { return channel >= 52 && channel <= 144; }

/// Returns the global operating class of a 20 MHz channel (IEEE 802.11 annex E), or 0 for channel 0.
constexpr std::uint8_t operatingClassOf(std::uint32_t channel) {
  constexpr struct {
    std::uint8_t lastChannel, operatingClass;
  } classes[] = {{0, 0}, {13, 81}, {48, 115}, {64, 118}, {144, 121}, {177, 125}};
  for (const auto& row : classes) {
    if (channel <= row.lastChannel) return row.operatingClass;
  }
  return 0;
}

/// Returns the record of a 20 MHz channel, or all zeros for channel 0, which means no channel.
constexpr drvbus::morvane80211_channel channelRecord(std::uint32_t channel) {
  using enum drvbus::ChannelFlag;
  if (channel == 0) return {};
  const auto band = rawValue(is2_4GHz(channel) ? band2_4GHz : band5GHz);
  return {1, channel, rawValue(width20MHz) | band | (isDFS(channel) ? rawValue(dfs) : 0)};
}

constexpr drvbus::morvane80211_channel channelRecord6GHz(std::uint32_t channel) {
  return {1, channel, rawValue(drvbus::ChannelFlag::width20MHz) | rawValue(drvbus::ChannelFlag::band6GHz)};
}

}  // namespace standins::radio
