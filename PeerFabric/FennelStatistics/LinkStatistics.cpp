/*
 * Translates the driver's running record of the Fennel link into one flat dictionary under the
 * driver's string keys. Scalars go in as the record holds them, without scaling or checks. The two
 * histograms pass through binDictionaries, which keeps the bounds of each bin, and the states pass
 * through stateDictionaries, so these three keys hold arrays of dictionaries.
 */
#include "PeerFabric/FennelStatistics/LinkStatistics.h"

#include "PeerFabric/FennelStatistics/HistogramBins.h"

namespace peerlink::FennelStatistics {
namespace {

using namespace platform::drvbus;

// Keeps the order of the record, because the position in the array is all that tells a client
// which state an entry belongs to. A state that was never entered still gets its entry: if only
// the third one has a count, it stays at index 2 behind two entries of zeros.
platform::Array stateDictionaries(std::span<const morvane80211_fennel_state_statistics> states) {
  platform::Array dictionaries;
  for (const auto& state : states) {
    dictionaries.emplace_back(platform::Dictionary{{"FENNEL_STATS_STATE_COUNT", state.count},
                                                   {"FENNEL_STATS_STATE_DURATION", state.duration}});
  }
  return dictionaries;
}

}  // namespace

// The keys are spelled out because they cannot be derived from the member names: cachedPeersOn24G
// becomes FENNEL_STATS_NUM_CACHED_PEERS_2GHZ, and numOfCachedPeersNoInfra becomes
// FENNEL_STATS_NUM_CACHED_PEERS_UNASSOC. The last two keys carry a longer prefix than the rest. A
// client looks values up by these exact strings.
platform::Dictionary driverKeyedDictionary(const morvane80211_fennel_statistics& record) {
  return {
      {"FENNEL_STATS_FLAGS", record.flags},
      {"FENNEL_STATS_RXBYTES", record.rxBytes},
      {"FENNEL_STATS_TXBYTES", record.txBytes},
      {"FENNEL_STATS_PACKET_FAILURES", record.numOfPacketFailures},
      {"FENNEL_STATS_SELF_INFRA_CHANNEL", record.selfInfraChannel},
      {"FENNEL_STATS_PEER_INFRA_CHANNEL", record.peerInfraChannel},
      {"FENNEL_STATS_NUM_PEERS", record.numOfPeers},
      {"FENNEL_STATS_NUM_CACHED_PEERS", record.numOfCachedPeers},
      {"FENNEL_STATS_NUM_CACHED_PEERS_2GHZ", record.cachedPeersOn24G},
      {"FENNEL_STATS_NUM_CACHED_PEERS_5GHZ", record.cachedPeersOn5G},
      {"FENNEL_STATS_NUM_CACHED_PEERS_DFS", record.cachedPeersOnDFS},
      {"FENNEL_STATS_NUM_CACHED_PEERS_UNASSOC", record.numOfCachedPeersNoInfra},
      {"FENNEL_STATS_SESSION_DURATION", record.sessionDuration},
      {"FENNEL_STATS_SUSPEND_DURATION", record.suspendedDuration},
      {"FENNEL_STATS_SUSPEND_COUNT", record.suspendCount},
      {"FENNEL_STATS_PEER_VERSION_BITMAP", record.peerVersionBitmap},
      {"FENNEL_STATS_MCAST_RXBYTES", record.mcastRxBytes},
      {"FENNEL_STATS_MCAST_TXBYTES", record.mcastTxBytes},
      {"FENNEL_STATS_AF_RXBYTES", record.afRxBytes},
      {"FENNEL_STATS_NUM_SYNC_CHANGES", record.numSyncChanges},
      {"FENNEL_STATS_HOPCOUNT", binDictionaries(record.hopCount, &histogramBin_s::value)},
      {"FENNEL_STATS_PARENTRSSI", binDictionaries(record.parentRssi, &histogramBin_s::value)},
      {"FENNEL_STATS_DFSPVIDCAST_CONNECTED", record.dfspVidcastConnected},
      {"FENNEL_STATS_DFSPVIDCAST_FAILED", record.dfspVidcastFailed},
      {"FENNEL_STATS_DFSP_CSA_PEER", record.dfspCSAReceivedFromPeer},
      {"FENNEL_STATS_DFSP_CSA_AP", record.dfspCSAReceivedFromAP},
      {"FENNEL_STATS_DFSP_CSA_SUSPECT", record.dfspSuspect},
      {"FENNEL_STATS_DFSP_CSA_RESUME", record.dfspResume},
      {"FENNEL_STATS_STATES", stateDictionaries(record.fennelStates)},
      {"FENNEL_STATS_NUM_VIDCAST_SESSION", record.numVidcastSessions},
      {"FENNEL_STATS_DYNSDB_ALLOWED", record.numDynSdbVidcastAllowed},
      {"FENNEL_STATS_DYNSDB_ENTRY_OK", record.numDynSdbEntrySuccess},
      {"FENNEL_STATS_DYNSDB_RATE_EXIT", record.numDynSdbExitDueToRate},
      {"MORVANE80211KEY_FENNEL_STATS_NUM_INPUT_PKTS_DROPPED", record.numInputPacketsDropped},
      {"MORVANE80211KEY_FENNEL_STATS_NUM_PEERS_ZERO_EXT_LEN", record.numPeersWithZeroExtLen},
  };
}

}  // namespace peerlink::FennelStatistics
