#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/drvbus/FennelStatisticsRecords.h"

/// These tables describe the Fennel records that the getters read and the compatibility bridge writes.
namespace wlanctl::fields {

/// The record of the master, secondary master and common channel requests.
struct FennelChannel {
  std::uint32_t version;
  std::uint32_t channel;
};
inline constexpr Field fennelChannelFields[] = {{MEMBER(FennelChannel, channel), wholeValue}};
inline constexpr RecordLayout fennelChannel{sizeof(FennelChannel), fennelChannelFields};

using FennelMode = drvbus::morvane80211_fennel_oper_mode;
inline constexpr Field fennelModeFields[] = {{MEMBER(FennelMode, mode), wholeValue}};
inline constexpr RecordLayout fennelMode{sizeof(FennelMode), fennelModeFields};

inline constexpr Field fennelBinFields[] = {
    {MEMBER(drvbus::histogramBin_s, binStart), "FENNEL_STATS_HISTOGRAM_BIN_START"},
    {MEMBER(drvbus::histogramBin_s, binEnd), "FENNEL_STATS_HISTOGRAM_BIN_END"},
    {MEMBER(drvbus::histogramBin_s, value), "FENNEL_STATS_HISTOGRAM_BIN_VALUE"},
};
inline constexpr Field fennelStateFields[] = {
    {MEMBER(drvbus::morvane80211_fennel_state_statistics, count), "FENNEL_STATS_STATE_COUNT"},
    {MEMBER(drvbus::morvane80211_fennel_state_statistics, duration), "FENNEL_STATS_STATE_DURATION"},
};

using FennelStatistics = drvbus::morvane80211_fennel_statistics;
inline constexpr Field fennelStatisticsFields[] = {
    {MEMBER(FennelStatistics, flags), "FENNEL_STATS_FLAGS"},
    {MEMBER(FennelStatistics, rxBytes), "FENNEL_STATS_RXBYTES"},
    {MEMBER(FennelStatistics, txBytes), "FENNEL_STATS_TXBYTES"},
    {MEMBER(FennelStatistics, numOfPacketFailures), "FENNEL_STATS_PACKET_FAILURES"},
    {MEMBER(FennelStatistics, selfInfraChannel), "FENNEL_STATS_SELF_INFRA_CHANNEL"},
    {MEMBER(FennelStatistics, peerInfraChannel), "FENNEL_STATS_PEER_INFRA_CHANNEL"},
    {MEMBER(FennelStatistics, numOfPeers), "FENNEL_STATS_NUM_PEERS"},
    {MEMBER(FennelStatistics, numOfCachedPeers), "FENNEL_STATS_NUM_CACHED_PEERS"},
    {MEMBER(FennelStatistics, cachedPeersOn24G), "FENNEL_STATS_NUM_CACHED_PEERS_2GHZ"},
    {MEMBER(FennelStatistics, cachedPeersOn5G), "FENNEL_STATS_NUM_CACHED_PEERS_5GHZ"},
    {MEMBER(FennelStatistics, cachedPeersOnDFS), "FENNEL_STATS_NUM_CACHED_PEERS_DFS"},
    {MEMBER(FennelStatistics, numOfCachedPeersNoInfra), "FENNEL_STATS_NUM_CACHED_PEERS_UNASSOC"},
    {MEMBER(FennelStatistics, sessionDuration), "FENNEL_STATS_SESSION_DURATION"},
    {MEMBER(FennelStatistics, suspendedDuration), "FENNEL_STATS_SUSPEND_DURATION"},
    {MEMBER(FennelStatistics, suspendCount), "FENNEL_STATS_SUSPEND_COUNT"},
    {MEMBER(FennelStatistics, peerVersionBitmap), "FENNEL_STATS_PEER_VERSION_BITMAP"},
    {MEMBER(FennelStatistics, mcastRxBytes), "FENNEL_STATS_MCAST_RXBYTES"},
    {MEMBER(FennelStatistics, mcastTxBytes), "FENNEL_STATS_MCAST_TXBYTES"},
    {MEMBER(FennelStatistics, afRxBytes), "FENNEL_STATS_AF_RXBYTES"},
    {MEMBER(FennelStatistics, numSyncChanges), "FENNEL_STATS_NUM_SYNC_CHANGES"},
    {MEMBER(FennelStatistics, hopCount).holding(fennelBinFields), "FENNEL_STATS_HOPCOUNT"},
    {MEMBER(FennelStatistics, parentRssi).holding(fennelBinFields), "FENNEL_STATS_PARENTRSSI"},
    {MEMBER(FennelStatistics, dfspVidcastConnected), "FENNEL_STATS_DFSPVIDCAST_CONNECTED"},
    {MEMBER(FennelStatistics, dfspVidcastFailed), "FENNEL_STATS_DFSPVIDCAST_FAILED"},
    {MEMBER(FennelStatistics, dfspCSAReceivedFromPeer), "FENNEL_STATS_DFSP_CSA_PEER"},
    {MEMBER(FennelStatistics, dfspCSAReceivedFromAP), "FENNEL_STATS_DFSP_CSA_AP"},
    {MEMBER(FennelStatistics, dfspSuspect), "FENNEL_STATS_DFSP_CSA_SUSPECT"},
    {MEMBER(FennelStatistics, dfspResume), "FENNEL_STATS_DFSP_CSA_RESUME"},
    {MEMBER(FennelStatistics, fennelStates).holding(fennelStateFields), "FENNEL_STATS_STATES"},
    {MEMBER(FennelStatistics, numVidcastSessions), "FENNEL_STATS_NUM_VIDCAST_SESSION"},
    {MEMBER(FennelStatistics, numDynSdbVidcastAllowed), "FENNEL_STATS_DYNSDB_ALLOWED"},
    {MEMBER(FennelStatistics, numDynSdbEntrySuccess), "FENNEL_STATS_DYNSDB_ENTRY_OK"},
    {MEMBER(FennelStatistics, numDynSdbExitDueToRate), "FENNEL_STATS_DYNSDB_RATE_EXIT"},
    {MEMBER(FennelStatistics, selfInfraChannelFlags), "FENNEL_STATS_SELF_INFRA_CHANNEL_FLAGS"},
    {MEMBER(FennelStatistics, peerInfraChannelFlags), "FENNEL_STATS_PEER_INFRA_CHANNEL_FLAGS"},
    {MEMBER(FennelStatistics, cachedPeersOn6G), "FENNEL_STATS_NUM_CACHED_PEERS_6GHZ"},
    {MEMBER(FennelStatistics, self6ECapable), "MORVANE80211KEY_FENNEL_STATS_SELF_6E_CAPABLE"},
    {MEMBER(FennelStatistics, cachedPeers6ECapable), "MORVANE80211KEY_FENNEL_STATS_PEER_6E_CAP_COUNT"},
};

inline constexpr Field fennelPeerFields[] = {
    {0, text(32), "STATION_HOSTNAME"},
    {32, data(6), "STATION_MAC"},
    {38, data(6), "STATION_FENNEL_FENNEL_MASTER"},
    {44, data(6), "STATION_FENNEL_TOP_MASTER"},
    {80, i64, "STATION_FENNEL_ELECTION_METRIC"},
    {88, i8, "STATION_FENNEL_DISTANCE_TOP"},
    {92, i64, "STATION_RSSI"},
    {497, i8, "STATION_FENNEL_PLATFORM"},
    {498, i8, "STATION_FENNEL_VERSION"},
    {1405, text(64).times(10).countedAt(1404, 1), "STATION_FENNEL_SERVICES", unlessZero},
};

inline constexpr std::size_t fennelPeerDatabaseLength = 208'480;
inline constexpr std::size_t fennelPeersOffset = 8;
inline constexpr Kind fennelPeerList = nested(2064, fennelPeerFields).times(101).countedAt(4);

}  // namespace wlanctl::fields
