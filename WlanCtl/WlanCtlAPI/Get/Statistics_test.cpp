#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"

#include <sstream>

#include <gtest/gtest.h>

// These tests list the keys in the order of their bytes, at offsets that are written by hand, so that a table with two
// fields swapped cannot match them.
namespace wlanctl {
namespace {

/// Makes a record in which nearby fields all have different values.
ByteString patternedRecord(std::size_t length) {
  constexpr std::size_t prime = 251;
  ByteString record(length);
  for (std::size_t offset = 0; offset < length; ++offset) record[offset] = offset % prime;
  return record;
}

std::vector<std::string> keysIn(const std::string& prefix, const char* names) {
  std::vector<std::string> keys;
  std::istringstream words{names};
  for (std::string name; words >> name;) keys.push_back(prefix + name);
  return keys;
}

/// Expects fields of type `T` in a row from `offset`. The name "-" skips one.
template <class T>
void expectRow(const Value& result, RecordReader record, std::size_t offset, const std::string& prefix,
               const char* names) {
  for (const auto& key : keysIn(prefix, names)) {
    if (!key.ends_with('-')) {
      EXPECT_EQ(result[key.c_str()], Value{record.at<T>(offset)}) << key;
    }
    offset += sizeof(T);
  }
}

TEST(StatisticsLayout, PowerDebugInfo) {
  const auto record = patternedRecord(1288);
  Dictionary entries;
  readPowerDebugInfo(record, entries);
  const Value result = entries;
  const auto words = [&](std::size_t offset, const std::string& prefix, const char* names) {
    expectRow<std::int32_t>(result, record, offset, prefix, names);
  };

  for (const auto& [age, main, scanCore] :
       {std::tuple<std::string, int, int>{"INSTANT_", 0, 976}, {"CACHED_", 488, 1056}}) {
    words(main, age, "TIME_STAMP ASSOCIATED_SLEEP_DURATION UNASSOCIATED_SLEEP_DURATION");
    words(main + 76, age,
          "USER_SCAN_COUNT USER_SCAN_DURATION ASSOC_SCAN_COUNT ASSOC_SCAN_DURATION ROAM_SCAN_COUNT ROAM_SCAN_DURATION "
          "PNO_SCAN_BSSID_COUNT PNO_SCAN_BSSID_DURATION PNO_SCAN_SSID_COUNT PNO_SCAN_SSID_DURATION OTHER_SCAN_COUNT "
          "OTHER_SCAN_DURATION");
    words(main + 332, age + "MIMO_PS_TOTAL_",
          "IDLE_TIME_MIMO IDLE_TIME_SISO RX_TIME_SISO RX_TIME_MIMO TX_TIME_1CHAIN TX_TIME_2CHAIN TX_TIME_3CHAIN");
    words(main + 360, age,
          "OCL_TOTAL_IDLE_TIME OCL_TOTAL_RX_TIME EBT_BCN_SCHEDULED EBT_BCN_RXED EBT_BCN_EARLY_TERMINATED "
          "EBT_BCN_MISSED OPS_PARTIAL_DURATION OPS_FULL_DURATION");
    words(main + 468, age, "RX_UPR_PROCESSED RX_UPR_IGNORED RX_FILS_PROCESSED RX_FILS_IGNORED REFERRED_6G_SCANS");
    words(
        scanCore, age + "SC_",
        "TIME_STAMP - USR_SCAN_CNT USR_SCAN_DUR ASSOC_SCAN_CNT ASSOC_SCAN_DUR ROAM_SCAN_CNT ROAM_SCAN_DUR PNO_SCAN_CNT "
        "PNO_SCAN_DUR - - - - IDLE_DURATION_SISO RX_DURATION_SISO - PM_DURATION RX_MPC_DURATION BLANKED_SCAN_CNT");
  }
  words(1136, "INACTVITY_", "DURATION");
  constexpr auto beacons = "WAKE_DURATION BEACONS_SCHEDULED EARLY_BEACONS_TERMINATED BEACONS_RECEIVED BEACONS_MISSED";
  words(1140, "INACTVITY_MPC_", beacons);
  words(1160, "INACTVITY_LPSC_", beacons);
  words(1180, "INSTANT_TOTAL_SCAN_DUR_", "2G 5G 6G");
  words(1192, "INSTANT_TOTAL_CHANNEL_CNT_", "2G 5G 6G SC_2G SC_5G SC_6G");
  words(1216, "INSTANT_",
        "TOTAL_ACTIVE_CHANNEL_CNT TOTAL_PASSIVE_CHANNEL_CNT SCAN_START_TIME SCAN_END_TIME SCAN_DUR_2G SCAN_DUR_5G "
        "SCAN_DUR_6G TOTAL_CHAN_NUM");
  words(1248, "INSTANT_CHANNEL_CNT_", "2G 5G 6G SC_2G SC_5G SC_6G");
  words(1272, "INSTANT_ACTIVE_", "CHANNEL_CNT PASSIVE_CNT");
  expectRow<std::int8_t>(result, record, 1280, "INSTANT_SCAN_", "CLIENT MODE");
}

TEST(StatisticsLayout, VidcastSession) {
  const auto record = patternedRecord(4032);
  const Value result = vidcastStatistics(record, true);
  const std::string vidcast = "MORVANE80211KEY_FENNEL_VIDCAST_";

  expectRow<std::int32_t>(
      result, record, 0, vidcast,
      "VERSION - - - - - TOTAL_DURATION SERVER_MODE_DURATION CLIENT_MODE_DURATION SPLIT_MODE_DURATION");
  expectRow<std::int64_t>(result, record, 8, "FENNEL_STATS_", "TXBYTES RXBYTES");
  expectRow<std::int16_t>(
      result, record, 40, vidcast,
      "TOTAL_PEER_COUNT ROUTABLE_PEER_COUNT SEQ_NUM_NOT_UPDATED_COUNT MISSING_AW_START_EVENT_COUNT PSF_ENABLED_COUNT");
  expectRow<std::int8_t>(result, record, 50, "", "STATION_FENNEL_VERSION");
  expectRow<std::int8_t>(result, record, 51, vidcast, "INFRA_DISCONNECTED_COUNT");
  expectRow<std::int8_t>(result, record, 52, "FENNEL_STATS_", "SELF_INFRA_CHANNEL - - - - - - - PEER_INFRA_CHANNEL");
  expectRow<std::int32_t>(result, record, 56, "FENNEL_STATS_", "SELF_INFRA_CHANNEL_FLAGS - PEER_INFRA_CHANNEL_FLAGS");
  expectRow<std::int8_t>(result, record, 68, vidcast, "STATS_PEER_PLATFORM_TYPE STARTING_PEER_RSSI");
  expectRow<std::int8_t>(result, record, 76, vidcast + "FORCEROAM_",
                         "OUTOF6G_COUNT OUTOF6G_SUCCESS_COUNT OUTOF6G_FAIL_COUNT HAS_CHAN_COUNT HAS_NOCHAN_COUNT");

  std::size_t offset = 70;
  for (const auto& key :
       keysIn(vidcast, "IN_RETRO_MODE CSA_TO_DFS CSA_DURING_DFSP_MODE DFS_PROXY_MODE STATS_SELF_SDB STATS_PEER_SDB")) {
    ByteString oneFlagSet(record.size());
    oneFlagSet[offset++] = 1;
    EXPECT_EQ(vidcastStatistics(oneFlagSet, true)[key.c_str()], true) << key;
  }

  offset = 84;
  for (const auto& key :
       keysIn(vidcast, "PEER_RSSI SOCIAL_CHANNEL_CCA SELF_INFRA_CHANNEL_CCA PEER_INFRA_CHANNEL_CCA")) {
    const auto bins = result[key.c_str()].as<Array>().value();
    for (const auto& bin : bins) {
      expectRow<std::int8_t>(bin, record, offset, "FENNEL_STATS_HISTOGRAM_BIN_", "START END");
      expectRow<std::int32_t>(bin, record, offset + 4, "FENNEL_STATS_HISTOGRAM_BIN_", "VALUE");
      offset += 8;
    }
  }
  EXPECT_EQ(offset, 212U);
}

TEST(StatisticsLayout, VidcastPeerTraffic) {
  const auto record = patternedRecord(4032);
  const auto traffic = vidcastStatistics(record, false)["LL_STATS_PEERTRAFFIC"];
  expectRow<std::int64_t>(
      traffic, record, 216, "LL_STATS_",
      "TXSUCCESSCOUNT TXEXPIREDCOUNT TXNOBUFFCOUNT TXNOACKCOUNT TXFAILCOUNT TXNORESOURCESCOUNT TXIOERRORCOUNT "
      "TXMBFREECOUNT TXCHIPMODEERRCOUNT TXNOREMOTEPEERCOUNT TXINTRERRCOUNT TXDRPCOUNT TXFWFREEPKTCOUNT "
      "TXMAXRETRIESCOUNT TXFORCELIFETIMEEXPIREDCOUNT TXERRORCOUNT TX_ON_5G_COUNT TX_ON_2G_COUNT "
      "TX_OVERRIDE_ON_5G_COUNT TX_NA_COUNT RX_PACKET_COUNT RX_ON_5G_COUNT RX_ON_2G_COUNT TX_REQUEUE_COUNT "
      "TX_REQUEUE_FAIL_COUNT TX_SWITCH_NAV_COUNT TX_SWITCH_HOF_COUNT");

  std::size_t offset = 432;
  for (const auto& key :
       keysIn("LL_STATS_",
              "TX_TOTAL_DELAY TX_COMPLETION_DELAY TX_IPCL_DELAY TX_FW_DELAY TX_HW_DELAY TX_DATA_RATE TX_RETRIES "
              "TX_PACKET_BURST_SIZE TX_PACKET_BURST_INTERVAL TX_PACKET_EXPIRY TX_CONSECUTIVE_ERRORS TX_CCA "
              "REQUEUE_COUNT RX_TOTAL_DELAY RX_IPC_DELAY RX_FW_DELAY RX_DATA_RATE RX_RSSI")) {
    SCOPED_TRACE(key);
    const auto bins = traffic[key.c_str()].as<Array>().value();
    for (const auto& bin : bins) {
      expectRow<double>(bin, record, offset, "LL_STATS_HISTOGRAM_BIN_", "START END VALUE");
      offset += 24;
    }
  }
  EXPECT_EQ(offset, record.size());
}

}  // namespace
}  // namespace wlanctl
