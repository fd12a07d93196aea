/*
 * Turns the driver's records of a low-latency session into two kinds of dictionary: a payload for
 * analytics and a driver-keyed one for clients. For analytics, fromReduced splits the reduced
 * record into a Configuration and its traffic, and analyticsPayload flattens both. For clients,
 * the static functions read the full record directly and build no LowLatencyStatistics. Both ways
 * share one table of counters and one list of histograms, while the configuration is mapped
 * separately by configurationOf and configurationEntries, so a new setting has to be considered in
 * both.
 */
#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"

#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/FennelStatistics/AnalyticsPayload.h"

namespace peerlink::FennelStatistics {
namespace {

using namespace platform::drvbus;
using platform::Dictionary;
using Counts = morvane80211_fennel_low_latency_traffic_counts;

// One traffic counter with its name in either output. The pointer to member lets a single loop
// read the counter from the reduced record and from the full one, since both keep their counters
// in a Counts.
struct Counter {
  const char* payloadKey;
  const char* driverKey;
  // A pointer to a member of another width does not convert to this type, so the table accepts
  // 64-bit unsigned counters only.
  std::uint64_t Counts::* member;
};

// An entry added here reaches both outputs at once. The two names are listed side by side because
// neither follows from the other by rule: txDroppedCount is LL_STATS_TXDRPCOUNT, and
// txInternalErrorCount is LL_STATS_TXINTRERRCOUNT.
constexpr Counter counters[] = {
    {"txSuccessCount", "LL_STATS_TXSUCCESSCOUNT", &Counts::txSuccessCount},
    {"txExpiredCount", "LL_STATS_TXEXPIREDCOUNT", &Counts::txExpiredCount},
    {"txNoBuffCount", "LL_STATS_TXNOBUFFCOUNT", &Counts::txNoBuffCount},
    {"txNoACKCount", "LL_STATS_TXNOACKCOUNT", &Counts::txNoACKCount},
    {"txFailCount", "LL_STATS_TXFAILCOUNT", &Counts::txFailCount},
    {"txNoResourcesCount", "LL_STATS_TXNORESOURCESCOUNT", &Counts::txNoResourcesCount},
    {"txIOErrorCount", "LL_STATS_TXIOERRORCOUNT", &Counts::txIOErrorCount},
    {"txMBFreeCount", "LL_STATS_TXMBFREECOUNT", &Counts::txMBFreeCount},
    {"txChipModeErrorCount", "LL_STATS_TXCHIPMODEERRCOUNT", &Counts::txChipModeErrorCount},
    {"txNoRemotePeerCount", "LL_STATS_TXNOREMOTEPEERCOUNT", &Counts::txNoRemotePeerCount},
    {"txInternalErrorCount", "LL_STATS_TXINTRERRCOUNT", &Counts::txInternalErrorCount},
    {"txDroppedCount", "LL_STATS_TXDRPCOUNT", &Counts::txDroppedCount},
    {"txFirmwareFreePacketCount", "LL_STATS_TXFWFREEPKTCOUNT", &Counts::txFirmwareFreePacketCount},
    {"txMaxRetriesCount", "LL_STATS_TXMAXRETRIESCOUNT", &Counts::txMaxRetriesCount},
    {"txForceLifetimeExpiredCount", "LL_STATS_TXFORCELIFETIMEEXPIREDCOUNT", &Counts::txForceLifetimeExpiredCount},
    {"txErrorCount", "LL_STATS_TXERRORCOUNT", &Counts::txErrorCount},
    {"txOn5GCount", "LL_STATS_TX_ON_5G_COUNT", &Counts::txOn5GCount},
    {"txOn2GCount", "LL_STATS_TX_ON_2G_COUNT", &Counts::txOn2GCount},
    {"txOverRideOn5GCount", "LL_STATS_TX_OVERRIDE_ON_5G_COUNT", &Counts::txOverRideOn5GCount},
    {"txNACount", "LL_STATS_TX_NA_COUNT", &Counts::txNACount},
    {"rxPktCount", "LL_STATS_RX_PACKET_COUNT", &Counts::rxPktCount},
    {"rxOn5GCount", "LL_STATS_RX_ON_5G_COUNT", &Counts::rxOn5GCount},
    {"rxOn2GCount", "LL_STATS_RX_ON_2G_COUNT", &Counts::rxOn2GCount},
    {"txRequeueCount", "LL_STATS_TX_REQUEUE_COUNT", &Counts::txRequeueCount},
    {"txRequeueFailCount", "LL_STATS_TX_REQUEUE_FAIL_COUNT", &Counts::txRequeueFailCount},
    {"txSwitchNAVCount", "LL_STATS_TX_SWITCH_NAV_COUNT", &Counts::txSwitchNAVCount},
    {"txSwitchHOFCount", "LL_STATS_TX_SWITCH_HOF_COUNT", &Counts::txSwitchHOFCount},
};

// A histogram with its name in either output. It is a template because the records differ in their
// bins: in the reduced record a bin is itself the number to report, in the full one it is a struct
// with the number in its value member.
template <class Bin>
struct Histogram {
  const char* payloadName;
  const char* driverKey;
  // Points into the traffic record and owns nothing, so the record must outlive the Histogram.
  std::span<const Bin> bins;
};

/// "txCca" and "IPCL" are how the readers of these keys spell them.
template <class Bin>
std::vector<Histogram<Bin>> eachHistogram(const LowLatencyHistograms<Bin>& all) {
  // Only the views are collected here, the bins are not copied. Each span carries its own length,
  // so histograms of different lengths can share the vector. Calling this with a temporary would
  // leave the spans dangling once the full expression ends.
  return {
      {"txTotalDelay", "LL_STATS_TX_TOTAL_DELAY", all.txTotalDelay},
      {"txCompletionDelay", "LL_STATS_TX_COMPLETION_DELAY", all.txCompletionDelay},
      {"txIPCDelay", "LL_STATS_TX_IPCL_DELAY", all.txIPCDelay},
      {"txFWDelay", "LL_STATS_TX_FW_DELAY", all.txFWDelay},
      {"txHWDelay", "LL_STATS_TX_HW_DELAY", all.txHWDelay},
      {"txDataRate", "LL_STATS_TX_DATA_RATE", all.txDataRate},
      {"txRetries", "LL_STATS_TX_RETRIES", all.txRetries},
      {"txPacketBurstSize", "LL_STATS_TX_PACKET_BURST_SIZE", all.txPacketBurstSize},
      {"txPacketBurstInterval", "LL_STATS_TX_PACKET_BURST_INTERVAL", all.txPacketBurstInterval},
      {"txPacketExpiry", "LL_STATS_TX_PACKET_EXPIRY", all.txPacketExpiry},
      {"txConsecutiveErrors", "LL_STATS_TX_CONSECUTIVE_ERRORS", all.txConsecutiveErrors},
      {"txCca", "LL_STATS_TX_CCA", all.txCCA},
      {"requeueCount", "LL_STATS_REQUEUE_COUNT", all.requeueCount},
      {"rxTotalDelay", "LL_STATS_RX_TOTAL_DELAY", all.rxTotalDelay},
      {"rxIPCDelay", "LL_STATS_RX_IPC_DELAY", all.rxIPCDelay},
      {"rxFWDelay", "LL_STATS_RX_FW_DELAY", all.rxFWDelay},
      {"rxDataRate", "LL_STATS_RX_DATA_RATE", all.rxDataRate},
      {"rxRSSI", "LL_STATS_RX_RSSI", all.rxRSSI},
  };
}

// Uses the first two characters of the driver's code and ignores whatever may follow them.
CountryCode countryCodeOf(const morvane80211_country_code_data& record) { return {record.cc[0], record.cc[1]}; }

// Converts the settings to the types that analytics use. The driver's flags are numbers, and the
// comparison with zero makes each nonzero value true, so 2 counts as true just as 1 does.
LowLatencyStatistics::Configuration configurationOf(const morvane80211_fennel_low_latency_configs& configs) {
  // Designated initialisers must follow the order in which Configuration declares its members, or
  // the code does not compile. A member left out here compiles and silently keeps its default. The
  // duration is given without a period, which std::chrono takes as seconds, so 90 stands for a
  // minute and a half.
  return {
      .isSDB = configs.isSDB != 0,
      .countryCode = countryCodeOf(configs.countryCode),
      .peerRssi24G = configs.peerRssi24G,
      .peerRssi5G = configs.peerRssi5G,
      .txCca = configs.txCca,
      .selfPreSessionStartInfra = channelOf(configs.selfPreSessionStartInfra),
      .selfPostSessionStartInfra = channelOf(configs.selfPostSessionStartInfra),
      .peerPreSessionStartInfra = channelOf(configs.peerPreSessionStartInfra),
      .peerPostSessionStartInfra = channelOf(configs.peerPostSessionStartInfra),
      .bssSteeringAttemptCount = configs.bssSteeringAttemptCount,
      .bssSteeringSuccessCount = configs.bssSteeringSuccessCount,
      .bssSteeringFailureCount = configs.bssSteeringFailureCount,
      .bssSteeringTimeoutCount = configs.bssSteeringTimeoutCount,
      .infraDisconnectedByPolicyCount = configs.infraDisconnectedByPolicyCount,
      .infraDisconnectedFailureCount = configs.infraDisconnectedFailureCount,
      .didLimitTxToMinRate = configs.didLimitTxToMinRate != 0,
      .sessionDuration = std::chrono::duration<std::uint64_t>{configs.sessionDuration},
      .idleSlotsForScanCount = configs.idleSlotsForScanCount,
      .syncErrorsCount = configs.syncErrorsCount,
      .channelSequenceMismatchCount = configs.channelSequenceMismatchCount,
      .preferred5GChannelCount = configs.preferred5GChannelCount,
      .preferred2GChannelCount = configs.preferred2GChannelCount,
      .parentNodeChangeCount = configs.parentNodeChangeCount,
      .rootNodeChangeCount = configs.rootNodeChangeCount,
      .watchDogOrChipTrapCount = configs.watchDogOrChipTrapCount,
      .activeServicesBitMap = configs.activeServicesBitMap,
      .isRemoteCameraActive = configs.isRemoteCameraActive != 0,
      .isDFSProxyActive = configs.isDFSProxyActive != 0,
      .sameSSID = configs.sameSSID != 0,
      .skipSteeringCountRSSI = configs.skipSteeringCountRSSI,
      .skipSteeringCountRefs = configs.skipSteeringCountRefs,
      .skipSteeringCountDiffSSID = configs.skipSteeringCountDiffSSID,
      .skipSteeringCountChan = configs.skipSteeringCountChan,
  };
}

// The settings under the driver's keys, with less conversion than in configurationOf: an infra
// channel is reduced to its channel field, and the duration stays a bare number. isDFSProxyActive
// appears in the analytics form alone.
Dictionary configurationEntries(const morvane80211_fennel_low_latency_configs& configs) {
  // The average goes under LL_STATS_TX_AVG_CCA, which keeps it apart from the histogram
  // LL_STATS_TX_CCA. Both end up in the same dictionary.
  return {
      {"LL_STATS_ISSDB", configs.isSDB != 0},
      {"LL_STATS_COUNTRY_CODE", countryCodeOf(configs.countryCode).string()},
      {"LL_STATS_PEERRSSI24G", configs.peerRssi24G},
      {"LL_STATS_PEERRSSI5G", configs.peerRssi5G},
      {"LL_STATS_TX_AVG_CCA", configs.txCca},
      {"LL_STATS_SELF_INFRA_PRE_START", configs.selfPreSessionStartInfra.channel},
      {"LL_STATS_PEER_INFRA_PRE_START", configs.peerPreSessionStartInfra.channel},
      {"LL_STATS_SELF_INFRA_POST_START", configs.selfPostSessionStartInfra.channel},
      {"LL_STATS_PEER_INFRA_POST_START", configs.peerPostSessionStartInfra.channel},
      {"LL_STATS_BSSSTEERING_ATTEMPT_COUNT", configs.bssSteeringAttemptCount},
      {"LL_STATS_BSSSTEERING_SUCCESS_COUNT", configs.bssSteeringSuccessCount},
      {"LL_STATS_BSSSTEERING_FAILURE_COUNT", configs.bssSteeringFailureCount},
      {"LL_STATS_BSSSTEERING_TIMEOUT_COUNT", configs.bssSteeringTimeoutCount},
      {"LL_STATS_INFRA_DISCONNECTED_POLICY_COUNT", configs.infraDisconnectedByPolicyCount},
      {"LL_STATS_INFRA_DISCONNECTED_FAILURE_COUNT", configs.infraDisconnectedFailureCount},
      {"LL_STATS_LIMITED_TX_MIN_RATE", configs.didLimitTxToMinRate != 0},
      {"LL_STATS_SESSION_DURATION", configs.sessionDuration},
      {"LL_STATS_IDLE_SLOTS_COUNT", configs.idleSlotsForScanCount},
      {"LL_STATS_SYNC_ERRORS_COUNT", configs.syncErrorsCount},
      {"LL_STATS_CHANNEL_SEQ_MISMATCH_COUNT", configs.channelSequenceMismatchCount},
      {"LL_STATS_PREF_5G_CHAN_COUNT", configs.preferred5GChannelCount},
      {"LL_STATS_PREF_2G_CHAN_COUNT", configs.preferred2GChannelCount},
      {"LL_STATS_PARENT_NODE_CHANGE_COUNT", configs.parentNodeChangeCount},
      {"LL_STATS_ROOT_NODE_CHANGE_COUNT", configs.rootNodeChangeCount},
      {"LL_STATS_WATCHDOG_OR_CHIPTRAP_COUNT", configs.watchDogOrChipTrapCount},
      {"LL_STATS_ACTIVE_SERVICES_BITMAP", configs.activeServicesBitMap},
      {"LL_STATS_REMOTE_CAMERA_ACTIVE", configs.isRemoteCameraActive != 0},
      {"LL_STATS_SAME_SSID", configs.sameSSID != 0},
      {"LL_STATS_SKIP_STEERING_COUNT_RSSI", configs.skipSteeringCountRSSI},
      {"LL_STATS_SKIP_STEERING_COUNT_REFS", configs.skipSteeringCountRefs},
      {"LL_STATS_SKIP_STEERING_COUNT_DIFFSSID", configs.skipSteeringCountDiffSSID},
      {"LL_STATS_SKIP_STEERING_COUNT_CHAN", configs.skipSteeringCountChan},
  };
}

}  // namespace

// Translates the configuration but copies the traffic whole, in the driver's layout. The counters
// and bins get their names only when analyticsPayload runs.
LowLatencyStatistics LowLatencyStatistics::fromReduced(
    const morvane80211_fennel_low_latency_statistics_reduced& record) {
  // This is aggregate initialisation, so the order here has to match the order of the members:
  // configuration first, then traffic.
  return {configurationOf(record.configs), record.traffic};
}

// Starts with the configuration, keyed by its member names, and adds the traffic as flat entries,
// one for each counter and one for each histogram bin.
Dictionary LowLatencyStatistics::analyticsPayload() const {
  auto payload = payloadOf(configuration);
  for (const auto& counter : counters) {
    // The payload carries counters as signed 64-bit numbers, like the counts in Configuration.
    // Values up to 2^63 - 1 are unchanged, and a larger one would come out negative. The dot binds
    // tighter than the pointer-to-member operator, so counter.member is applied to traffic.counts
    // without parentheses.
    payload.set(counter.payloadKey, static_cast<std::int64_t>(traffic.counts.*counter.member));
  }
  for (const auto& histogram : eachHistogram(traffic.histograms)) {
    for (std::size_t bin = 0; bin < histogram.bins.size(); ++bin) {
      // Bins are numbered from 0, so the first two of txRetries become txRetries_bin0 and
      // txRetries_bin1. Bins that hold zero are sent too. The suffix also keeps the txCca
      // histogram from colliding with the txCca setting that is already in the payload.
      payload.set(fmt::format("{}_bin{}", histogram.payloadName, bin), histogram.bins[bin]);
    }
  }
  return payload;
}

// Merges traffic and configuration into one flat dictionary. The two sets of keys do not overlap,
// so the order of merging does not affect the result; a new key must keep them distinct.
Dictionary LowLatencyStatistics::driverKeyedDictionary(const morvane80211_fennel_low_latency_statistics& record) {
  auto entries = trafficDriverKeyedDictionary(record.traffic);
  for (const auto& [key, value] : configurationEntries(record.configs)) entries.set(key, value);
  return entries;
}

// VidcastStatistics::driverKeyedDictionary starts from this result as well, so a key added or
// renamed here changes what clients get for Vidcast sessions too.
Dictionary LowLatencyStatistics::trafficDriverKeyedDictionary(const morvane80211_fennel_low_latency_traffic& traffic) {
  Dictionary entries;
  // Unlike in the analytics payload, the counters are not cast here and keep their full unsigned
  // range.
  for (const auto& counter : counters) entries.set(counter.driverKey, traffic.counts.*counter.member);
  for (const auto& histogram : eachHistogram(traffic.histograms)) {
    platform::Array values;
    // Only the number of each bin is passed on, without the bounds that binDictionaries would add.
    // A client tells the bins apart by their index.
    for (const auto& bin : histogram.bins) values.emplace_back(bin.value);
    // The array is declared inside the loop, so each histogram starts with an empty one and the
    // filled one can be moved out.
    entries.set(histogram.driverKey, std::move(values));
  }
  return entries;
}

}  // namespace peerlink::FennelStatistics
