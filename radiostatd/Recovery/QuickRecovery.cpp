/*
 * Decides whether a stall or DNS symptoms get a recovery, and writes the reasoning into the
 * caller's message. Both paths stamp the trigger, read the screen state and run their checks, and
 * turn to the budget last, so that a failed check costs no allowance. The dates and counters of
 * both share one `StampBook`, `budget`, and are told apart by key, while `dpsStats` holds the
 * outcome of the last quick reset that got as far as a conclusion. The key that paid last is kept
 * in `lastSpent_`, which both paths share and a refund uses.
 */
#include "radiostatd/Recovery/QuickRecovery.h"

#include "platform/system/Screen.h"
#include "radiostatd/Recovery/StallFeatures.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

// These two keys date the last request for a decision, whatever its outcome. They are separate
// from the `lastAllowed` keys, which ration the recoveries.
constexpr auto lastQuickTrigger = "dps_lastQuickDpsTrigger";
constexpr auto lastSymptomsTrigger = "dps_lastSymptomsDpsTrigger";

/// The budget of one kind of recovery in one state of the screen: its tunable, and its keys in the `StampBook`.
struct RecoveryBudget {
  // A pointer to the member lets the tables below be constants, while the tunable's value is read
  // anew at each attempt to spend.
  Preference<std::uint64_t> RecommendationPreferences::* minutes;
  std::string_view lastAllowed;
  std::string_view timesAllowed;
  std::string_view timesRefused;
  std::string_view logName;  ///< Without one, the log shows the counter's key and the whole book.

  /// Notes its key in `spent` if it allows a recovery.
  bool spend(StampBook& book, std::string_view& spent) const {
    // A refusal leaves `spent` and the counters alone, so a refund still refers to the last
    // recovery that was allowed.
    if (!book.spend(lastAllowed, (RecommendationPreferences::sharedObject().*minutes)())) return false;
    // The view stays valid after this call because the keys are string literals.
    spent = lastAllowed;
    count(book, timesAllowed, "triggered");
    return true;
  }
  void countRefusal(StampBook& book) const { count(book, timesRefused, "suppressed"); }

  void count(StampBook& book, std::string_view key, std::string_view outcome) const {
    // `bump` gives the count from before the increase, which is what the log line calls
    // "previously".
    const auto former = book.bump(key);
    if (!logName.empty()) return logger.log("number {} {} previously: {}", logName, outcome, former);
    const auto entries = book.entries();
    logger.log("Added key: {} value:{} dict:{}", key, entries[key], entries);
  }
};

// The two quick budgets can stand in for each other, so each needs its own date and counters to
// show which of them paid.
constexpr RecoveryBudget quickScreenOn{.minutes = &RecommendationPreferences::minutes_between_fast_dps_wd_screen_on,
                                       .lastAllowed = "dps_lastScreenOnQuickRecoveryWD",
                                       .timesAllowed = "dps_numRecommendedScreenOnQuickRecoveryWD",
                                       .timesRefused = "dps_numSuppressedScreenOnQuickRecoveryWD",
                                       .logName = "screen-on fast resets"};
constexpr RecoveryBudget quickScreenOff{.minutes = &RecommendationPreferences::minutes_between_fast_dps_wd_screen_off,
                                        .lastAllowed = "dps_lastScreenOffQuickRecoveryWD",
                                        .timesAllowed = "dps_numRecommendedScreenOffQuickRecoveryWD",
                                        .timesRefused = "dps_numSuppressedScreenOffQuickRecoveryWD",
                                        .logName = "screen-off fast resets"};
// The "symptomsDps_" prefix keeps these entries apart from those of the quick reset, which live in
// the same book.
constexpr RecoveryBudget symptomsScreenOn{
    .minutes = &RecommendationPreferences::minutes_between_symptoms_dps_wd_screen_on,
    .lastAllowed = "symptomsDps_lastScreenOnRecoveryWD",
    .timesAllowed = "symptomsDps_numRecommendedScreenOnRecoveryWD",
    .timesRefused = "symptomsDps_numSuppressedScreenOnRecoveryWD"};
constexpr RecoveryBudget symptomsScreenOff{
    .minutes = &RecommendationPreferences::minutes_between_symptoms_dps_wd_screen_off,
    .lastAllowed = "symptomsDps_lastScreenOffRecoveryWD",
    .timesAllowed = "symptomsDps_numRecommendedScreenOffRecoveryWD",
    .timesRefused = "symptomsDps_numSuppressedScreenOffRecoveryWD"};

/// Stamps `key`, and writes the minutes since its former date, if there was one, into `field`.
void recordTrigger(StampBook& book, std::string_view key, Message& statistics, NumberKey field) {
  // The former date and its age must be read before the stamp below replaces them, or the interval
  // would always come out as zero.
  const auto previous = book.get(key);
  const auto minutes = book.minutesSince(key);
  // On a first trigger the field stays unset, so a reader can tell "never before" from "0 minutes
  // ago". The log line below shows 0 for both.
  if (minutes) statistics.set(field, *minutes);
  book.stamp(key);
  logger.log("msgkey:{}_{} dictKey:{} previous_TS:{} current_TS:{} difference:{}", statistics.key(), field.field().name,
             key, previous, book.get(key), minutes.value_or(0));
}

bool readScreenState() {
  const bool isOn = !isScreenBlanked();
  logger.log("DPS Fast Reset Recommendation Engine: (screenON & foreGrnd traffic) is {}",
             isOn ? "DETECTED" : "NOT DETECTED");
  return isOn;
}

/// Every network counts as one that is worth a recovery, whatever the tunable says.
void logPriorityNetwork() {
  logger.log("Priority Network Check Disabled: {} IsPriorityNetwork: YES",
             RecommendationPreferences::sharedObject().disable_slow_wifi_dps_is_priority_network() ? "YES" : "NO");
}

/// Writes the outcome of a check into the quick reset's statistics, and tells whether the check has passed.
bool passes(std::optional<QuickDpsSuppression> objection, Message& statistics) {
  // A check that passes leaves the field as it is. The final reason is written once the budget has
  // been asked.
  if (objection) statistics.set("RSTTELEMRSQDS_suppressedReason", *objection);
  return !objection;
}

}  // namespace

// The quick reset

QuickResetDecision DPSQuickRecoveryRecommendationEngine::recommendReset(const StallEvidence& evidence,
                                                                        Message& statistics) {
  using enum QuickResetDecision;
  const auto& preferences = RecommendationPreferences::sharedObject();
  statistics.set("RSTTELEMRSQDS_isDpsValidationDisabled", preferences.disable_fast_dps_validation_for_test());
  // This happens before any check, so a request that is refused also restarts the interval that
  // the next one reports.
  recordTrigger(budget, lastQuickTrigger, statistics, "RSTTELEMRSQDS_quickDpsTimeSincePreviousTriggerMinutes");
  const bool isScreenOn = readScreenState();
  statistics.set("RSTTELEMRSQDS_screenStateOn", isScreenOn);

  // A failure here returns before `concludeQuickReset`, so `dpsStats` keeps the outcome of an
  // earlier decision. The reason is already in `statistics`.
  if (!passes(checkDpsStatus(evidence.samples), statistics)) {
    logger.log("DPS Fast Reset Recovery Validations Failed!");
    return kQuickResetNone;
  }
  // The model must be present even when the screen is off and its prediction is not used. This
  // exit writes no reason.
  if (!loadModel()) return kQuickResetNone;

  // With the screen off nobody is disturbed by a needless reset, so the model is not asked.
  auto decision = kQuickResetNone;
  // The order matters: when the model refuses, the thresholds are not looked at and its reason
  // stands. Both must pass before the budget is touched, since asking the budget spends it.
  if ((!isScreenOn || isStallPredicted(evidence, statistics)) &&
      passes(checkParameterThresholds(evidence, statistics), statistics)) {
    logPriorityNetwork();
    const bool isAllowed = isResetAllowedForQuickDPS(isScreenOn);
    // This is written in both cases, so a recommendation carries an explicit "not suppressed" and
    // a spent budget has its own reason.
    statistics.set("RSTTELEMRSQDS_suppressedReason",
                   isAllowed ? QuickDpsSuppression::kNotSuppressed : QuickDpsSuppression::kBudgetThresholdReached);
    decision = isAllowed ? kQuickResetRecommended : kQuickResetNoBudget;
  }
  concludeQuickReset(decision == kQuickResetRecommended, statistics);
  return decision;
}

// A loaded model is kept for the life of the engine, so a later change of its file has no effect.
// A failed load is tried again at the next request.
bool DPSQuickRecoveryRecommendationEngine::loadModel() {
  if (model_) return true;
  logger.log("Model not yet loaded, loading...");
  model_ = WiFiStallDetect::load();
  if (!model_) logger.logFault("Error WiFiStallDetect init");
  return model_.has_value();
}

bool DPSQuickRecoveryRecommendationEngine::isStallPredicted(const StallEvidence& evidence, Message& statistics) const {
  // `loadModel` must have succeeded before this call, because `model_` is used without a test.
  const auto prediction = model_->predictionFromFeatures(computeFeatures(evidence.samples, evidence.notifications));
  if (!prediction) {
    logger.logError("ML model output is nil");
    return false;
  }

  const auto& preferences = RecommendationPreferences::sharedObject();
  const auto percent = prediction->stallProbability * 100;
  const auto threshold = preferences.prediction_probability_threshold_deskware();
  logger.log("DPS ML Prediction: The Stall '{}' last for more than 10 seconds",
             prediction->stall ? "WILL" : "WILL NOT");
  logger.log("DPS ML Prediction probability: {:f} threshold: {}", percent, threshold);
  statistics.set("RSTTELEMRSQDS_stallPrediction", prediction->stall);
  // The cast drops the fraction in the statistics, but the comparison below uses the full value:
  // 95.5 percent is stored as 95, passes a threshold of 95 and fails one of 96.
  statistics.set("RSTTELEMRSQDS_stallProbability", static_cast<std::uint32_t>(percent));
  statistics.set("RSTTELEMRSQDS_probabilityThreshold", threshold);

  // The override comes after the statistics are filled, so they still show what the model said. It
  // does not help when the model gave no output, as that case has already returned.
  if (preferences.disable_fast_dps_validation_for_test()) {
    logger.log("simulated DPS: Overriding decision...do reset");
    return true;
  }
  if (prediction->stall && percent >= static_cast<double>(threshold)) return true;
  // Two refusals are told apart: the model expects no lasting stall, or it expects one with too
  // little certainty.
  statistics.set("RSTTELEMRSQDS_suppressedReason",
                 prediction->stall ? QuickDpsSuppression::kPredictionProbability : QuickDpsSuppression::kMLPrediction);
  return false;
}

/// When the budget of the screen's present state is spent, that of the other state may be used.
bool DPSQuickRecoveryRecommendationEngine::isResetAllowedForQuickDPS(bool isScreenOn) {
  const auto& own = isScreenOn ? quickScreenOn : quickScreenOff;
  const auto& other = isScreenOn ? quickScreenOff : quickScreenOn;
  // The other budget is tried only if the own one refuses, and `lastSpent_` then holds the key
  // that really paid. For example, with the screen on, a second reset soon after the first is
  // charged to the screen-off budget.
  if (own.spend(budget, lastSpent_) || other.spend(budget, lastSpent_)) return true;
  // When both refuse, the refusal is counted once, under the present state of the screen.
  own.countRefusal(budget);
  return false;
}

void DPSQuickRecoveryRecommendationEngine::concludeQuickReset(bool isRecommended, Message& statistics) {
  // The reason is read back from `statistics` and not passed in, so it has to be written there
  // before this call.
  const auto reason = statistics.i32("RSTTELEMRSQDS_suppressedReason");
  dpsStats.set("dps_lastQuickRecoverySuppressionReason", reason);
  logger.log("Recommendation for fast reset: {}", isRecommended ? "YES" : "NO");
  if (!isRecommended) {
    // The date is set on refusals only, while the reason above is replaced at each conclusion.
    // After a recommendation the book therefore shows "not suppressed" beside the date of an older
    // refusal.
    dpsStats.stamp("dps_lastQuickRecoverySuppressedWD");
    logger.log("quickDPS: Suppressed Reason: {}", codeName<QuickDpsSuppression>(reason));
  }

  const auto& preferences = RecommendationPreferences::sharedObject();
  statistics.set("RSTTELEMRSQDS_quickDpsResetRecommendation", isRecommended);
  // The limits in force are recorded with the verdict, so that it can be understood after the
  // tunables have changed.
  statistics.set("RSTTELEMRSQDS_rssiThreshold", preferences.reset_rssi_bin_threshold());
  statistics.set("RSTTELEMRSQDS_screenOnThreshold", preferences.minutes_between_fast_dps_wd_screen_on());
  statistics.set("RSTTELEMRSQDS_screenOffThreshold", preferences.minutes_between_fast_dps_wd_screen_off());
  statistics.set("RSTTELEMRSQDS_fennelActivityThreshold", preferences.reset_fennel_activity_threshold());
}

void DPSQuickRecoveryRecommendationEngine::updateTimeSincePreviousTriggerForQuickDps(Message& statistics) const {
  // This reads the stamp without renewing it, so asking does not restart the interval.
  if (const auto minutes = budget.minutesSince(lastQuickTrigger)) {
    statistics.set("RSTTELEMRSQDS_quickDpsTimeSincePreviousTriggerMinutes", *minutes);
  }
}

// DNS symptoms

SymptomsDnsRecovery DPSQuickRecoveryRecommendationEngine::recommendSymptomsDpsRecovery(const SymptomsEvidence& evidence,
                                                                                       Message& statistics) {
  using enum SymptomsDnsRecoveryType;
  recordTrigger(budget, lastSymptomsTrigger, statistics, "RSTTELEMRSSDS_symptomsDnsTimeSincePreviousTriggerMinutes");
  const bool isScreenOn = readScreenState();
  statistics.set("RSTTELEMRSSDS_symptomsDnsscreenStateOn", isScreenOn);

  // An objection found here keeps the budget from being asked, and so from being spent.
  auto objection = checkSymptoms(evidence);
  auto recovery = SymptomsDnsRecovery::None;
  auto recommended = kSymptomsDnsRecoveryTypeNone;
  if (objection) {
    logger.log("PeerDiagnostics: Suppressed Reason: {}", caseText(*objection));
  } else if (!isResetAllowedForSymptomsDPS(isScreenOn)) {
    logger.log("PeerDiagnostics: No budget");
    objection = SymptomsDnsSuppression::kSymptomsDnsBudgetThresholdReached;
    // The caller is told `NoBudget`, but `recommended` stays at None, so in the statistics the
    // suppression reason alone shows that the budget was the cause.
    recovery = SymptomsDnsRecovery::NoBudget;
  } else {
    // A gateway that answers shows that the chip works, so joining again is enough.
    recovery = evidence.isGatewayReachable ? SymptomsDnsRecovery::Reassoc : SymptomsDnsRecovery::Reset;
    recommended = evidence.isGatewayReachable ? kSymptomsDnsRecoveryTypeReassoc : kSymptomsDnsRecoveryTypeReset;
  }
  statistics.set("RSTTELEMRSSDS_symptomsDnsRecommendation", recommended);
  statistics.set("RSTTELEMRSSDS_suppressedReason",
                 objection.value_or(SymptomsDnsSuppression::kSymptomsDnsNotSuppressed));
  logger.log("PeerDiagnostics: Recommendation for DNS Symptoms Recovery: {}", caseText(recovery));
  return recovery;
}

bool DPSQuickRecoveryRecommendationEngine::isResetAllowedForSymptomsDPS(bool isScreenOn) {
  logPriorityNetwork();
  const auto& own = isScreenOn ? symptomsScreenOn : symptomsScreenOff;
  // Unlike the quick reset, this does not fall back on the budget of the other screen state. The
  // key goes into the same `lastSpent_`, so a refund after this call returns this budget and not
  // that of an earlier quick reset.
  if (own.spend(budget, lastSpent_)) return true;
  own.countRefusal(budget);
  return false;
}

// Peer diagnostics and statistics

bool DPSQuickRecoveryRecommendationEngine::isPeerDiagnosticsTriggerAllowed(PeerDiagnosticsType type) {
  const auto& preferences = RecommendationPreferences::sharedObject();
  // A datapath stall and slow Wi-Fi share the second key, so a trigger for one of them also holds
  // back the other.
  const bool isDNSStall = type == PeerDiagnosticsType::dnsStall;
  const auto* key = isDNSStall ? "pd_lastDiagnosticsTriggerForDNSStall" : "pd_lastDiagnosticsTriggerForOtherIssues";
  const auto minutes = isDNSStall ? preferences.minutes_between_peer_diagnostics_trigger_for_dns_stall()
                                  : preferences.minutes_between_peer_diagnostics_trigger_for_other_issues();
  // The key is not noted in `lastSpent_`, so a refund never gives back a peer diagnostics trigger.
  if (budget.spend(key, minutes)) return true;
  logger.log("PeerDiagnostics: Trigger Not Allowed for type:{} - Last trigger was {} minutes ago at {}", rawValue(type),
             budget.minutesSince(key).value_or(0), budget.get(key));
  return false;
}

Dictionary DPSQuickRecoveryRecommendationEngine::updateDpsStats(Dictionary others) const {
  // The entries of `dpsStats` are set after those of `budget`, and both after what the client
  // already had.
  for (const auto* book : {&budget, &dpsStats}) {
    for (const auto& [key, value] : book->entries()) others.set(key, value);
  }
  return others;
}

}  // namespace radiostatd
