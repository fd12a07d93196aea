#pragma once

#include "platform/drvbus/LowLatencyTrafficRecord.h"

namespace platform::drvbus {

struct morvane80211_nan_low_latency_peer_traffic_statistics {
  std::uint8_t peerIndex;
  std::uint8_t peerAddr[6];
  std::int32_t peerRssi24G;
  std::int32_t peerRssi5G;
  std::uint32_t infraChanNum;
  morvane80211_fennel_low_latency_traffic trafficStats;
};

/// The driver's report on the link with one low-latency NAN peer. Its flags are bytes, true when not zero.
struct morvane80211_nan_low_latency_peer_statistics {
  std::uint32_t version;
  std::uint8_t isLowlatencyOn;
  std::uint8_t isSDB;
  std::uint8_t vidcastEnabled;
  std::uint32_t hp2pCaps;
  std::uint32_t hp2pCtrl;
  std::uint8_t numOfPrefChan24G;
  std::uint8_t numOfPrefChan5G;
  std::uint8_t numOfDFSChan;
  std::uint32_t selfInfraChanNum;
  std::uint32_t numOfCSA;
  std::uint32_t numOfQuietIE;
  morvane80211_nan_low_latency_peer_traffic_statistics peerStats;
};
static_assert(sizeof(morvane80211_nan_low_latency_peer_statistics) == 3872);
static_assert(offsetof(morvane80211_nan_low_latency_peer_statistics, peerStats.trafficStats) == 56);
static_assert(offsetof(morvane80211_nan_low_latency_peer_statistics, peerStats.trafficStats.histograms) == 272);
static_assert(offsetof(morvane80211_fennel_low_latency_traffic_histograms, txRetries) == 1712 - 272);
static_assert(offsetof(morvane80211_fennel_low_latency_traffic_histograms, txCCA) == 2504 - 272);
static_assert(offsetof(morvane80211_fennel_low_latency_traffic_histograms, rxRSSI) == 3776 - 272);

}  // namespace platform::drvbus
