#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr Field powerFields[] = {
    {0, i32, "TIME_STAMP"},
    {4, i32, "ASSOCIATED_SLEEP_DURATION"},
    {8, i32, "UNASSOCIATED_SLEEP_DURATION"},
    {76, i32, "USER_SCAN_COUNT"},
    {80, i32, "USER_SCAN_DURATION"},
    {84, i32, "ASSOC_SCAN_COUNT"},
    {88, i32, "ASSOC_SCAN_DURATION"},
    {92, i32, "ROAM_SCAN_COUNT"},
    {96, i32, "ROAM_SCAN_DURATION"},
    {100, i32, "PNO_SCAN_BSSID_COUNT"},
    {104, i32, "PNO_SCAN_BSSID_DURATION"},
    {108, i32, "PNO_SCAN_SSID_COUNT"},
    {112, i32, "PNO_SCAN_SSID_DURATION"},
    {116, i32, "OTHER_SCAN_COUNT"},
    {120, i32, "OTHER_SCAN_DURATION"},
    {332, i32, "MIMO_PS_TOTAL_IDLE_TIME_MIMO"},
    {336, i32, "MIMO_PS_TOTAL_IDLE_TIME_SISO"},
    {340, i32, "MIMO_PS_TOTAL_RX_TIME_SISO"},
    {344, i32, "MIMO_PS_TOTAL_RX_TIME_MIMO"},
    {348, i32, "MIMO_PS_TOTAL_TX_TIME_1CHAIN"},
    {352, i32, "MIMO_PS_TOTAL_TX_TIME_2CHAIN"},
    {356, i32, "MIMO_PS_TOTAL_TX_TIME_3CHAIN"},
    {360, i32, "OCL_TOTAL_IDLE_TIME"},
    {364, i32, "OCL_TOTAL_RX_TIME"},
    {368, i32, "EBT_BCN_SCHEDULED"},
    {372, i32, "EBT_BCN_RXED"},
    {376, i32, "EBT_BCN_EARLY_TERMINATED"},
    {380, i32, "EBT_BCN_MISSED"},
    {384, i32, "OPS_PARTIAL_DURATION"},
    {388, i32, "OPS_FULL_DURATION"},
    {468, i32, "RX_UPR_PROCESSED"},
    {472, i32, "RX_UPR_IGNORED"},
    {476, i32, "RX_FILS_PROCESSED"},
    {480, i32, "RX_FILS_IGNORED"},
    {484, i32, "REFERRED_6G_SCANS"},
};

constexpr Field scanCoreFields[] = {
    {0, i32, "SC_TIME_STAMP"},          {8, i32, "SC_USR_SCAN_CNT"},      {12, i32, "SC_USR_SCAN_DUR"},
    {16, i32, "SC_ASSOC_SCAN_CNT"},     {20, i32, "SC_ASSOC_SCAN_DUR"},   {24, i32, "SC_ROAM_SCAN_CNT"},
    {28, i32, "SC_ROAM_SCAN_DUR"},      {32, i32, "SC_PNO_SCAN_CNT"},     {36, i32, "SC_PNO_SCAN_DUR"},
    {56, i32, "SC_IDLE_DURATION_SISO"}, {60, i32, "SC_RX_DURATION_SISO"}, {68, i32, "SC_PM_DURATION"},
    {72, i32, "SC_RX_MPC_DURATION"},    {76, i32, "SC_BLANKED_SCAN_CNT"},
};

/// The record holds both tables twice: as they are now, and as they were last cached.
struct PowerBlock {
  std::size_t offset;
  Fields table;
  const char* keyPrefix;
};
constexpr PowerBlock powerBlocks[] = {
    {0, powerFields, "INSTANT_"},
    {488, powerFields, "CACHED_"},
    {976, scanCoreFields, "INSTANT_"},
    {1056, scanCoreFields, "CACHED_"},
};

constexpr Field inactivityAndScanFields[] = {
    {1136, i32, "INACTVITY_DURATION"},
    {1140, i32, "INACTVITY_MPC_WAKE_DURATION"},
    {1144, i32, "INACTVITY_MPC_BEACONS_SCHEDULED"},
    {1148, i32, "INACTVITY_MPC_EARLY_BEACONS_TERMINATED"},
    {1152, i32, "INACTVITY_MPC_BEACONS_RECEIVED"},
    {1156, i32, "INACTVITY_MPC_BEACONS_MISSED"},
    {1160, i32, "INACTVITY_LPSC_WAKE_DURATION"},
    {1164, i32, "INACTVITY_LPSC_BEACONS_SCHEDULED"},
    {1168, i32, "INACTVITY_LPSC_EARLY_BEACONS_TERMINATED"},
    {1172, i32, "INACTVITY_LPSC_BEACONS_RECEIVED"},
    {1176, i32, "INACTVITY_LPSC_BEACONS_MISSED"},
    {1180, i32, "INSTANT_TOTAL_SCAN_DUR_2G"},
    {1184, i32, "INSTANT_TOTAL_SCAN_DUR_5G"},
    {1188, i32, "INSTANT_TOTAL_SCAN_DUR_6G"},
    {1192, i32, "INSTANT_TOTAL_CHANNEL_CNT_2G"},
    {1196, i32, "INSTANT_TOTAL_CHANNEL_CNT_5G"},
    {1200, i32, "INSTANT_TOTAL_CHANNEL_CNT_6G"},
    {1204, i32, "INSTANT_TOTAL_CHANNEL_CNT_SC_2G"},
    {1208, i32, "INSTANT_TOTAL_CHANNEL_CNT_SC_5G"},
    {1212, i32, "INSTANT_TOTAL_CHANNEL_CNT_SC_6G"},
    {1216, i32, "INSTANT_TOTAL_ACTIVE_CHANNEL_CNT"},
    {1220, i32, "INSTANT_TOTAL_PASSIVE_CHANNEL_CNT"},
    {1224, i32, "INSTANT_SCAN_START_TIME"},
    {1228, i32, "INSTANT_SCAN_END_TIME"},
    {1232, i32, "INSTANT_SCAN_DUR_2G"},
    {1236, i32, "INSTANT_SCAN_DUR_5G"},
    {1240, i32, "INSTANT_SCAN_DUR_6G"},
    {1244, i32, "INSTANT_TOTAL_CHAN_NUM"},
    {1248, i32, "INSTANT_CHANNEL_CNT_2G"},
    {1252, i32, "INSTANT_CHANNEL_CNT_5G"},
    {1256, i32, "INSTANT_CHANNEL_CNT_6G"},
    {1260, i32, "INSTANT_CHANNEL_CNT_SC_2G"},
    {1264, i32, "INSTANT_CHANNEL_CNT_SC_5G"},
    {1268, i32, "INSTANT_CHANNEL_CNT_SC_6G"},
    {1272, i32, "INSTANT_ACTIVE_CHANNEL_CNT"},
    {1276, i32, "INSTANT_ACTIVE_PASSIVE_CNT"},
    {1280, i8, "INSTANT_SCAN_CLIENT"},
    {1281, i8, "INSTANT_SCAN_MODE"},
};
static_assert(fitsRecord(inactivityAndScanFields, powerDebugLength));

constexpr Field vidcastBinFields[] = {
    {0, i8, "FENNEL_STATS_HISTOGRAM_BIN_START"},
    {1, i8, "FENNEL_STATS_HISTOGRAM_BIN_END"},
    {4, i32, "FENNEL_STATS_HISTOGRAM_BIN_VALUE"},
};
constexpr Kind vidcastHistogram = nested(8, vidcastBinFields).times(4);

constexpr Field vidcastFields[] = {
    {0, i32, "MORVANE80211KEY_FENNEL_VIDCAST_VERSION"},
    {8, i64, "FENNEL_STATS_TXBYTES"},
    {16, i64, "FENNEL_STATS_RXBYTES"},
    {24, i32, "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_DURATION"},
    {28, i32, "MORVANE80211KEY_FENNEL_VIDCAST_SERVER_MODE_DURATION"},
    {32, i32, "MORVANE80211KEY_FENNEL_VIDCAST_CLIENT_MODE_DURATION"},
    {36, i32, "MORVANE80211KEY_FENNEL_VIDCAST_SPLIT_MODE_DURATION"},
    {40, i16, "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_PEER_COUNT"},
    {42, i16, "MORVANE80211KEY_FENNEL_VIDCAST_ROUTABLE_PEER_COUNT"},
    {44, i16, "MORVANE80211KEY_FENNEL_VIDCAST_SEQ_NUM_NOT_UPDATED_COUNT"},
    {46, i16, "MORVANE80211KEY_FENNEL_VIDCAST_MISSING_AW_START_EVENT_COUNT"},
    {48, i16, "MORVANE80211KEY_FENNEL_VIDCAST_PSF_ENABLED_COUNT"},
    {50, i8, "STATION_FENNEL_VERSION"},
    {51, i8, "MORVANE80211KEY_FENNEL_VIDCAST_INFRA_DISCONNECTED_COUNT"},
    {52, i8, "FENNEL_STATS_SELF_INFRA_CHANNEL"},
    {60, i8, "FENNEL_STATS_PEER_INFRA_CHANNEL"},
    {56, i32, "FENNEL_STATS_SELF_INFRA_CHANNEL_FLAGS"},
    {64, i32, "FENNEL_STATS_PEER_INFRA_CHANNEL_FLAGS"},
    {68, i8, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_PLATFORM_TYPE"},
    {69, i8, "MORVANE80211KEY_FENNEL_VIDCAST_STARTING_PEER_RSSI"},
    {70, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_IN_RETRO_MODE"},
    {71, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_CSA_TO_DFS"},
    {72, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_CSA_DURING_DFSP_MODE"},
    {73, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_DFS_PROXY_MODE"},
    {74, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_SELF_SDB"},
    {75, boolean, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_SDB"},
    {84, vidcastHistogram, "MORVANE80211KEY_FENNEL_VIDCAST_PEER_RSSI"},
    {116, vidcastHistogram, "MORVANE80211KEY_FENNEL_VIDCAST_SOCIAL_CHANNEL_CCA"},
    {148, vidcastHistogram, "MORVANE80211KEY_FENNEL_VIDCAST_SELF_INFRA_CHANNEL_CCA"},
    {180, vidcastHistogram, "MORVANE80211KEY_FENNEL_VIDCAST_PEER_INFRA_CHANNEL_CCA"},
};

constexpr Field vidcast6GHzFields[] = {
    {76, i8, "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_COUNT"},
    {77, i8, "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_SUCCESS_COUNT"},
    {78, i8, "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_FAIL_COUNT"},
    {79, i8, "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_HAS_CHAN_COUNT"},
    {80, i8, "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_HAS_NOCHAN_COUNT"},
};

constexpr Field lowLatencyBinFields[] = {
    {0, f64, "LL_STATS_HISTOGRAM_BIN_START"},
    {8, f64, "LL_STATS_HISTOGRAM_BIN_END"},
    {16, f64, "LL_STATS_HISTOGRAM_BIN_VALUE"},
};
constexpr Kind lowLatencyBin = nested(24, lowLatencyBinFields);

constexpr Field peerTrafficFields[] = {
    {216, i64, "LL_STATS_TXSUCCESSCOUNT"},
    {224, i64, "LL_STATS_TXEXPIREDCOUNT"},
    {232, i64, "LL_STATS_TXNOBUFFCOUNT"},
    {240, i64, "LL_STATS_TXNOACKCOUNT"},
    {248, i64, "LL_STATS_TXFAILCOUNT"},
    {256, i64, "LL_STATS_TXNORESOURCESCOUNT"},
    {264, i64, "LL_STATS_TXIOERRORCOUNT"},
    {272, i64, "LL_STATS_TXMBFREECOUNT"},
    {280, i64, "LL_STATS_TXCHIPMODEERRCOUNT"},
    {288, i64, "LL_STATS_TXNOREMOTEPEERCOUNT"},
    {296, i64, "LL_STATS_TXINTRERRCOUNT"},
    {304, i64, "LL_STATS_TXDRPCOUNT"},
    {312, i64, "LL_STATS_TXFWFREEPKTCOUNT"},
    {320, i64, "LL_STATS_TXMAXRETRIESCOUNT"},
    {328, i64, "LL_STATS_TXFORCELIFETIMEEXPIREDCOUNT"},
    {336, i64, "LL_STATS_TXERRORCOUNT"},
    {344, i64, "LL_STATS_TX_ON_5G_COUNT"},
    {352, i64, "LL_STATS_TX_ON_2G_COUNT"},
    {360, i64, "LL_STATS_TX_OVERRIDE_ON_5G_COUNT"},
    {368, i64, "LL_STATS_TX_NA_COUNT"},
    {376, i64, "LL_STATS_RX_PACKET_COUNT"},
    {384, i64, "LL_STATS_RX_ON_5G_COUNT"},
    {392, i64, "LL_STATS_RX_ON_2G_COUNT"},
    {400, i64, "LL_STATS_TX_REQUEUE_COUNT"},
    {408, i64, "LL_STATS_TX_REQUEUE_FAIL_COUNT"},
    {416, i64, "LL_STATS_TX_SWITCH_NAV_COUNT"},
    {424, i64, "LL_STATS_TX_SWITCH_HOF_COUNT"},
    {432, lowLatencyBin.times(10), "LL_STATS_TX_TOTAL_DELAY"},
    {672, lowLatencyBin.times(10), "LL_STATS_TX_COMPLETION_DELAY"},
    {912, lowLatencyBin.times(10), "LL_STATS_TX_IPCL_DELAY"},
    {1152, lowLatencyBin.times(10), "LL_STATS_TX_FW_DELAY"},
    {1392, lowLatencyBin.times(10), "LL_STATS_TX_HW_DELAY"},
    {1632, lowLatencyBin.times(10), "LL_STATS_TX_DATA_RATE"},
    {1872, lowLatencyBin.times(6), "LL_STATS_TX_RETRIES"},
    {2016, lowLatencyBin.times(9), "LL_STATS_TX_PACKET_BURST_SIZE"},
    {2232, lowLatencyBin.times(9), "LL_STATS_TX_PACKET_BURST_INTERVAL"},
    {2448, lowLatencyBin.times(4), "LL_STATS_TX_PACKET_EXPIRY"},
    {2544, lowLatencyBin.times(5), "LL_STATS_TX_CONSECUTIVE_ERRORS"},
    {2664, lowLatencyBin.times(10), "LL_STATS_TX_CCA"},
    {2904, lowLatencyBin.times(3), "LL_STATS_REQUEUE_COUNT"},
    {2976, lowLatencyBin.times(10), "LL_STATS_RX_TOTAL_DELAY"},
    {3216, lowLatencyBin.times(10), "LL_STATS_RX_IPC_DELAY"},
    {3456, lowLatencyBin.times(10), "LL_STATS_RX_FW_DELAY"},
    {3696, lowLatencyBin.times(10), "LL_STATS_RX_DATA_RATE"},
    {3936, lowLatencyBin.times(4), "LL_STATS_RX_RSSI"},
};
static_assert(fitsRecord(peerTrafficFields, vidcastStatisticsLength));

}  // namespace

std::int32_t readPowerDebugInfo(RecordReader record, Dictionary& into) {
  for (const auto& [offset, table, keyPrefix] : powerBlocks) {
    for (const auto& field : table) {
      into.set(std::string{keyPrefix} + field.key, readValue(record, offset + field.offset, field.kind));
    }
  }
  readFields(record, inactivityAndScanFields, into);
  return 0;
}

Dictionary vidcastStatistics(RecordReader record, bool has6GHz) {
  auto statistics = readFields(record, vidcastFields);
  if (has6GHz) readFields(record, vidcast6GHzFields, statistics);
  statistics.set("LL_STATS_PEERTRAFFIC", readFields(record, peerTrafficFields));
  return statistics;
}

}  // namespace wlanctl
