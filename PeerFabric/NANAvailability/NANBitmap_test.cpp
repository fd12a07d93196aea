#include "PeerFabric/NANAvailability/NANBitmap.h"

#include <gtest/gtest.h>

#include "PeerFabric/NANAvailability/NonNANInformation.h"

namespace peerlink {
namespace {

using enum ChannelFlag;
using ChannelEntry = NANBitmap::Channel;

TEST(NANBitmap, ChannelsAndEntriesConvertBothWays) {
  const std::pair<ChannelInformation, ChannelEntry> examples[] = {
      {ChannelInformation{6, width20MHz}, {81, 0x0020, 0}},
      {ChannelInformation{14, width20MHz}, {82, 0x0001, 0}},
      {ChannelInformation{9, width40MHz}, {83, 0x0100, 0}},
      {ChannelInformation{9, {width40MHz, extensionChannelAbove}}, {84, 0x0010, 0}},
      {ChannelInformation{36, width20MHz}, {115, 0x0001, 0}},
      {ChannelInformation{36, width40MHz}, {116, 0x0001, 0}},
      {ChannelInformation{40, {width40MHz, extensionChannelAbove}}, {117, 0x0001, 0}},
      {ChannelInformation{144, width20MHz}, {121, 0x0800, 0}},
      {ChannelInformation{149, width20MHz}, {124, 0x0001, 0}},
      {ChannelInformation{165, width20MHz}, {125, 0x0010, 0}},
      {ChannelInformation{44, width80MHz}, {128, 0x0001, 0x04}},
      {ChannelInformation{161, width80MHz}, {128, 0x0020, 0x08}},
      {ChannelInformation{5, {band6GHz, width20MHz}}, {131, 0x0002, 0}},
      {ChannelInformation{61, {band6GHz, width20MHz}}, {131, 0x8000, 0}},
  };
  for (const auto& [channel, entry] : examples) {
    EXPECT_EQ(ChannelEntry::operatingClassForChannel(channel), entry) << channel.description();
    EXPECT_EQ(entry.channelInformation(), channel) << channel.description();
    EXPECT_EQ(ChannelEntry::forOperatingClass(channel.channel(), entry.operatingClass), entry) << channel.description();
  }
}

TEST(NANBitmap, AClassWithoutTheExtensionFlagServesWhereNoOtherDoes) {
  EXPECT_EQ(ChannelEntry::operatingClassForChannel(ChannelInformation{1, {width40MHz, extensionChannelAbove}}),
            (ChannelEntry{83, 0x0001, 0}));
}

TEST(NANBitmap, SomeChannelsHaveNoEntry) {
  for (const auto channel :
       {ChannelInformation::none, ChannelInformation{36}, ChannelInformation{40, width40MHz},
        ChannelInformation{36, width160MHz}, ChannelInformation{5, {band6GHz, width40MHz}},
        ChannelInformation{5, {band6GHz, width80MHz}}, ChannelInformation{65, {band6GHz, width20MHz}}}) {
    EXPECT_EQ(ChannelEntry::operatingClassForChannel(channel), std::nullopt) << channel.description();
  }
  EXPECT_EQ(ChannelEntry::forOperatingClass({36}, 131), std::nullopt);
  EXPECT_EQ(ChannelEntry::forOperatingClass({36}, 129), std::nullopt);
}

TEST(NANBitmap, AnEntryStandsForItsLowestChannelAndPrimary) {
  const std::pair<ChannelEntry, std::optional<std::uint32_t>> examples[] = {
      {{115, 0x000C, 0xFF}, 44}, {{128, 0x0001, 0x06}, 40}, {{128, 0x0001, 0x00}, 42}, {{128, 0x0001, 0x10}, 42},
      {{133, 0x0002, 0x08}, 29}, {{134, 0x0002, 0x80}, 61}, {{134, 0x0002, 0x00}, 47}, {{129, 0x0001, 0x01}, {}},
      {{131, 0x0000, 0x00}, {}}, {{82, 0x0002, 0x00}, {}},
  };
  for (const auto& [entry, number] : examples) {
    const auto channel = entry.channelInformation();
    EXPECT_EQ(channel ? std::optional{channel->number()} : std::nullopt, number) << textOf(entry);
  }
}

TEST(OperatingClass, ResolvesChannelsThatNoBitmapReaches) {
  const std::tuple<int, int, std::optional<ChannelInformation::Flags>> examples[] = {
      {81, 6, width20MHz},
      {116, 36, width40MHz},
      {128, 149, width80MHz},
      {131, 233, {{band6GHz, width20MHz}}},
      {132, 227, {{band6GHz, width40MHz, extensionChannelAbove}}},
      {133, 149, {{band6GHz, width80MHz}}},
      {134, 221, {{band6GHz, width160MHz}}},
      {134, 207, {{band6GHz, width160MHz}}},
      {128, 42, std::nullopt},
      {128, 165, std::nullopt},
      {131, 36, std::nullopt},
      {133, 7, std::nullopt},
      {133, 225, std::nullopt},
      {129, 36, std::nullopt},
  };
  for (const auto& [operatingClass, number, flags] : examples) {
    const auto expected = flags ? std::optional{ChannelInformation(number, *flags)} : std::nullopt;
    EXPECT_EQ(resolveChannel(operatingClass, number), expected) << operatingClass << ", " << number;
  }
}

TEST(NonNANOperatingChannelInformation, TellsTheBandByTheClassIfItKnowsTheChannel) {
  using Information = NonNANOperatingChannelInformation;
  EXPECT_EQ((Information{131, 5}.channelInformation().band()), ChannelBand::band6GHz);
  EXPECT_EQ((Information{81, 5}.channelInformation().band()), ChannelBand::band2_4GHz);
  EXPECT_EQ((Information{0, 149}.channelInformation()), ChannelInformation{149});
  EXPECT_EQ((Information{}.channelInformation()), ChannelInformation::none);
}

}  // namespace
}  // namespace peerlink
