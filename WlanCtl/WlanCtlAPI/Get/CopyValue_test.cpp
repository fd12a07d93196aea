#include <gtest/gtest.h>

#include "testing/BoundLibrary.h"

namespace wlanctl {
namespace {

using namespace platform;

class CopyValue : public testing::Test, public BoundLibrary {
 protected:
  CopyValue() : BoundLibrary{{.networks = {{"home", {2, 0, 0, 0, 0, 1}, 36}}}} {}

  Value copied(std::int32_t type, Value reference = {}) {
    MorvaneValueRef value = nullptr;
    EXPECT_EQ(Morvane80211CopyValue(handle, type, borrowedRef(reference), &value), 0) << type;
    return adoptRef(value);
  }
  Value info() {
    MorvaneValueRef value = nullptr;
    EXPECT_EQ(Morvane80211GetInfoCopy(handle, &value), 0);
    return adoptRef(value);
  }
};

TEST_F(CopyValue, AFailureLeavesNothingToRelease) {
  const std::pair<std::int32_t, std::int32_t> cases[] = {
      {MORVANE80211_IOC_CARD_SPECIFIC, kM11UnknownErr}, {MORVANE80211_IOC_RESET_CHIP, kM11NotSupportedErr},
      {MORVANE80211_IOC_TXPOWER, kM11NotSupportedErr},  {MORVANE80211_IOC_PHY_SUB_MODE, kM11ParamErr},
      {MORVANE80211_IOC_CCA, kM11NotSupportedErr},      {MORVANE80211_IOC_SSID, errors::notConnected},
  };
  Value stale;
  for (const auto& [type, status] : cases) {
    auto* value = borrowedRef(stale);
    EXPECT_EQ(Morvane80211CopyValue(handle, type, nullptr, &value), status) << type;
    EXPECT_EQ(value, nullptr);
  }
}

TEST_F(CopyValue, TakesArgumentsFromTheReference) {
  answer(MORVANE80211_IOC_STA_STATS, {{24, {9}}});
  EXPECT_EQ(copied(MORVANE80211_IOC_STA_STATS, Dictionary{{"STATION_MAC", "2:0:0:0:0:b"}})["STA_TXBYTES"], 9);
  answer(MORVANE80211_IOC_PHY_SUB_MODE, {{8, {2}}});
  EXPECT_EQ(copied(MORVANE80211_IOC_PHY_SUB_MODE, Dictionary{{"MODE", 16}, {"OTHER", 1}}),
            (Dictionary{{"MODE", 16}, {"SUBMODE", 2}, {"FLAGS", 0}}));
}

TEST_F(CopyValue, FennelStatisticsShowWhatTheDriverLeftUntouched) {
  answer(MORVANE80211_IOC_FENNEL_STATISTICS, {{20, {149}}, {232 + 48 + 16, copyOf(bytesOf(2.5))}});
  const auto statistics = copied(MORVANE80211_IOC_FENNEL_STATISTICS);
  EXPECT_EQ(statistics["FENNEL_STATS_SELF_INFRA_CHANNEL"], -107);
  EXPECT_EQ(statistics["FENNEL_STATS_NUM_VIDCAST_SESSION"], -21'846);
  EXPECT_EQ(statistics["FENNEL_STATS_PARENTRSSI"].get<Array>()->back()["FENNEL_STATS_HISTOGRAM_BIN_VALUE"], 2.5);
  EXPECT_EQ(statistics["FENNEL_STATS_STATES"].get<Array>()->size(), 52U);

  const auto sentBack = radio.requests().back();
  EXPECT_EQ(sentBack.direction, standins::radio::Direction::set);
  EXPECT_NE(sentBack.status, 0);
  EXPECT_EQ(sentBack.data[0], 0);
  EXPECT_EQ(sentBack.data[20], 149);
}

TEST_F(CopyValue, VidcastStatisticsHave6GHzCountersOnlyOnSuchARadio) {
  removeCapability(drvbus::Capability::band6GHz);
  answer(MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS, {{80, {4}}, {4024, copyOf(bytesOf(7.0))}});
  const auto* key = "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_HAS_NOCHAN_COUNT";
  const auto statistics = copied(MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS);
  EXPECT_TRUE(statistics[key].isNull());
  const auto& traffic = statistics["LL_STATS_PEERTRAFFIC"];
  EXPECT_EQ(traffic.get<Dictionary>()->size(), 27U + 18U);
  EXPECT_EQ(traffic["LL_STATS_RX_RSSI"].get<Array>()->back()["LL_STATS_HISTOGRAM_BIN_VALUE"], 7);

  answer(MORVANE80211_IOC_CARD_CAPABILITIES, {{11, {0x40}}});
  Morvane80211BindToInterface(handle, "en0");
  EXPECT_EQ(copied(MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS)[key], 4);
}

TEST_F(CopyValue, ThePeerDatabaseIsCutToItsRoom) {
  Morvane80211BindToInterface(handle, "fennel0");
  EXPECT_EQ(copied(MORVANE80211_IOC_FENNEL_PEER_DATABASE), Array{});

  answer(MORVANE80211_IOC_FENNEL_PEER_DATABASE, {{4, {0xFF, 0xFF}}, {8, ByteString(38, 'h')}, {8 + 1404, {0xFF, 's'}}});
  const auto peers = *copied(MORVANE80211_IOC_FENNEL_PEER_DATABASE).as<Array>();
  ASSERT_EQ(peers.size(), 101U);
  EXPECT_EQ(peers[0]["STATION_HOSTNAME"], std::string(31, 'h'));
  EXPECT_EQ(peers[0]["STATION_FENNEL_SERVICES"], (Array{"s", "", "", "", "", "", "", "", "", ""}));
  EXPECT_EQ(peers[1].get<Dictionary>()->size(), 9U);
}

TEST_F(CopyValue, TheAssociationHistoryIsTriedTwice) {
  answer(MORVANE80211_IOC_LAST_ASSOC_HISTORY, {{0, {'o', 'k'}}});
  radio.refuse({.times = 1});
  EXPECT_EQ(copied(MORVANE80211_IOC_LAST_ASSOC_HISTORY), "ok");
}

TEST_F(CopyValue, TheInfoFollowsPowerAndNetwork) {
  EXPECT_EQ(info()["STATE"], 0);
  EXPECT_TRUE(info()["BSSID"].isNull());

  ASSERT_EQ(radio.join("home"), 0);
  const auto joined = info();
  EXPECT_EQ(joined["SSID_STR"], "home");
  EXPECT_EQ(joined["BSSID"], "2:0:0:0:0:1");
  EXPECT_EQ(joined["RSSI"]["RSSI_CTL_AGR"], -55);

  std::uint8_t isOn = 9;
  EXPECT_EQ(Morvane80211SetPower(handle, 0), 0);
  EXPECT_EQ(Morvane80211GetPower(handle, &isOn), 0);
  EXPECT_EQ(isOn, 0);
  EXPECT_EQ(info(), (Dictionary{{"POWER", Array{0}}}));
}

TEST_F(CopyValue, TheCurrentNetworkComesWithItsElements) {
  ASSERT_EQ(radio.join("home"), 0);
  MorvaneValueRef copy = nullptr;
  EXPECT_EQ(Morvane80211CopyCurrentNetwork(handle, &copy), 0);
  const auto network = adoptRef(copy);
  EXPECT_EQ(network["SSID_STR"], "home");
  EXPECT_EQ(network["CHANNEL"], 36);
  EXPECT_FALSE(network["IE"].isNull());
  EXPECT_EQ(copied(MORVANE80211_IOC_AP_IE_LIST)["IE"], network["IE"]);
}

TEST_F(CopyValue, PowerCoversEveryRadioOfTheChip) {
  answer(MORVANE80211_IOC_POWER, {{4, {2}}, {12, {3}}});
  std::uint8_t isOn = 0;
  EXPECT_EQ(Morvane80211GetPower(handle, &isOn), 0);
  EXPECT_EQ(isOn, 1);
  EXPECT_EQ(Morvane80211SetPower(handle, 5), 0);
  EXPECT_EQ(radio.requests().back().data, copyOf(bytesOf(std::array{1, 2, 1, 1, 0, 0})));
}

}  // namespace
}  // namespace wlanctl
