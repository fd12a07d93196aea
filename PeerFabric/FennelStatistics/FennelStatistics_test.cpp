#include <gtest/gtest.h>

#include "PeerFabric/FennelStatistics/LinkStatistics.h"
#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"
#include "PeerFabric/FennelStatistics/VidcastStatistics.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"

namespace peerlink::FennelStatistics {
namespace {

using namespace platform::drvbus;
using platform::Array, platform::BytesAt, platform::Dictionary;

template <class Record>
Record recordWith(std::initializer_list<BytesAt> parts) {
  return load<Record>(platform::recordBytes(sizeof(Record), parts));
}

ByteString real(double value) { return copyOf(platform::bytesOf(value)); }

/// Unlike the equality of values, this also minds width and sign.
void expectEntries(const Dictionary& actual, std::size_t size, const Dictionary& some) {
  EXPECT_EQ(actual.size(), size);
  for (const auto& [key, value] : some) {
    EXPECT_EQ(actual[key], value) << key.description();
    EXPECT_EQ(actual[key].kind(), value.kind()) << key.description();
  }
}

TEST(TrafficRegistrationStatistics, PayloadsHoldNumbersAndTextsAndLeaveOutWhatIsAbsent) {
  TrafficRegistrationStart start{"Vidcast", ChannelInformation{149}, ChannelInformation{52}, true, false};
  expectEntries(start.analyticsPayload(), 5,
                {{"service", "Vidcast"}, {"myInfra", 149U}, {"peerInfra", 52U}, {"mySDB", true}, {"peerSDB", false}});
  start.infraDisconnected = false;
  start.sameSSID = true;
  expectEntries(start.analyticsPayload(), 7, {{"infraDisconnected", false}, {"sameSSID", true}});

  expectEntries(TrafficRegistrationStop{"Tandem", true, 90'900ms}.analyticsPayload(), 3,
                {{"service", "Tandem"}, {"isInitiator", true}, {"duration", std::int64_t{90}}});
  expectEntries(ServiceRejection{"A", "B"}.analyticsPayload(), 2, {{"activeService", "A"}, {"rejectedService", "B"}});
  expectEntries(Failure{"A", Failure::Reason::continuousTxFailures}.analyticsPayload(), 2,
                {{"service", "A"}, {"reason", "continuousTxFailures"}});
}

TEST(LowLatencyStatistics, ReducedRecordBecomesTheAnalyticsPayload) {
  const auto statistics =
      LowLatencyStatistics::fromReduced(recordWith<morvane80211_fennel_low_latency_statistics_reduced>({
          {8, "02"_hex},
          {8 + 8, "5553"_hex},
          {8 + 12, "baffffff 00000000 ffffffff"_hex},
          {8 + 40, "24"_hex},
          {8 + 104, "5a"_hex},
          {8 + 144, "3412 00 01"_hex},
          {8 + 164, "07"_hex},
          {176 + 208, "09"_hex},
          {176 + 960 + 8, real(1.5)},
          {176 + 1384 + 24, real(2.5)},
      }));

  EXPECT_TRUE(statistics.configuration.selfPostSessionStartInfra.flags().contains(ChannelFlag::band5GHz));
  expectEntries(statistics.analyticsPayload(), 210,
                {
                    {"isSDB", true},
                    {"countryCode", "US"},
                    {"peerRssi24G", std::int64_t{-70}},
                    {"txCca", std::int64_t{0xFFFF'FFFF}},
                    {"selfPostSessionStartInfra", 36U},
                    {"sessionDuration", std::int64_t{90}},
                    {"activeServicesBitMap", std::uint16_t{0x1234}},
                    {"isDFSProxyActive", true},
                    {"skipSteeringCountChan", std::int64_t{7}},
                    {"txSwitchHOFCount", std::int64_t{9}},
                    {"txCca_bin1", 1.5},
                    {"rxRSSI_bin3", 2.5},
                });
}

TEST(LowLatencyStatistics, ValuesThatDoNotFitAreSaturatedOrEmpty) {
  const auto record = recordWith<morvane80211_fennel_low_latency_statistics_reduced>(
      {{8 + 8, "ff53"_hex}, {8 + 104, "ffffffffffffffff"_hex}});
  expectEntries(LowLatencyStatistics::fromReduced(record).analyticsPayload(), 210,
                {{"countryCode", ""}, {"sessionDuration", std::numeric_limits<std::int64_t>::max()}});
}

TEST(LowLatencyStatistics, FullRecordBecomesTheClientsDictionary) {
  const auto record = recordWith<morvane80211_fennel_low_latency_statistics>({
      {8 + 12, "baffffff 00000000 11"_hex},
      {8 + 40, "24"_hex},
      {8 + 52, "06"_hex},
      {8 + 148, "05"_hex},
      {176 + 64, "03"_hex},
      {176 + 2688 + 24, real(8)},
      {176 + 2688 + 24 + 16, real(4)},
  });
  expectEntries(LowLatencyStatistics::driverKeyedDictionary(record), 77,
                {
                    {"LL_STATS_PEERRSSI24G", -70},
                    {"LL_STATS_TX_AVG_CCA", 0x11U},
                    {"LL_STATS_SELF_INFRA_POST_START", 36U},
                    {"LL_STATS_PEER_INFRA_PRE_START", 6U},
                    {"LL_STATS_SAME_SSID", true},
                    {"LL_STATS_TXCHIPMODEERRCOUNT", std::uint64_t{3}},
                    {"LL_STATS_REQUEUE_COUNT", Array{0.0, 4.0, 0.0}},
                    {"LL_STATS_TX_IPCL_DELAY", Array(10, 0.0)},
                });
}

TEST(VidcastStatistics, PayloadKeepsTheWidthOfEachField) {
  const VidcastStatistics statistics{recordWith<morvane80211_p2p_vidcast_statistics>({{8, "01"_hex},
                                                                                      {38, "0201"_hex},
                                                                                      {42, "03"_hex},
                                                                                      {56, "10040000 00 c4 00 02"_hex},
                                                                                      {68, "04"_hex},
                                                                                      {72, "05"_hex},
                                                                                      {172 + 28, "08"_hex}})};
  expectEntries(statistics.analyticsPayload(), 46,
                {
                    {"rxBytes", std::uint64_t{1}},
                    {"missingAWStartEventCount", std::uint16_t{0x102}},
                    {"fennelVersion", std::uint8_t{3}},
                    {"peerInfraChannelFlags", 0x410U},
                    {"startingRSSI", std::int8_t{-60}},
                    {"csaToDfsChannel", true},
                    {"roamOutOfOtherCount", std::uint8_t{4}},
                    {"forceRoamHasNoChannel", std::uint8_t{5}},
                    {"avgCCAForPeerInfraChannel_3_count", 8U},
                });

  auto other = statistics;
  other.record.peerRSSI[0].binStart = -90;
  EXPECT_EQ(other, statistics);
  other.record.peerRSSI[0].count = 1;
  EXPECT_NE(other, statistics);
}

TEST(VidcastStatistics, CombinedRecordBecomesADictionary) {
  const auto entries =
      VidcastStatistics::driverKeyedDictionary(recordWith<morvane80211_p2p_vidcast_combined_statistics>(
          {{0, "02"_hex}, {8 + 42, "03"_hex}, {8 + 76, "a6b0 0000 05"_hex}, {216, "06"_hex}}));
  expectEntries(entries, 72,
                {{"MORVANE80211KEY_FENNEL_VIDCAST_VERSION", 2U},
                 {"STATION_FENNEL_VERSION", std::uint8_t{3}},
                 {"LL_STATS_TXSUCCESSCOUNT", std::uint64_t{6}}});

  const auto bins = entries["MORVANE80211KEY_FENNEL_VIDCAST_PEER_RSSI"].as<Array>().value();
  ASSERT_EQ(bins.size(), 4);
  expectEntries(bins[0].as<Dictionary>().value(), 3,
                {{"FENNEL_STATS_HISTOGRAM_BIN_START", std::int8_t{-90}},
                 {"FENNEL_STATS_HISTOGRAM_BIN_END", std::int8_t{-80}},
                 {"FENNEL_STATS_HISTOGRAM_BIN_VALUE", 5U}});
}

TEST(LinkStatistics, RecordBecomesTheClientsDictionary) {
  const auto entries =
      driverKeyedDictionary(recordWith<morvane80211_fennel_statistics>({{27, "02"_hex},
                                                                        {48, "03"_hex},
                                                                        {232 + 48 + 16, real(7)},
                                                                        {352 + 51 * 16, "04000000 00000000 05"_hex},
                                                                        {2754, "0300 0000 0000 0900"_hex},
                                                                        {2840, "06"_hex}}));
  expectEntries(entries, 35,
                {
                    {"FENNEL_STATS_NUM_CACHED_PEERS_UNASSOC", std::uint8_t{2}},
                    {"FENNEL_STATS_SUSPEND_DURATION", std::uint64_t{3}},
                    {"FENNEL_STATS_DYNSDB_ALLOWED", std::uint16_t{3}},
                    {"MORVANE80211KEY_FENNEL_STATS_NUM_PEERS_ZERO_EXT_LEN", 6U},
                });
  EXPECT_EQ(entries["FENNEL_STATS_PARENTRSSI"].as<Array>().value().at(2)["FENNEL_STATS_HISTOGRAM_BIN_VALUE"], 7.0);
  EXPECT_EQ(entries["FENNEL_STATS_STATES"].as<Array>().value().at(51),
            (Dictionary{{"FENNEL_STATS_STATE_COUNT", 4}, {"FENNEL_STATS_STATE_DURATION", 5}}));
}

}  // namespace
}  // namespace peerlink::FennelStatistics
