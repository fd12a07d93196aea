#pragma once

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/drvbus/LowLatencyTrafficRecord.h"

namespace platform::drvbus {

struct morvane80211_fennel_low_latency_configs {
  std::uint8_t isSDB;
  std::array<std::uint8_t, 3> pad1;
  morvane80211_country_code_data countryCode;
  std::int32_t peerRssi24G;
  std::int32_t peerRssi5G;
  std::uint32_t txCca;
  morvane80211_channel selfPreSessionStartInfra;
  morvane80211_channel selfPostSessionStartInfra;
  morvane80211_channel peerPreSessionStartInfra;
  morvane80211_channel peerPostSessionStartInfra;
  std::uint32_t bssSteeringAttemptCount;
  std::uint32_t bssSteeringSuccessCount;
  std::uint32_t bssSteeringFailureCount;
  std::uint32_t bssSteeringTimeoutCount;
  std::uint32_t infraDisconnectedByPolicyCount;
  std::uint32_t infraDisconnectedFailureCount;
  std::uint8_t didLimitTxToMinRate;
  std::array<std::uint8_t, 7> pad2;
  std::uint64_t sessionDuration;  ///< Seconds.
  std::uint32_t idleSlotsForScanCount;
  std::uint32_t syncErrorsCount;
  std::uint32_t channelSequenceMismatchCount;
  std::uint32_t preferred5GChannelCount;
  std::uint32_t preferred2GChannelCount;
  std::uint32_t parentNodeChangeCount;
  std::uint32_t rootNodeChangeCount;
  std::uint32_t watchDogOrChipTrapCount;
  std::uint16_t activeServicesBitMap;
  std::uint8_t isRemoteCameraActive;
  std::uint8_t isDFSProxyActive;
  std::uint8_t sameSSID;
  std::array<std::uint8_t, 3> pad3;
  std::uint32_t skipSteeringCountRSSI;
  std::uint32_t skipSteeringCountRefs;
  std::uint32_t skipSteeringCountDiffSSID;
  std::uint32_t skipSteeringCountChan;
};
static_assert(sizeof(morvane80211_fennel_low_latency_configs) == 168);
static_assert(offsetof(morvane80211_fennel_low_latency_configs, sessionDuration) == 104);

/// The answer to `Request::fennelLowLatencyStatistics`.
struct morvane80211_fennel_low_latency_statistics {
  std::uint32_t version;
  std::uint32_t pad;
  morvane80211_fennel_low_latency_configs configs;
  morvane80211_fennel_low_latency_traffic traffic;
};
static_assert(sizeof(morvane80211_fennel_low_latency_statistics) == 3992);

/// The payload of `Event::fennelLowLatencyStatistics`.
struct morvane80211_fennel_low_latency_statistics_reduced {
  std::uint32_t version;
  std::uint32_t pad;
  morvane80211_fennel_low_latency_configs configs;
  morvane80211_fennel_low_latency_traffic_reduced traffic;
};
static_assert(sizeof(morvane80211_fennel_low_latency_statistics_reduced) == 1592);

struct vidcastStats_histogramBin {
  std::int8_t binStart;
  std::int8_t binEnd;
  std::uint16_t pad;
  std::uint32_t count;
};
static_assert(sizeof(vidcastStats_histogramBin) == 8);

/// The payload of `Event::vidcastStatistics`.
struct morvane80211_p2p_vidcast_statistics {
  using Histogram = std::array<vidcastStats_histogramBin, 4>;

  std::uint64_t txBytes;
  std::uint64_t rxBytes;
  std::uint32_t totalDuration;
  std::uint32_t serverModeDuration;
  std::uint32_t clientModeDuration;
  std::uint32_t splitModeDuration;
  std::uint16_t totalPeerCount;
  std::uint16_t routablePeerCount;
  std::uint16_t sequenceNumberNotUpdatedCount;
  std::uint16_t missingAWStartEventCount;
  std::uint16_t psfEnabledCount;
  std::uint8_t fennelVersion;
  std::uint8_t infraDisconnectedCount;
  std::uint8_t selfInfraChannel;
  std::array<std::uint8_t, 3> pad1;
  std::uint32_t selfInfraChannelFlags;
  std::uint8_t peerInfraChannel;
  std::array<std::uint8_t, 3> pad2;
  std::uint32_t peerInfraChannelFlags;
  std::uint8_t senderPlatform;
  std::int8_t startingRSSI;
  std::uint8_t inRetroMode;
  std::uint8_t csaToDFS;
  std::uint8_t csaDuringDFSPMode;
  std::uint8_t dfsProxyMode;
  std::uint8_t selfIsSDB;
  std::uint8_t peerIsSDB;
  std::uint8_t roamOutOf6GCount;
  std::uint8_t roamOutOf6GSuccess;
  std::uint8_t roamOutOf6GFailure;
  std::uint8_t forceRoamHasChannelsCnt;
  std::uint8_t forceRoamHasNoChannelCnt;
  std::array<std::uint8_t, 3> pad3;
  Histogram peerRSSI;
  Histogram avgCCAForSocialChannel;
  Histogram avgCCAForSelfInfraChannel;
  Histogram avgCCAForPeerInfraChannel;
  std::uint32_t pad4;
};
static_assert(sizeof(morvane80211_p2p_vidcast_statistics) == 208);
static_assert(offsetof(morvane80211_p2p_vidcast_statistics, startingRSSI) == 61);
static_assert(offsetof(morvane80211_p2p_vidcast_statistics, peerRSSI) == 76);

struct morvane80211_p2p_vidcast_combined_statistics {
  std::uint32_t version;
  std::uint32_t pad;
  morvane80211_p2p_vidcast_statistics vidcast;
  morvane80211_fennel_low_latency_traffic traffic;
};
static_assert(sizeof(morvane80211_p2p_vidcast_combined_statistics) == 4032);

struct morvane80211_fennel_state_statistics {
  std::uint32_t count;
  std::uint32_t pad;
  std::uint64_t duration;
};
static_assert(sizeof(morvane80211_fennel_state_statistics) == 16);

struct morvane80211_fennel_srv_info {
  std::array<std::uint8_t, 32> srvKey;
  std::uint32_t id;
  std::uint32_t pad;
  std::uint64_t duration;
};
static_assert(sizeof(morvane80211_fennel_srv_info) == 48);

struct morvane80211_fennel_srv_statistics {
  std::uint32_t srvCount;
  std::uint32_t srvAddDeleteCount;
  std::array<morvane80211_fennel_srv_info, 8> services;
};
static_assert(sizeof(morvane80211_fennel_srv_statistics) == 392);

struct morvane80211_fennel_d2d_migration_statistics {
  std::uint64_t sessionDuration;
  std::uint64_t txBytes;
  std::uint64_t rxBytes;
  std::int32_t peerRssi;
  std::uint32_t txFailureCount;
  std::uint8_t channel;
  std::uint8_t migrationRole;
  std::uint8_t avgCCA;
  std::array<std::uint8_t, 5> pad;
};
static_assert(sizeof(morvane80211_fennel_d2d_migration_statistics) == 40);

/// The answer to `Request::fennelStatistics`.
struct morvane80211_fennel_statistics {
  std::uint32_t version;
  std::uint32_t flags;
  std::uint32_t rxBytes;
  std::uint32_t txBytes;
  std::uint32_t numOfPacketFailures;
  std::uint8_t selfInfraChannel;
  std::uint8_t peerInfraChannel;
  std::uint8_t numOfPeers;
  std::uint8_t numOfCachedPeers;
  std::uint8_t cachedPeersOn24G;
  std::uint8_t cachedPeersOn5G;
  std::uint8_t cachedPeersOnDFS;
  std::uint8_t numOfCachedPeersNoInfra;
  std::uint8_t numOfCachedPeersDiffInfra;
  std::uint8_t numOfCachedPeersSameInfra;
  std::uint16_t pad1;
  std::uint64_t noServiceIdleTime;
  std::uint64_t sessionDuration;
  std::uint64_t suspendedDuration;
  std::uint32_t suspendCount;
  std::uint16_t peerVersionBitmap;
  std::uint16_t pad2;
  std::uint32_t mcastRxBytes;
  std::uint32_t mcastTxBytes;
  std::uint32_t afRxBytes;
  std::uint32_t pad3;
  std::uint64_t numSyncChanges;
  std::array<histogramBin_s, 6> hopCount;
  std::array<histogramBin_s, 3> parentRssi;
  histogramBin_s txStatusDelay;
  std::uint32_t dfspVidcastConnected;
  std::uint32_t dfspVidcastFailed;
  std::uint32_t dfspCSAReceivedFromPeer;
  std::uint32_t dfspCSAReceivedFromAP;
  std::uint32_t dfspSuspect;
  std::uint32_t dfspResume;
  std::array<morvane80211_fennel_state_statistics, 52> fennelStates;
  morvane80211_fennel_srv_statistics fennelServices[2][2];
  std::uint16_t numVidcastSessions;
  std::uint16_t numDynSdbVidcastAllowed;
  std::uint16_t numDynSdbEntrySuccess;
  std::uint16_t numDynSdbExitDueToRate;
  std::uint16_t numDynSdbReEntrySuccess;
  std::uint16_t pad4;
  std::uint32_t numInputPacketsDropped;
  morvane80211_fennel_d2d_migration_statistics d2dMigrationStats;
  std::uint32_t selfInfraChannelFlags;
  std::uint32_t peerInfraChannelFlags;
  std::uint8_t cachedPeersOn6G;
  std::uint8_t self6ECapable;
  std::uint8_t cachedPeers6ECapable;
  std::uint8_t pad5;
  std::array<std::uint16_t, 8> lteRestrictedChannelsUsed;
  std::uint32_t numLteRestrictedChannelsUsed;
  std::uint32_t numPeersWithZeroExtLen;
  std::uint32_t pad6;
};
static_assert(sizeof(morvane80211_fennel_statistics) == 2848);
static_assert(offsetof(morvane80211_fennel_statistics, hopCount) == 88);
static_assert(offsetof(morvane80211_fennel_statistics, fennelStates) == 352);
static_assert(offsetof(morvane80211_fennel_statistics, numVidcastSessions) == 2752);
static_assert(offsetof(morvane80211_fennel_statistics, numPeersWithZeroExtLen) == 2840);

}  // namespace platform::drvbus
