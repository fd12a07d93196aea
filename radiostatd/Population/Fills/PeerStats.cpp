/*
 * Fills the statistics of the access point as a peer from three groups of channels: the
 * interface's own group, its " Chip" group and the peer's group. The tables bind message fields to
 * channel names, and fill() applies a table to a group. The completions per access category come
 * first, then the other tables, and the check for mandatory fields comes last because it looks at
 * what the fills have left in the message. Whatever is missing is logged and recorded in the
 * shared Population, whose error the caller reads at the end.
 */
#include "radiostatd/Population/Fills/Population.h"
#include "radiostatd/Population/Fills/TrafficChannels.h"

namespace radiostatd {
namespace {

struct DataPath {
  std::string_view subgroup;
  TrafficCategory accessCategory;
};

// Each entry of "NWAPS_acCompletions" carries the category of its row, so a subgroup that is
// skipped does not change the meaning of the entries after it.
constexpr DataPath dataPaths[] = {
    {"DataPath BE", TrafficCategory::txBE},
    {"DataPath BK", TrafficCategory::txBK},
    {"DataPath VI", TrafficCategory::txVI},
    {"DataPath VO", TrafficCategory::txVO},
};

// The names are looked up within the subgroup that is handed to fill(), so one table serves all
// four data paths. Spellings such as "Successfull" are part of the channel names.
constexpr Fill dataPathCompletions[] = {
    {"NWAPACTC_success", "Total Successfull Completions"},
    {"NWAPACTC_durSinceLastSuccessfulComp", "Duration Since Last Successful Completion"},
    {"NWAPACTC_failedComp", "Total Failed Completions"},
    {"NWAPACTC_durSinceLastFailedComp", "Duration Since Last Failed Completion"},
    {"NWAPACTC_expiredComp", "Expired Completions"},
    {"NWAPACTC_noAckComp", "NoACK Completions"},
    {"NWAPACTC_otherErrComp", "OtherErr Completions"},
    {"NWAPACTC_durSinceLastEnqueue", "Duration Since Last Enqueue"},
    {"NWAPACTC_qeuedPackets", "Queued Packets Waiting For Completion"},
    {"NWAPACTC_sinceLastEnqueueHowManyFailed", "Since Last Enqueue How Many Failed Completions"},
    {"NWAPACTC_sinceLastEnqueueHowManySuccess", "Since Last Enqueue How Many Successfull Completions"},
    {"NWAPACTC_sinceLastSuccessHowManyFailed", "Since Last Success How Many Failed Completions"},
    {"NWAPACTC_durSinceLastEnqueueAtLastCheck", "Duration Since Last Enqueue At Last Check"},
    {"NWAPACTC_successfulCompletionsAtLastCheck", "Successfull Completions Since Last Check"},
    {"NWAPACTC_failedCompletionsAtLastCheck", "Failed Completions Since Last Check"},
    {"NWAPACTC_dpsNotifications", "Data Path Stuck Notifications"},
};

/// The driver keeps the link's quality with the interface. CCA, the clear channel assessment, is the share of time in
/// which the channel is busy, and QBSS is the load that the access point announces.
constexpr Fill peerFromInterface[] = {
    {"NWAPS_ccas", {"Average CCA State", "Interface Average CCA State"}},
    {"NWAPS_snrs", {"LQM SNR State", "LQM SNR State"}},
    {"NWAPS_rssis", {"LQM RSSI State", "LQM RSSI State"}},
    traffic("NWAPS_bytes", "Data Bytes", trafficChannels::bytes, Fill::always),
    traffic("NWAPS_packets", "Data Packets", trafficChannels::packets, Fill::always),
    {"NWAPS_rssiValue", {"LQM RSSI", "LQM RSSI value"}},
    {"NWAPS_snrValue", {"LQM SNR", "LQM SNR value"}},
    {"NWAPS_ccaValue", {"Average CCA", "Interface Avgerage CCA"}},
    {"NWAPS_nfValue", {"Noise Floor", "Noise Floor Value"}, Fill::ifChannel},
    {"NWAPS_ofdmDesense", {"OFDM Desense", "OFDM Desense Value"}, Fill::ifChannel},
    {"NWAPS_ibssCCA", {"IBSS CCA", "Interface IBSS CCA"}, Fill::ifChannel},
    {"NWAPS_qbssCCA", {"QBSS Values", "Channel Utilization"}},
    {"NWAPS_qbssSTACount", {"QBSS Values", "Station Count"}},
};

/// A driver that tells the load of its own network (IBSS) also tells that of others (OBSS) and of interference.
constexpr Fill foreignChannelLoad[] = {
    {"NWAPS_obssCCA", {"OBSS CCA", "Interface OBSS CCA"}},
    {"NWAPS_interferenceCCA", {"Interference CCA", "Interface Interference CCA"}},
};

// These rows name the same two fields as the interface's traffic rows. The categories keep them
// apart: here they are rxSU, txOFDMA and the like, there rx, tx and the four access categories.
constexpr Fill peerFromChip[] = {
    traffic("NWAPS_bytes", "Rx Data Byte Counters", trafficChannels::rxChipBytes),
    traffic("NWAPS_bytes", "Tx Data Byte Counters", trafficChannels::txChipBytes),
    traffic("NWAPS_packets", "Rx Data Frame Counters", trafficChannels::rxChipFramesOfPeer),
    traffic("NWAPS_packets", "Tx Data Frame Counters", trafficChannels::txChipFrames),
};

// Of these fields only "NWAPS_txLatencyBEs" is mandatory, and checkMandatoryPeerFields() tests for
// it after the fill.
constexpr Fill peerFromPeer[] = {
    {"NWAPS_txLatencyBEs", {"TxCompletion Latency", "Completion Latency Be"}, Fill::ifChannel},
    {"NWAPS_txLatencyBKs", {"TxCompletion Latency", "Completion Latency Bk"}, Fill::ifChannel},
    {"NWAPS_txLatencyVOs", {"TxCompletion Latency", "Completion Latency Vo"}, Fill::ifChannel},
    {"NWAPS_txLatencyVIs", {"TxCompletion Latency", "Completion Latency Vi"}, Fill::ifChannel},
    {"NWAPS_rssiValue0", {"RSSI", "Core 0 RSSI value"}, Fill::ifChannel},
    {"NWAPS_rssiValue1", {"RSSI", "Core 1 RSSI value"}, Fill::ifChannel},
};

// These counters cover the peer as a whole and go into the single "NWAPS_completions", whereas
// dataPathCompletions is applied once per access category.
constexpr Fill completionCounters[] = {
    {"NWATC_success", "Success"},
    {"NWATC_expired", "Expired"},
    {"NWATC_nobuf", "No Buffers"},
    {"NWATC_noack", "No ACK"},
    {"NWATC_txfailure", "Tx Failure"},
    {"NWATC_noresources", "No Resources"},
    {"NWATC_ioerror", "IO Error"},
    {"NWATC_mbfree", "MB Free"},
    {"NWATC_chipmodeerror", "Chip Mode Error"},
    {"NWATC_noremotepeer", "No Remote Peer"},
    {"NWATC_internalerror", "Internal Error"},
};

// Appends one entry for each data path that the group has. With only "DataPath BE" and "DataPath
// VO" present, the peer gets two entries and no error; the error is raised only when all four are
// absent.
void populatePerACCompletions(Message& peer, const ChannelGroup& group, Population& population) {
  // Without the peer's group the function ends here, before txCompletionsMissing can be recorded.
  if (!group.expect()) return;
  for (const auto& [subgroup, accessCategory] : dataPaths) {
    if (!group.subgroup(subgroup)) continue;
    auto& entry = peer.append("NWAPS_acCompletions");
    entry.set("NWAPACTC_ac", accessCategory);
    fill(entry, group, subgroup, dataPathCompletions);
  }
  // This test takes the entries as the loop's own, so the message must come in without any
  // "NWAPS_acCompletions".
  if (peer.has("NWAPS_acCompletions")) return;
  logger.logError("Mandatory Countertaper Datapath BE/BK/VO/VI Completions is missing");
  population.fail(ErrorCode::txCompletionsMissing);
}

// Runs through all the checks even after one has failed, so that the log names each missing field,
// while the population keeps a single error. If both the CCA and the RSSI states are missing,
// ccaMissing stays because it is recorded first.
void checkMandatoryPeerFields(const Message& peer, Population& population) {
  // The second argument serves only the log; the test itself looks at the field in the message.
  const auto lacks = [&](AnyKey field, std::string_view channel) {
    if (!peer.has(field)) logger.logError("Mandatory Countertaper {} is missing", channel);
    return !peer.has(field);
  };
  if (lacks("NWAPS_ccas", "Interface Average CCA State")) population.fail(ErrorCode::ccaMissing);
  if (lacks("NWAPS_rssis", "LQM RSSI State")) population.fail(ErrorCode::rssiMissing);
  if (lacks("NWAPS_rssiValue", "LQM RSSI value")) population.fail(ErrorCode::rssiMissing);
  // This is the one error that replaces an earlier one.
  if (lacks("NWAPS_txLatencyBEs", "TxCompletion Latency, Completion Latency Be")) {
    // The assignment bypasses fail(), so this code wins even over a txCompletionsMissing recorded
    // before.
    population.error = ErrorCode::txLatencyBeMissing;
  }
}

}  // namespace

// Expects a new message. The address and the completions per access category are stored before the
// interface's group is tested, so they are there even if that group is missing.
void populateNWActivityPeerStats(Message& peer, Population& population) {
  const auto peerGroup = population.peerGroup(), interface = population.interfaceGroup();
  peer.set("NWAPS_hashID", accessPointPeer);
  populatePerACCompletions(peer, peerGroup, population);
  // Without the interface's group, the chip and peer tables and the mandatory check are skipped as
  // well, so an error can then come only from the completions or from an earlier fill.
  if (!interface.expect()) return;

  fill(peer, interface, peerFromInterface);
  // Must follow the fill from the interface, which sets "NWAPS_ibssCCA" only if the driver has the
  // channel.
  if (peer.has("NWAPS_ibssCCA")) fill(peer, interface, foreignChannelLoad);
  fill(peer, population.interfaceGroup(" Chip"), peerFromChip);
  fill(peer, peerGroup, peerFromPeer);
  fill(peer.edit("NWAPS_completions"), peerGroup, "Completions", completionCounters);
  checkMandatoryPeerFields(peer, population);
}

// Both parts share one population. An error from the controller's part therefore stays ahead of
// the peer's errors, except for txLatencyBeMissing, which replaces it.
void populateDPSCountersSample(Message& sample, Population& population) {
  populateNWActivityControllerStats(sample.edit("DPSCS_controllerStats"), population);
  populateNWActivityPeerStats(sample.edit("DPSCS_peerStats"), population);
}

}  // namespace radiostatd
