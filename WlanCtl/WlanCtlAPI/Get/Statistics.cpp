#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"

#include "WlanCtl/WlanCtlAPI/Fields/Member.h"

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

using Combined = drvbus::morvane80211_p2p_vidcast_combined_statistics;
using Vidcast = drvbus::morvane80211_p2p_vidcast_statistics;
using VidcastBin = drvbus::vidcastStats_histogramBin;
using Traffic = drvbus::morvane80211_fennel_low_latency_traffic;

constexpr Field vidcastBinFields[] = {
    {MEMBER(VidcastBin, binStart), "FENNEL_STATS_HISTOGRAM_BIN_START"},
    {MEMBER(VidcastBin, binEnd), "FENNEL_STATS_HISTOGRAM_BIN_END"},
    {MEMBER(VidcastBin, count), "FENNEL_STATS_HISTOGRAM_BIN_VALUE"},
};

constexpr Field vidcastFields[] = {
    {MEMBER(Vidcast, txBytes), "FENNEL_STATS_TXBYTES"},
    {MEMBER(Vidcast, rxBytes), "FENNEL_STATS_RXBYTES"},
    {MEMBER(Vidcast, totalDuration), "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_DURATION"},
    {MEMBER(Vidcast, serverModeDuration), "MORVANE80211KEY_FENNEL_VIDCAST_SERVER_MODE_DURATION"},
    {MEMBER(Vidcast, clientModeDuration), "MORVANE80211KEY_FENNEL_VIDCAST_CLIENT_MODE_DURATION"},
    {MEMBER(Vidcast, splitModeDuration), "MORVANE80211KEY_FENNEL_VIDCAST_SPLIT_MODE_DURATION"},
    {MEMBER(Vidcast, totalPeerCount), "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_PEER_COUNT"},
    {MEMBER(Vidcast, routablePeerCount), "MORVANE80211KEY_FENNEL_VIDCAST_ROUTABLE_PEER_COUNT"},
    {MEMBER(Vidcast, sequenceNumberNotUpdatedCount), "MORVANE80211KEY_FENNEL_VIDCAST_SEQ_NUM_NOT_UPDATED_COUNT"},
    {MEMBER(Vidcast, missingAWStartEventCount), "MORVANE80211KEY_FENNEL_VIDCAST_MISSING_AW_START_EVENT_COUNT"},
    {MEMBER(Vidcast, psfEnabledCount), "MORVANE80211KEY_FENNEL_VIDCAST_PSF_ENABLED_COUNT"},
    {MEMBER(Vidcast, fennelVersion), "STATION_FENNEL_VERSION"},
    {MEMBER(Vidcast, infraDisconnectedCount), "MORVANE80211KEY_FENNEL_VIDCAST_INFRA_DISCONNECTED_COUNT"},
    {MEMBER(Vidcast, selfInfraChannel), "FENNEL_STATS_SELF_INFRA_CHANNEL"},
    {MEMBER(Vidcast, peerInfraChannel), "FENNEL_STATS_PEER_INFRA_CHANNEL"},
    {MEMBER(Vidcast, selfInfraChannelFlags), "FENNEL_STATS_SELF_INFRA_CHANNEL_FLAGS"},
    {MEMBER(Vidcast, peerInfraChannelFlags), "FENNEL_STATS_PEER_INFRA_CHANNEL_FLAGS"},
    {MEMBER(Vidcast, senderPlatform), "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_PLATFORM_TYPE"},
    {MEMBER(Vidcast, startingRSSI), "MORVANE80211KEY_FENNEL_VIDCAST_STARTING_PEER_RSSI"},
    {MEMBER(Vidcast, inRetroMode).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_IN_RETRO_MODE"},
    {MEMBER(Vidcast, csaToDFS).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_CSA_TO_DFS"},
    {MEMBER(Vidcast, csaDuringDFSPMode).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_CSA_DURING_DFSP_MODE"},
    {MEMBER(Vidcast, dfsProxyMode).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_DFS_PROXY_MODE"},
    {MEMBER(Vidcast, selfIsSDB).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_STATS_SELF_SDB"},
    {MEMBER(Vidcast, peerIsSDB).as(boolean), "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_SDB"},
    {MEMBER(Vidcast, peerRSSI).holding(vidcastBinFields), "MORVANE80211KEY_FENNEL_VIDCAST_PEER_RSSI"},
    {MEMBER(Vidcast, avgCCAForSocialChannel).holding(vidcastBinFields),
     "MORVANE80211KEY_FENNEL_VIDCAST_SOCIAL_CHANNEL_CCA"},
    {MEMBER(Vidcast, avgCCAForSelfInfraChannel).holding(vidcastBinFields),
     "MORVANE80211KEY_FENNEL_VIDCAST_SELF_INFRA_CHANNEL_CCA"},
    {MEMBER(Vidcast, avgCCAForPeerInfraChannel).holding(vidcastBinFields),
     "MORVANE80211KEY_FENNEL_VIDCAST_PEER_INFRA_CHANNEL_CCA"},
};

constexpr Field vidcast6GHzFields[] = {
    {MEMBER(Vidcast, roamOutOf6GCount), "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_COUNT"},
    {MEMBER(Vidcast, roamOutOf6GSuccess), "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_SUCCESS_COUNT"},
    {MEMBER(Vidcast, roamOutOf6GFailure), "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_OUTOF6G_FAIL_COUNT"},
    {MEMBER(Vidcast, forceRoamHasChannelsCnt), "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_HAS_CHAN_COUNT"},
    {MEMBER(Vidcast, forceRoamHasNoChannelCnt), "MORVANE80211KEY_FENNEL_VIDCAST_FORCEROAM_HAS_NOCHAN_COUNT"},
};

constexpr Field lowLatencyBinFields[] = {
    {MEMBER(drvbus::histogramBin_s, binStart), "LL_STATS_HISTOGRAM_BIN_START"},
    {MEMBER(drvbus::histogramBin_s, binEnd), "LL_STATS_HISTOGRAM_BIN_END"},
    {MEMBER(drvbus::histogramBin_s, value), "LL_STATS_HISTOGRAM_BIN_VALUE"},
};

constexpr Field peerTrafficFields[] = {
    {MEMBER(Traffic, counts.txSuccessCount), "LL_STATS_TXSUCCESSCOUNT"},
    {MEMBER(Traffic, counts.txExpiredCount), "LL_STATS_TXEXPIREDCOUNT"},
    {MEMBER(Traffic, counts.txNoBuffCount), "LL_STATS_TXNOBUFFCOUNT"},
    {MEMBER(Traffic, counts.txNoACKCount), "LL_STATS_TXNOACKCOUNT"},
    {MEMBER(Traffic, counts.txFailCount), "LL_STATS_TXFAILCOUNT"},
    {MEMBER(Traffic, counts.txNoResourcesCount), "LL_STATS_TXNORESOURCESCOUNT"},
    {MEMBER(Traffic, counts.txIOErrorCount), "LL_STATS_TXIOERRORCOUNT"},
    {MEMBER(Traffic, counts.txMBFreeCount), "LL_STATS_TXMBFREECOUNT"},
    {MEMBER(Traffic, counts.txChipModeErrorCount), "LL_STATS_TXCHIPMODEERRCOUNT"},
    {MEMBER(Traffic, counts.txNoRemotePeerCount), "LL_STATS_TXNOREMOTEPEERCOUNT"},
    {MEMBER(Traffic, counts.txInternalErrorCount), "LL_STATS_TXINTRERRCOUNT"},
    {MEMBER(Traffic, counts.txDroppedCount), "LL_STATS_TXDRPCOUNT"},
    {MEMBER(Traffic, counts.txFirmwareFreePacketCount), "LL_STATS_TXFWFREEPKTCOUNT"},
    {MEMBER(Traffic, counts.txMaxRetriesCount), "LL_STATS_TXMAXRETRIESCOUNT"},
    {MEMBER(Traffic, counts.txForceLifetimeExpiredCount), "LL_STATS_TXFORCELIFETIMEEXPIREDCOUNT"},
    {MEMBER(Traffic, counts.txErrorCount), "LL_STATS_TXERRORCOUNT"},
    {MEMBER(Traffic, counts.txOn5GCount), "LL_STATS_TX_ON_5G_COUNT"},
    {MEMBER(Traffic, counts.txOn2GCount), "LL_STATS_TX_ON_2G_COUNT"},
    {MEMBER(Traffic, counts.txOverRideOn5GCount), "LL_STATS_TX_OVERRIDE_ON_5G_COUNT"},
    {MEMBER(Traffic, counts.txNACount), "LL_STATS_TX_NA_COUNT"},
    {MEMBER(Traffic, counts.rxPktCount), "LL_STATS_RX_PACKET_COUNT"},
    {MEMBER(Traffic, counts.rxOn5GCount), "LL_STATS_RX_ON_5G_COUNT"},
    {MEMBER(Traffic, counts.rxOn2GCount), "LL_STATS_RX_ON_2G_COUNT"},
    {MEMBER(Traffic, counts.txRequeueCount), "LL_STATS_TX_REQUEUE_COUNT"},
    {MEMBER(Traffic, counts.txRequeueFailCount), "LL_STATS_TX_REQUEUE_FAIL_COUNT"},
    {MEMBER(Traffic, counts.txSwitchNAVCount), "LL_STATS_TX_SWITCH_NAV_COUNT"},
    {MEMBER(Traffic, counts.txSwitchHOFCount), "LL_STATS_TX_SWITCH_HOF_COUNT"},
    {MEMBER(Traffic, histograms.txTotalDelay).holding(lowLatencyBinFields), "LL_STATS_TX_TOTAL_DELAY"},
    {MEMBER(Traffic, histograms.txCompletionDelay).holding(lowLatencyBinFields), "LL_STATS_TX_COMPLETION_DELAY"},
    {MEMBER(Traffic, histograms.txIPCDelay).holding(lowLatencyBinFields), "LL_STATS_TX_IPCL_DELAY"},
    {MEMBER(Traffic, histograms.txFWDelay).holding(lowLatencyBinFields), "LL_STATS_TX_FW_DELAY"},
    {MEMBER(Traffic, histograms.txHWDelay).holding(lowLatencyBinFields), "LL_STATS_TX_HW_DELAY"},
    {MEMBER(Traffic, histograms.txDataRate).holding(lowLatencyBinFields), "LL_STATS_TX_DATA_RATE"},
    {MEMBER(Traffic, histograms.txRetries).holding(lowLatencyBinFields), "LL_STATS_TX_RETRIES"},
    {MEMBER(Traffic, histograms.txPacketBurstSize).holding(lowLatencyBinFields), "LL_STATS_TX_PACKET_BURST_SIZE"},
    {MEMBER(Traffic, histograms.txPacketBurstInterval).holding(lowLatencyBinFields),
     "LL_STATS_TX_PACKET_BURST_INTERVAL"},
    {MEMBER(Traffic, histograms.txPacketExpiry).holding(lowLatencyBinFields), "LL_STATS_TX_PACKET_EXPIRY"},
    {MEMBER(Traffic, histograms.txConsecutiveErrors).holding(lowLatencyBinFields), "LL_STATS_TX_CONSECUTIVE_ERRORS"},
    {MEMBER(Traffic, histograms.txCCA).holding(lowLatencyBinFields), "LL_STATS_TX_CCA"},
    {MEMBER(Traffic, histograms.requeueCount).holding(lowLatencyBinFields), "LL_STATS_REQUEUE_COUNT"},
    {MEMBER(Traffic, histograms.rxTotalDelay).holding(lowLatencyBinFields), "LL_STATS_RX_TOTAL_DELAY"},
    {MEMBER(Traffic, histograms.rxIPCDelay).holding(lowLatencyBinFields), "LL_STATS_RX_IPC_DELAY"},
    {MEMBER(Traffic, histograms.rxFWDelay).holding(lowLatencyBinFields), "LL_STATS_RX_FW_DELAY"},
    {MEMBER(Traffic, histograms.rxDataRate).holding(lowLatencyBinFields), "LL_STATS_RX_DATA_RATE"},
    {MEMBER(Traffic, histograms.rxRSSI).holding(lowLatencyBinFields), "LL_STATS_RX_RSSI"},
};

constexpr Field combinedFields[] = {
    {MEMBER(Combined, version), "MORVANE80211KEY_FENNEL_VIDCAST_VERSION"},
    {MEMBER(Combined, traffic).holding(peerTrafficFields), "LL_STATS_PEERTRAFFIC"},
};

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
  const auto vidcast = record.bytes(offsetof(Combined, vidcast));
  auto statistics = readFields(record, combinedFields);
  readFields(vidcast, vidcastFields, statistics);
  if (has6GHz) readFields(vidcast, vidcast6GHzFields, statistics);
  return statistics;
}

}  // namespace wlanctl
