/*
 * Holds a low-latency session on its way from the driver's reduced record to analytics. The
 * settings are translated into a Configuration, while Traffic remains the driver's own type. An
 * instance is made by fromReduced, can be amended through its public members, and is flattened by
 * analyticsPayload. The two driver-keyed functions are static because they work on the full
 * records and need no instance.
 */
#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Channels/CountryCode.h"
#include "platform/drvbus/FennelStatisticsRecords.h"
#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

/// How a low-latency session of the Fennel link was set up and how its traffic fared. The driver reports it when the
/// session ends; the Fennel interface adds what only the daemon knows and sends it to analytics.
struct LowLatencyStatistics {
  /// The names of the members are the keys of the analytics payload.
  struct Configuration {
    bool isSDB = false;
    CountryCode countryCode;
    std::int64_t peerRssi24G = 0;
    std::int64_t peerRssi5G = 0;
    std::int64_t txCca = 0;
    ChannelInformation selfPreSessionStartInfra;
    ChannelInformation selfPostSessionStartInfra;
    ChannelInformation peerPreSessionStartInfra;
    ChannelInformation peerPostSessionStartInfra;
    std::int64_t bssSteeringAttemptCount = 0;
    std::int64_t bssSteeringSuccessCount = 0;
    std::int64_t bssSteeringFailureCount = 0;
    std::int64_t bssSteeringTimeoutCount = 0;
    std::int64_t infraDisconnectedByPolicyCount = 0;
    std::int64_t infraDisconnectedFailureCount = 0;
    bool didLimitTxToMinRate = false;
    // Filled from the driver's whole number of seconds.
    TimeInterval sessionDuration;
    std::int64_t idleSlotsForScanCount = 0;
    std::int64_t syncErrorsCount = 0;
    std::int64_t channelSequenceMismatchCount = 0;
    std::int64_t preferred5GChannelCount = 0;
    std::int64_t preferred2GChannelCount = 0;
    std::int64_t parentNodeChangeCount = 0;
    std::int64_t rootNodeChangeCount = 0;
    std::int64_t watchDogOrChipTrapCount = 0;
    std::uint16_t activeServicesBitMap = 0;
    bool isRemoteCameraActive = false;
    bool isDFSProxyActive = false;
    bool sameSSID = false;
    std::int64_t skipSteeringCountRSSI = 0;
    std::int64_t skipSteeringCountRefs = 0;
    std::int64_t skipSteeringCountDiffSSID = 0;
    std::int64_t skipSteeringCountChan = 0;

    // Being defaulted, it takes in a new member without any change here.
    bool operator==(const Configuration&) const = default;
  };
  using Traffic = platform::drvbus::morvane80211_fennel_low_latency_traffic_reduced;

  Configuration configuration;
  // The braces value-initialise the record, so a default-constructed object does not start with
  // indeterminate counters.
  Traffic traffic{};

  static LowLatencyStatistics fromReduced(
      const platform::drvbus::morvane80211_fennel_low_latency_statistics_reduced& record);

  // Builds a new dictionary on each call from the current members, so changes to configuration
  // must be made before the call to be included.
  platform::Dictionary analyticsPayload() const;

  /// The statistics as a client gets them when it asks during a session.
  static platform::Dictionary driverKeyedDictionary(
      const platform::drvbus::morvane80211_fennel_low_latency_statistics& record);
  // Separate from the function above for callers that have traffic but no low-latency
  // configuration, as is the case with the combined Vidcast record.
  static platform::Dictionary trafficDriverKeyedDictionary(
      const platform::drvbus::morvane80211_fennel_low_latency_traffic& traffic);

  // This works only as long as the driver's Traffic type can itself be compared with ==; otherwise
  // the defaulted operator is deleted.
  bool operator==(const LowLatencyStatistics&) const = default;
};
// Makes the member names available to generic code, which is how they can serve as payload keys. A
// member added to Configuration must be listed here too: without that it still takes part in
// operator== but is absent from the description.
BOOST_DESCRIBE_STRUCT(LowLatencyStatistics::Configuration, (),
                      (isSDB, countryCode, peerRssi24G, peerRssi5G, txCca, selfPreSessionStartInfra,
                       selfPostSessionStartInfra, peerPreSessionStartInfra, peerPostSessionStartInfra,
                       bssSteeringAttemptCount, bssSteeringSuccessCount, bssSteeringFailureCount,
                       bssSteeringTimeoutCount, infraDisconnectedByPolicyCount, infraDisconnectedFailureCount,
                       didLimitTxToMinRate, sessionDuration, idleSlotsForScanCount, syncErrorsCount,
                       channelSequenceMismatchCount, preferred5GChannelCount, preferred2GChannelCount,
                       parentNodeChangeCount, rootNodeChangeCount, watchDogOrChipTrapCount, activeServicesBitMap,
                       isRemoteCameraActive, isDFSProxyActive, sameSSID, skipSteeringCountRSSI, skipSteeringCountRefs,
                       skipSteeringCountDiffSSID, skipSteeringCountChan))

}  // namespace peerlink::FennelStatistics
