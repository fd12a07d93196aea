/*
 * Flattens the driver's Vidcast record for analytics and turns the combined record into a
 * driver-keyed dictionary for clients. Both outputs draw on the same two sources, eachField for
 * single values and the histograms table for binned ones, and differ in the keys they pick and in
 * the form of the bins. The client's dictionary also contains the low-latency traffic, which
 * LowLatencyStatistics supplies. The analytics payload doubles as the basis of operator==, so what
 * it contains also decides when two reports are equal.
 */
#include "PeerFabric/FennelStatistics/VidcastStatistics.h"

#include "PeerFabric/FennelStatistics/HistogramBins.h"
#include "PeerFabric/FennelStatistics/LowLatencyStatistics.h"

namespace peerlink::FennelStatistics {
namespace {

using namespace platform::drvbus;
using Record = morvane80211_p2p_vidcast_statistics;

// A single value of the record with its name in either output.
struct Field {
  const char* payloadKey;
  // Holds the value itself rather than a pointer to member, so numbers of different types and
  // flags already reduced to bool fit in one list.
  platform::Value value;
  const char* driverKey = nullptr;  ///< Null for a field that only analytics get.
};

// A field added here enters the analytics payload and, through it, the comparison of two
// VidcastStatistics; it reaches clients only if it has a driver key. Flags are compared with zero
// first, so reports whose flags are 1 and 2 count as equal. Payload names can differ from the
// record's: the roamOutOf6G members go out as roamOutOfOther.
std::vector<Field> eachField(const Record& record) {
  return {
      {"txBytes", record.txBytes, "FENNEL_STATS_TXBYTES"},
      {"rxBytes", record.rxBytes, "FENNEL_STATS_RXBYTES"},
      {"totalDuration", record.totalDuration, "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_DURATION"},
      {"serverModeDuration", record.serverModeDuration, "MORVANE80211KEY_FENNEL_VIDCAST_SERVER_MODE_DURATION"},
      {"clientModeDuration", record.clientModeDuration, "MORVANE80211KEY_FENNEL_VIDCAST_CLIENT_MODE_DURATION"},
      {"splitModeDuration", record.splitModeDuration, "MORVANE80211KEY_FENNEL_VIDCAST_SPLIT_MODE_DURATION"},
      {"totalPeerCount", record.totalPeerCount, "MORVANE80211KEY_FENNEL_VIDCAST_TOTAL_PEER_COUNT"},
      {"routablePeerCount", record.routablePeerCount, "MORVANE80211KEY_FENNEL_VIDCAST_ROUTABLE_PEER_COUNT"},
      {"sequenceNumberNotUpdatedCount", record.sequenceNumberNotUpdatedCount,
       "MORVANE80211KEY_FENNEL_VIDCAST_SEQ_NUM_NOT_UPDATED_COUNT"},
      {"missingAWStartEventCount", record.missingAWStartEventCount,
       "MORVANE80211KEY_FENNEL_VIDCAST_MISSING_AW_START_EVENT_COUNT"},
      {"psfEnabledCount", record.psfEnabledCount, "MORVANE80211KEY_FENNEL_VIDCAST_PSF_ENABLED_COUNT"},
      {"fennelVersion", record.fennelVersion, "STATION_FENNEL_VERSION"},
      {"infraDisconnectedCount", record.infraDisconnectedCount,
       "MORVANE80211KEY_FENNEL_VIDCAST_INFRA_DISCONNECTED_COUNT"},
      {"selfInfraChannel", record.selfInfraChannel, "FENNEL_STATS_SELF_INFRA_CHANNEL"},
      {"selfInfraChannelFlags", record.selfInfraChannelFlags},
      {"peerInfraChannel", record.peerInfraChannel, "FENNEL_STATS_PEER_INFRA_CHANNEL"},
      {"peerInfraChannelFlags", record.peerInfraChannelFlags},
      {"senderPlatform", record.senderPlatform, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_PLATFORM_TYPE"},
      {"startingRSSI", record.startingRSSI, "MORVANE80211KEY_FENNEL_VIDCAST_STARTING_PEER_RSSI"},
      {"inRetroMode", record.inRetroMode != 0},
      {"csaToDfsChannel", record.csaToDFS != 0, "MORVANE80211KEY_FENNEL_VIDCAST_CSA_TO_DFS"},
      {"csaDuringDfspMode", record.csaDuringDFSPMode != 0, "MORVANE80211KEY_FENNEL_VIDCAST_CSA_DURING_DFSP_MODE"},
      {"dfsProxyMode", record.dfsProxyMode != 0, "MORVANE80211KEY_FENNEL_VIDCAST_DFS_PROXY_MODE"},
      {"selfIsSDB", record.selfIsSDB != 0, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_SELF_SDB"},
      {"peerIsSDB", record.peerIsSDB != 0, "MORVANE80211KEY_FENNEL_VIDCAST_STATS_PEER_SDB"},
      {"roamOutOfOtherCount", record.roamOutOf6GCount},
      {"roamOutOfOtherSuccess", record.roamOutOf6GSuccess},
      {"roamOutOfOtherFailure", record.roamOutOf6GFailure},
      {"forceRoamHasChannelsCnt", record.forceRoamHasChannelsCnt},
      {"forceRoamHasNoChannel", record.forceRoamHasNoChannelCnt},
  };
}

// Names a histogram by pointer to member, not by view, so the table can be constexpr and serve any
// Record.
struct VidcastHistogram {
  const char* payloadName;
  Record::Histogram Record::* bins;
  const char* driverKey;
};

constexpr VidcastHistogram histograms[] = {
    {"peerRSSI", &Record::peerRSSI, "MORVANE80211KEY_FENNEL_VIDCAST_PEER_RSSI"},
    {"avgCCAForSocialChannel", &Record::avgCCAForSocialChannel, "MORVANE80211KEY_FENNEL_VIDCAST_SOCIAL_CHANNEL_CCA"},
    {"avgCCAForSelfInfraChannel", &Record::avgCCAForSelfInfraChannel,
     "MORVANE80211KEY_FENNEL_VIDCAST_SELF_INFRA_CHANNEL_CCA"},
    {"avgCCAForPeerInfraChannel", &Record::avgCCAForPeerInfraChannel,
     "MORVANE80211KEY_FENNEL_VIDCAST_PEER_INFRA_CHANNEL_CCA"},
};

}  // namespace

// Each field is included here, with or without a driver key.
platform::Dictionary VidcastStatistics::analyticsPayload() const {
  platform::Dictionary payload;
  for (const auto& field : eachField(record)) payload.set(field.payloadKey, field.value);
  for (const auto& histogram : histograms) {
    const auto& bins = record.*histogram.bins;
    for (std::size_t bin = 0; bin < bins.size(); ++bin) {
      // The index stands in the middle of the key, so the first bin of peerRSSI becomes
      // peerRSSI_0_count. This differs from the _bin0 ending of the low-latency payload. The
      // bounds of the bins are left out.
      payload.set(fmt::format("{}_{}_count", histogram.payloadName, bin), bins[bin].count);
    }
  }
  return payload;
}

// Puts the three parts of the combined record, its traffic, version and Vidcast statistics, into
// one flat dictionary.
platform::Dictionary VidcastStatistics::driverKeyedDictionary(
    const morvane80211_p2p_vidcast_combined_statistics& combined) {
  // The traffic keys all begin with LL_STATS, which none of the keys added below does, so nothing
  // is replaced.
  auto entries = LowLatencyStatistics::trafficDriverKeyedDictionary(combined.traffic);
  entries.set("MORVANE80211KEY_FENNEL_VIDCAST_VERSION", combined.version);
  for (const auto& field : eachField(combined.vidcast)) {
    // Skips the fields meant for analytics alone, such as inRetroMode and the channel flags.
    if (field.driverKey != nullptr) entries.set(field.driverKey, field.value);
  }
  for (const auto& histogram : histograms) {
    // Here clients get each histogram as an array of dictionaries with bounds, not as flat keys.
    // The member is passed explicitly because these bins keep their number in count, whereas those
    // of the link statistics keep it in value.
    entries.set(histogram.driverKey,
                binDictionaries(combined.vidcast.*histogram.bins, &vidcastStats_histogramBin::count));
  }
  return entries;
}

}  // namespace peerlink::FennelStatistics
