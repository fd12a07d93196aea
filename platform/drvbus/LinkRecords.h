#pragma once

#include <array>
#include <cstdint>

namespace platform::drvbus {

/// The payload of `Event::linkChanged`. `Request::linkChangedEventData` answers with the last one.
struct morvane80211_link_changed_event_data {
  std::uint32_t version;
  std::uint8_t isLinkDown;
  std::uint8_t isInvoluntary;  ///< The access point has vanished or has sent the station away.
  std::array<std::uint8_t, 26> reserved;
};
static_assert(sizeof(morvane80211_link_changed_event_data) == 32);

/// The payload of `Event::linkQualityChanged`. The parts that have no name here hold counters and roaming state.
struct morvane80211_link_quality {
  std::uint8_t hasRSSI;
  std::array<std::uint8_t, 3> pad1;
  std::int32_t rssi;
  std::array<std::uint8_t, 6> unnamed1;
  std::uint8_t hasNoise;
  std::uint8_t pad2;
  std::int16_t noise;
  std::array<std::uint8_t, 46> unnamed2;
  std::uint32_t txRate;  ///< The rates are in Mbit/s.
  std::uint32_t txFallbackRate;
  std::uint32_t rxRate;
  std::array<std::uint8_t, 108> unnamed3;
};
static_assert(sizeof(morvane80211_link_quality) == 184);

}  // namespace platform::drvbus
