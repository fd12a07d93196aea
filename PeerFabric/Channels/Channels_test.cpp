#include <gtest/gtest.h>

#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/Channels/CountryCode.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using enum ChannelFlag;
using NANBitmap::BandFlag;

TEST(Channel, KnowsTheChannelsOfEachBand) {
  std::vector<std::uint32_t> low, high, radar;
  for (Channel channel; channel.number < 300; ++channel.number) {
    if (channel.nanBand() == BandFlag::band2_4GHz) low.push_back(channel.number);
    if (channel.nanBand() == BandFlag::band5GHz) (channel.isDFS() ? radar : high).push_back(channel.number);
  }
  EXPECT_EQ(textOf(low), "[1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14]");
  EXPECT_EQ(textOf(high), "[36, 40, 44, 48, 149, 153, 157, 161, 165]");
  EXPECT_EQ(textOf(radar), "[52, 56, 60, 64, 100, 104, 108, 112, 116, 120, 124, 128, 132, 136, 140, 144]");

  EXPECT_TRUE(Channel{36}.isSameBand({165}));
  EXPECT_FALSE(Channel{6}.isSameBand({36}));
  EXPECT_FALSE(Channel::zero.isSameBand(Channel::zero));
}

TEST(Band, YieldsEveryBitLowestFirst) {
  EXPECT_EQ(NANBitmap::eachBand(NANBitmap::Band{0x94}),
            (std::vector{BandFlag::band2_4GHz, BandFlag::band5GHz, BandFlag{0x80}}));
}

TEST(ChannelInformation, FlagsFollowTheNumberAndTheBandSeesThroughThem) {
  const struct {
    std::uint32_t number;
    ChannelInformation::Flags flags;
    std::string_view text;
    ChannelBand band;
    bool isDFS = false;
  } rows[] = {
      {0, {}, "0[None]", ChannelBand::none},
      {52, {}, "52[5 GHz, DFS]", ChannelBand::band5GHz, true},
      {6, {band5GHz, dfs, width20MHz}, "6[2.4 GHz, 20 MHz]", ChannelBand::band2_4GHz},
      {1, band6GHz, "1[6 GHz, 2.4 GHz]", ChannelBand::band6GHz},
      {149, band6GHz, "149[6 GHz]", ChannelBand::band6GHz},
      {149, {band6GHz, band5GHz}, "149[6 GHz, 5 GHz]", ChannelBand::band6GHz},
      {15, width40MHz, "15[40 MHz]", ChannelBand::band2_4GHz},
      {38, {band5GHz, width40MHz}, "38[40 MHz]", ChannelBand::band5GHz},
      {54, width40MHz, "54[40 MHz]", ChannelBand::band5GHz, true},
      {42, width80MHz, "42[80 MHz]", ChannelBand::band5GHz},
  };
  for (const auto& row : rows) {
    const ChannelInformation channel{row.number, row.flags};
    EXPECT_EQ(textOf(channel), row.text);
    EXPECT_EQ(channel.band(), row.band) << row.text;
    EXPECT_EQ(channel.isDFS(), row.isDFS) << row.text;
  }
}

TEST(ChannelInformation, KeepsFlagsAsReadUntilItIsChanged) {
  auto channel = decodeValue<ChannelInformation>("07000000 24000000 00400000"_hex);
  EXPECT_EQ(encode(channel), "00000000 24000000 00400000"_hex);
  channel.setFlags(channel.flags());
  EXPECT_EQ(channel.flags().rawValue, 0x4010);
  channel.setChannel(Channel::channel6);
  EXPECT_EQ(channel.flags().rawValue, 0x4008);
}

TEST(ChannelInformation, TellsClientsTheWidestWidthAndTheTrueBand) {
  using Bandwidth = hopkit::WiFiChannel::Bandwidth;
  EXPECT_EQ(ChannelInformation(52, {width20MHz, width80MHz, extensionChannelAbove}).platformChannel(),
            (hopkit::WiFiChannel{52, Bandwidth::width80MHz, false, true, true, true}));
  EXPECT_EQ(ChannelInformation(5, {band6GHz, width10MHz}).platformChannel(),
            (hopkit::WiFiChannel{5, Bandwidth::other}));
}

TEST(ChannelSequence, GivesBareNumbersTheirFlags) {
  const Channel numbers[] = {{6}, {52}, {169}};
  EXPECT_EQ(textOf(channelSequenceOf(numbers)), "[6[2.4 GHz], 52[5 GHz, DFS], 169[None]]");
}

TEST(CountryCode, PrintsANameOrItsLettersOrNothing) {
  const struct {
    char letters[3];
    std::string_view text;
    bool isInRegionList;
  } rows[] = {{"GB", "UK", true},           {"X3", "X3", true},
              {"ZA", "South Africa", true}, {"US", "United States of America", false},
              {"de", "de", false},          {"\xC3\x28", "", false}};
  for (const auto& row : rows) {
    const auto code = decodeValue<CountryCode>(asBytes(row.letters));
    EXPECT_EQ(textOf(code), row.text);
    EXPECT_EQ(code.isInRegionList(), row.isInRegionList) << row.text;
  }
}

}  // namespace
}  // namespace peerlink
