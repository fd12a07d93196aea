/*
 * Builds the whole network activity message from one population. It fills the infrastructure,
 * fennel and AP interface statistics, then the controller statistics and the link quality sample,
 * and finally the scores and Bluetooth LE connections of each slice. The interface helpers and
 * slice loops read the shared channel index and pass a group with a constant table to fill.
 * Sources that are absent are mostly skipped, but a missing link quality source fails the
 * population.
 */
#include "radiostatd/Population/Fills/Population.h"
#include "radiostatd/Population/Fills/TrafficChannels.h"

namespace radiostatd {
namespace {

// "Peer Count" and "Peer Count State" are separate channels with separate fields, so neither row
// can replace the other. The latency rows cover the four WiFi access categories: best effort,
// background, voice and video. They are conditional on the channel, where the rows above them are
// conditional on the subgroup.
constexpr Fill fennelInterface[] = {
    {"NWAFennelIS_enabled", {"Manager Config", "Enabled"}, Fill::ifSubgroup},
    {"NWAFennelIS_rtPeerCount", {"Manager Config", "Realtime Group Peer Count"}, Fill::ifSubgroup},
    {"NWAFennelIS_peerCount", {"Manager Config", "Peer Count"}, Fill::ifSubgroup},
    {"NWAFennelIS_peersAdded", {"Manager Config", "Peers Added"}, Fill::ifSubgroup},
    {"NWAFennelIS_peersRemoved", {"Manager Config", "Peers Removed"}, Fill::ifSubgroup},
    {"NWAFennelIS_afCount", {"Action Frames", "Input"}, Fill::ifSubgroup},
    traffic("NWAFennelIS_bytes", "Data Bytes", trafficChannels::bytes),
    traffic("NWAFennelIS_packets", "Data Packets", trafficChannels::packets),
    {"NWAFennelIS_npeers", {"Manager Config", "Peer Count State"}, Fill::ifSubgroup},
    {"NWAFennelIS_nrtpeers", {"Manager Config", "Realtime Group Peer Count State"}, Fill::ifSubgroup},
    {"NWAFennelIS_enableStates", {"Manager Config", "Enabled State"}, Fill::ifSubgroup},
    {"NWAFennelIS_fennelStates", {"Fennel Schedule", "Fennel Schedule State"}, Fill::ifSubgroup},
    {"NWAFennelIS_txLatencyBEs", {"TxCompletion Latency", "Completion Latency Be"}, Fill::ifChannel},
    {"NWAFennelIS_txLatencyBKs", {"TxCompletion Latency", "Completion Latency Bk"}, Fill::ifChannel},
    {"NWAFennelIS_txLatencyVOs", {"TxCompletion Latency", "Completion Latency Vo"}, Fill::ifChannel},
    {"NWAFennelIS_txLatencyVIs", {"TxCompletion Latency", "Completion Latency Vi"}, Fill::ifChannel},
};

constexpr Fill softAPInterface[] = {
    {"NWAAPIS_enabled", {"Manager Config", "Enabled"}, Fill::ifSubgroup},
    {"NWAAPIS_peerCount", {"Manager Config", "Peer Count"}, Fill::ifSubgroup},
    {"NWAAPIS_peersAdded", {"Manager Config", "Peers Added"}, Fill::ifSubgroup},
    {"NWAAPIS_peersRemoved", {"Manager Config", "Peers Removed"}, Fill::ifSubgroup},
    traffic("NWAAPIS_bytes", "Data Bytes", trafficChannels::bytes),
    traffic("NWAAPIS_packets", "Data Packets", trafficChannels::packets),
    {"NWAAPIS_npeers", {"Manager Config", "Peer Count State"}, Fill::ifSubgroup},
    {"NWAAPIS_enableStates", {"Manager Config", "Enabled State"}, Fill::ifSubgroup},
    {"NWAAPIS_txLatencyBEs", {"TxCompletion Latency", "Completion Latency Be"}, Fill::ifChannel},
    {"NWAAPIS_txLatencyBKs", {"TxCompletion Latency", "Completion Latency Bk"}, Fill::ifChannel},
    {"NWAAPIS_txLatencyVOs", {"TxCompletion Latency", "Completion Latency Vo"}, Fill::ifChannel},
    {"NWAAPIS_txLatencyVIs", {"TxCompletion Latency", "Completion Latency Vi"}, Fill::ifChannel},
};

constexpr Fill qualityScores[] = {
    {"QS_channelQuality", "Channel Quality Score"},
    {"QS_txLoss", "Tx Loss Score"},
    {"QS_rxLoss", "Rx Loss Score"},
    {"QS_txLatency", "Tx Latency Score"},
    {"QS_rxLatency", "Rx Latency Score"},
};

/// Bluetooth Low Energy connections; the last rows count them by duty cycle (DC).
constexpr Fill bluetoothLEConnections[] = {
    {"RSTTELEMBTLECS_start", "BT LE Cnx Start"},
    {"RSTTELEMBTLECS_complete", "BT LE Cnx Complete"},
    {"RSTTELEMBTLECS_peakOutage", "BT LE Cnx Peak Outage"},
    {"RSTTELEMBTLECS_totalDuration", "BT LE Cnx Total Duration"},
    {"RSTTELEMBTLECS_dc0", "BT LE Cnx DC 0"},
    {"RSTTELEMBTLECS_dc1", "BT LE Cnx DC 1"},
    {"RSTTELEMBTLECS_dc2", "BT LE Cnx DC 2"},
    {"RSTTELEMBTLECS_dc3", "BT LE Cnx DC 3"},
    {"RSTTELEMBTLECS_dc4", "BT LE Cnx DC 4"},
    {"RSTTELEMBTLECS_dc5", "BT LE Cnx DC 5"},
};

// Without a fennel group the function returns before the edit, so NWA_fennelIfStats is left
// untouched. A missing "Manager Config" subgroup is only logged, because rows from other subgroups
// may still have data. The role is the full name of the group.
void populateFennelInterfaceStats(Message& activity, const ChannelIndex& index) {
  const auto group = index.groupContaining("Interface fennel", "Peer");
  if (!group) return logger.logError("Failed to find group Interface fennelX:... we have {}", index);
  if (!group->subgroup("Manager Config")) logger.logError("Fennel hasn't been enabled yet, rescan needed, continuing");
  auto& stats = activity.edit("NWA_fennelIfStats");
  logger.logDebug("Setting Fennel Interface");
  stats.set("NWAFennelIS_role", group->name());
  fill(stats, *group, fennelInterface);
}

// Works like the fennel function, but an absent AP group is passed over without a log line.
void populateAPInterfaceStats(Message& activity, const ChannelIndex& index) {
  const auto group = index.groupContaining("Interface ap", "Peer");
  if (!group) return;
  auto& stats = activity.edit("NWA_apIfStats");
  logger.logDebug("Setting AP Interface");
  stats.set("NWAAPIS_role", group->name());
  fill(stats, *group, softAPInterface);
}

}  // namespace

void populateNWActivityMessage(Message& activity, Population& population) {
  const auto& index = population.index;
  populateNWActivityInterfaceStats(activity.append("NWA_interfaceStats"), population);
  populateFennelInterfaceStats(activity, index);
  populateAPInterfaceStats(activity, index);
  populateNWActivityControllerStats(activity.edit("NWA_controllerStats"), population);
  // This may fail the population, but nothing here checks for that, so the slice loops below still
  // run and add what they find.
  populateLinkQuality(activity.edit("NWA_linkQualSample"), population);

  for (std::size_t slice = 0; slice < sliceCount; ++slice) {
    const auto group = index.group(sliceName("WiFi Quality Score Slice ", slice));
    if (!group) continue;
    // A slice without a group is skipped, but a group without its "Counters" subgroup ends the
    // loop, so later slices get no scores. The entry is requested only after both checks, which
    // avoids adding one for a slice with nothing to read.
    if (!group.expect("Counters")) break;
    fill(sliceEntry(activity, "NWA_scores", slice), group, "Counters", qualityScores);
  }
  for (std::size_t slice = 0; slice < sliceCount; ++slice) {
    const auto group = index.group(sliceName("BT LE Connection Stats Slice ", slice));
    // Here the group alone decides whether an entry is requested; the subgroup is not checked
    // first, and no slice ends the loop early.
    if (group) fill(sliceEntry(activity, "NWA_btleConnections", slice), group, "Counters", bluetoothLEConnections);
  }
}

}  // namespace radiostatd
