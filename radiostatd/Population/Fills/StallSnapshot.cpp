/*
 * Fills the snapshot of a data path stall from the peer's completion subgroups, the Bluetooth
 * coexistence group and the FENNEL group. Only the completions are mandatory, and one access
 * category is enough; the other two parts are left out without an error when the driver lacks
 * them.
 */
#include "radiostatd/Population/Fills/Fill.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

struct CompletionSnapshot {
  MessageKey field;
  std::string_view subgroup;
};

constexpr CompletionSnapshot completionSnapshots[] = {
    {"DPSS_txCompletionSnapshotBE", "TxCompletion Snapshot BE"},
    {"DPSS_txCompletionSnapshotBK", "TxCompletion Snapshot BK"},
    {"DPSS_txCompletionSnapshotVO", "TxCompletion Snapshot VO"},
    {"DPSS_txCompletionSnapshotVI", "TxCompletion Snapshot VI"},
};

// The names differ from those of the running counters in the peer's statistics, "NoBuff" here and
// "No Buffers" there, so the two tables cannot stand in for each other.
constexpr Fill completionStatuses[] = {
    {"DPSPACTCS_success", "Success"},
    {"DPSPACTCS_dropped", "Miscellaneous Drops"},
    {"DPSPACTCS_noBuf", "NoBuff"},
    {"DPSPACTCS_noResources", "NoResources"},
    {"DPSPACTCS_noAck", "NoAck"},
    {"DPSPACTCS_chipModeError", "ChipModeError"},
    {"DPSPACTCS_expired", "Expired"},
    {"DPSPACTCS_txFailure", "TxFailure"},
    {"DPSPACTCS_firmwareFreePacket", "FirmwareFreePacket"},
    {"DPSPACTCS_maxRetries", "MaxRetries"},
    {"DPSPACTCS_forceLifetimeExp", "ForceLifetimeExpired"},
};

// The units in parentheses belong to the channel names.
constexpr Fill bluetoothSnapshot[] = {
    {"DPSBTS_duration", "BTDuration(s)"},
    {"DPSBTS_use", "BTUse(%)"},
    {"DPSBTS_ts", "TS(ms)"},
};

constexpr Fill fennelSnapshot[] = {
    {"DPSFENNELS_duration", "FENNELDuration(s)"},
    {"DPSFENNELS_use", "FENNELUse(%)"},
    {"DPSFENNELS_sdb", "SDB"},
    {"DPSFENNELS_ts", "TS(ms)"},
};

}  // namespace

void populateDPSSnapshot(Message& snapshot, Population& population) {
  const auto peer = population.peerGroup();
  for (const auto& [field, subgroup] : completionSnapshots) {
    // edit() is called only for a subgroup that exists, because the check below takes a field that
    // is set as proof that its snapshot was found.
    if (peer.subgroup(subgroup)) fill(snapshot.edit(field), peer, subgroup, completionStatuses);
  }
  if (std::ranges::none_of(completionSnapshots, [&](const auto& each) { return snapshot.has(each.field); })) {
    logger.logError("Mandatory Countertaper TxCompletion Snapshot XX not found");
    population.fail(ErrorCode::txCompletionSnapshotMissing);
  }

  if (const auto bluetooth = population.index.group("BT Coex"); bluetooth.expect("Coex Snapshot")) {
    fill(snapshot.edit("DPSS_btSnapshot"), bluetooth, "Coex Snapshot", bluetoothSnapshot);
  }

  // Drivers spell the link's name in two ways.
  const auto fennel =
      population.index.group(population.index.group("FENNEL Metrics") ? "FENNEL Metrics" : "Fennel Metrics");
  // The subgroup's spelling is chosen independently of the group's, so a driver may mix the two.
  // If neither is found, expect() is asked for the second one and the part is skipped.
  const auto* subgroup = fennel.subgroup("FENNEL Snapshot") ? "FENNEL Snapshot" : "Fennel Snapshot";
  if (fennel.expect(subgroup)) fill(snapshot.edit("DPSS_fennelSnapshot"), fennel, subgroup, fennelSnapshot);
}

}  // namespace radiostatd
