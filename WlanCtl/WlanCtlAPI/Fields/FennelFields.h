#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// The Fennel records that the getters read and the compatibility bridge writes.
namespace wlanctl::fields {

inline constexpr Field fennelBinFields[] = {
    {0, f64, "FENNEL_STATS_HISTOGRAM_BIN_START"},
    {8, f64, "FENNEL_STATS_HISTOGRAM_BIN_END"},
    {16, f64, "FENNEL_STATS_HISTOGRAM_BIN_VALUE"},
};
inline constexpr Field fennelStateFields[] = {
    {0, i32, "FENNEL_STATS_STATE_COUNT"},
    {8, i64, "FENNEL_STATS_STATE_DURATION"},
};

inline constexpr std::size_t fennelStatisticsLength = 2848;
inline constexpr Field fennelStatisticsFields[] = {
    {4, i32, "FENNEL_STATS_FLAGS"},
    {8, i32, "FENNEL_STATS_RXBYTES"},
    {12, i32, "FENNEL_STATS_TXBYTES"},
    {16, i32, "FENNEL_STATS_PACKET_FAILURES"},
    {20, i8, "FENNEL_STATS_SELF_INFRA_CHANNEL"},
    {21, i8, "FENNEL_STATS_PEER_INFRA_CHANNEL"},
    {22, i8, "FENNEL_STATS_NUM_PEERS"},
    {23, i8, "FENNEL_STATS_NUM_CACHED_PEERS"},
    {24, i8, "FENNEL_STATS_NUM_CACHED_PEERS_2GHZ"},
    {25, i8, "FENNEL_STATS_NUM_CACHED_PEERS_5GHZ"},
    {26, i8, "FENNEL_STATS_NUM_CACHED_PEERS_DFS"},
    {27, i8, "FENNEL_STATS_NUM_CACHED_PEERS_UNASSOC"},
    {40, i64, "FENNEL_STATS_SESSION_DURATION"},
    {48, i64, "FENNEL_STATS_SUSPEND_DURATION"},
    {56, i32, "FENNEL_STATS_SUSPEND_COUNT"},
    {60, i16, "FENNEL_STATS_PEER_VERSION_BITMAP"},
    {64, i32, "FENNEL_STATS_MCAST_RXBYTES"},
    {68, i32, "FENNEL_STATS_MCAST_TXBYTES"},
    {72, i32, "FENNEL_STATS_AF_RXBYTES"},
    {80, i64, "FENNEL_STATS_NUM_SYNC_CHANGES"},
    {88, nested(24, fennelBinFields).times(6), "FENNEL_STATS_HOPCOUNT"},
    {232, nested(24, fennelBinFields).times(3), "FENNEL_STATS_PARENTRSSI"},
    {328, i32, "FENNEL_STATS_DFSPVIDCAST_CONNECTED"},
    {332, i32, "FENNEL_STATS_DFSPVIDCAST_FAILED"},
    {336, i32, "FENNEL_STATS_DFSP_CSA_PEER"},
    {340, i32, "FENNEL_STATS_DFSP_CSA_AP"},
    {344, i32, "FENNEL_STATS_DFSP_CSA_SUSPECT"},
    {348, i32, "FENNEL_STATS_DFSP_CSA_RESUME"},
    {352, nested(16, fennelStateFields).times(52), "FENNEL_STATS_STATES"},
    {2752, i16, "FENNEL_STATS_NUM_VIDCAST_SESSION"},
    {2754, i16, "FENNEL_STATS_DYNSDB_ALLOWED"},
    {2756, i16, "FENNEL_STATS_DYNSDB_ENTRY_OK"},
    {2758, i16, "FENNEL_STATS_DYNSDB_RATE_EXIT"},
    {2808, i32, "FENNEL_STATS_SELF_INFRA_CHANNEL_FLAGS"},
    {2812, i32, "FENNEL_STATS_PEER_INFRA_CHANNEL_FLAGS"},
    {2816, i8, "FENNEL_STATS_NUM_CACHED_PEERS_6GHZ"},
    {2817, i8, "MORVANE80211KEY_FENNEL_STATS_SELF_6E_CAPABLE"},
    {2818, i8, "MORVANE80211KEY_FENNEL_STATS_PEER_6E_CAP_COUNT"},
};
static_assert(fitsRecord(fennelStatisticsFields, fennelStatisticsLength));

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
