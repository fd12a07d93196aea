#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"

namespace platform::drvbus {

/// The bits of the flags word in the driver's channel record. The driver uses further bits, which are passed on unread.
enum class ChannelFlag : std::uint32_t {
  width10MHz = 0x1,
  width20MHz = 0x2,
  width40MHz = 0x4,
  band2_4GHz = 0x8,
  band5GHz = 0x10,
  ibss = 0x20,
  hostAP = 0x40,
  active = 0x80,
  dfs = 0x100,
  extensionChannelAbove = 0x200,
  width80MHz = 0x400,
  width160MHz = 0x800,
  invalidRSSI = 0x1000,
  band6GHz = 0x2000,
  width320MHz = 0x4000,
};

inline constexpr Case<ChannelFlag> channelFlagCases[] = {
    {ChannelFlag::band6GHz, "6 GHz"},
    {ChannelFlag::band2_4GHz, "2.4 GHz"},
    {ChannelFlag::band5GHz, "5 GHz"},
    {ChannelFlag::width10MHz, "10 MHz"},
    {ChannelFlag::width20MHz, "20 MHz"},
    {ChannelFlag::width40MHz, "40 MHz"},
    {ChannelFlag::width80MHz, "80 MHz"},
    {ChannelFlag::width160MHz, "160 MHz"},
    {ChannelFlag::ibss, "IBSS"},
    {ChannelFlag::hostAP, "Host AP"},
    {ChannelFlag::active, "Active"},
    {ChannelFlag::dfs, "DFS"},
    {ChannelFlag::extensionChannelAbove, "Extension Channel Above"},
    {ChannelFlag::invalidRSSI, "Invalid RSSI"},
};
constexpr auto& cases(ChannelFlag) { return channelFlagCases; }

constexpr bool hasFlag(std::uint32_t flags, ChannelFlag flag) { return (flags & rawValue(flag)) != 0; }

enum class ChannelBand { none, band2_4GHz, band5GHz, band6GHz };
BOOST_DESCRIBE_ENUM(ChannelBand, none, band2_4GHz, band5GHz, band6GHz)

inline constexpr std::uint32_t last2_4GHzChannel = 14;
/// How far the centre of a 40 MHz channel lies from each of its two members, in channel numbers.
inline constexpr std::uint32_t centreOffset40MHz = 2;

/// Returns the band of a channel. Use this and never the band bits: 6 GHz reuses the numbers of the other bands, so a 6
/// GHz channel may carry their bits too, and the centre of a wide channel may carry none.
constexpr ChannelBand channelBand(std::uint32_t number, std::uint32_t flags) {
  if (hasFlag(flags, ChannelFlag::band6GHz)) return ChannelBand::band6GHz;
  if (hasFlag(flags, ChannelFlag::band2_4GHz)) return ChannelBand::band2_4GHz;
  if (hasFlag(flags, ChannelFlag::band5GHz)) return ChannelBand::band5GHz;
  if (number <= last2_4GHzChannel) return ChannelBand::none;
  const auto lowestMember = hasFlag(flags, ChannelFlag::width40MHz) ? number - centreOffset40MHz : number;
  return lowestMember <= last2_4GHzChannel ? ChannelBand::band2_4GHz : ChannelBand::band5GHz;
}

}  // namespace platform::drvbus
