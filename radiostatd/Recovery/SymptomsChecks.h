#pragma once

#include "platform/value/Value.h"
#include "radiostatd/Recovery/Verdicts.h"

namespace radiostatd {

/// What a study of DNS symptoms knows at its decision.
struct SymptomsEvidence {
  bool isCriticalAppInUse = false;
  bool areConditionsPoor = false;  ///< The symptoms have lasted since the study began.
  std::uint32_t averageCCA = 0;
  /// The "PeerDiagnosticsResults" of a peer-diagnostics run, a dictionary for each device.
  std::optional<Array> peerDiagnostics;
  bool isFennelActivitySuspected = false;
  bool isGatewayReachable = false;
};

/// The first reason not to recover from the symptoms, if there is one. Budgets are not considered.
std::optional<SymptomsDnsSuppression> checkSymptoms(const SymptomsEvidence& evidence);

/// Whether a snapshot "DPSS" shows any recent use of the Fennel link. If so, it notes that in `statistics`, a
/// "RSTTELEMRSSDS".
bool checkFennelActivity(const Message& snapshot, Message& statistics);

}  // namespace radiostatd
