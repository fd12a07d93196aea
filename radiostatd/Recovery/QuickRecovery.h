#pragma once

#include "radiostatd/Recovery/QuickResetChecks.h"
#include "radiostatd/Recovery/StallModel.h"
#include "radiostatd/Recovery/StampBook.h"
#include "radiostatd/Recovery/SymptomsChecks.h"

namespace radiostatd {

enum class QuickResetDecision {
  kQuickResetNone,
  kQuickResetRecommended,
  kQuickResetNoBudget,  ///< Every check has passed, but the last reset is too recent.
};

BOOST_DEFINE_ENUM_CLASS(SymptomsDnsRecovery, None, Reset, Reassoc, NoBudget)

/// Why peer diagnostics are wanted. A DNS stall has a budget of its own, and the others share one.
enum class PeerDiagnosticsType { dnsStall, datapathStall, slowWiFi };

/// Decides within seconds whether a datapath stall (DPS) or DNS symptoms call for a recovery, and rations recoveries. A
/// recommendation spends its budget, whether or not the caller acts on it.
///
/// The recommendations and their refund belong to the studies' queue; any thread may use the rest.
class DPSQuickRecoveryRecommendationEngine {
 public:
  /// Writes its reasoning into `statistics`, a "RSTTELEMRSQDS".
  QuickResetDecision recommendReset(const StallEvidence& evidence, Message& statistics);
  /// Writes its reasoning into `statistics`, a "RSTTELEMRSSDS".
  SymptomsDnsRecovery recommendSymptomsDpsRecovery(const SymptomsEvidence& evidence, Message& statistics);
  /// Gives back the budget of the last recovery that was recommended, which could not be made.
  void refund() { budget.refund(lastSpent_); }
  bool isPeerDiagnosticsTriggerAllowed(PeerDiagnosticsType type);

  /// Writes the minutes since the last `recommendReset`, if there was one, into a "RSTTELEMRSQDS".
  void updateTimeSincePreviousTriggerForQuickDps(Message& statistics) const;
  /// Adds the entries of both books to `others`, for a client that asks for the statistics.
  Dictionary updateDpsStats(Dictionary others) const;

  StampBook budget;    ///< When each kind of recovery was last allowed, and how often it was allowed and refused.
  StampBook dpsStats;  ///< The outcome of the last quick-reset decision.

 private:
  bool loadModel();
  bool isStallPredicted(const StallEvidence& evidence, Message& statistics) const;
  bool isResetAllowedForQuickDPS(bool isScreenOn);
  bool isResetAllowedForSymptomsDPS(bool isScreenOn);
  void concludeQuickReset(bool isRecommended, Message& statistics);

  std::optional<WiFiStallDetect> model_;
  std::string_view lastSpent_;  ///< The budget's key.
};

}  // namespace radiostatd
