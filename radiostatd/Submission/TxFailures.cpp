#include "radiostatd/Submission/TxFailures.h"

namespace radiostatd {
namespace {

constexpr MessageKey completionSnapshots[] = {"DPSS_txCompletionSnapshotBE", "DPSS_txCompletionSnapshotBK",
                                              "DPSS_txCompletionSnapshotVI", "DPSS_txCompletionSnapshotVO"};

/// In the order of their types.
constexpr NumberKey failureCounters[] = {
    "DPSPACTCS_dropped",       "DPSPACTCS_noBuf",
    "DPSPACTCS_noResources",   "DPSPACTCS_noAck",
    "DPSPACTCS_chipModeError", "DPSPACTCS_expired",
    "DPSPACTCS_txFailure",     "DPSPACTCS_firmwareFreePacket",
    "DPSPACTCS_maxRetries",    "DPSPACTCS_forceLifetimeExp",
};

}  // namespace

TxFailures txFailuresOf(const Message& snapshot) {
  TxFailures failures;
  std::uint32_t type = 0;
  for (const auto counter : failureCounters) {
    ++type;
    std::uint32_t total = 0;
    for (const auto category : completionSnapshots) total += snapshot.sub(category).u32(counter);
    failures.pattern += total != 0 ? '1' : '0';
    if (total <= failures.majorCount) continue;
    failures.majorType = type;
    failures.majorCount = total;
  }
  return failures;
}

}  // namespace radiostatd
