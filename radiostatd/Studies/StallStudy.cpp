/*
 * Decides how to recover from a datapath stall. Each sample checks the link and adds counters to
 * the report; the second also takes the snapshot and decides on the quick reset. The slow recovery
 * is then given the samples so far, and again with each later one that succeeds. record_ links the
 * two: a quick reset noted there rules out a slow one.
 */
#include "radiostatd/Studies/StallStudy.h"

#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

// Samples count from 0, so this is the second, the earliest that has another to be judged with.
constexpr std::uint64_t quickRecoverySample = 1;

}  // namespace

StallStudy::StallStudy(StudyContext& context, const Message& notification)
    : DatapathStudy{context, Type::stall, RecommendationPreferences::sharedObject().dps_interrogation_sample_count()},
      interval_{milliseconds(RecommendationPreferences::sharedObject().dps_duration_between_samples())},
      stallTimestamp_{notification.u64("DPSN_timestamp")},
      notifiedCCA_{notification.u32("DPSN_cca")} {}

void StallStudy::begin() {
  logger.log("DPS Study triggered by stall");
  startPeerDiagnostics(PeerDiagnosticsType::datapathStall);
}

void StallStudy::takeSample(std::uint64_t sample) {
  // Marked before sampling, so the moment exists even if the counters fail or no reset follows.
  // From here on StallRecord files user toggles and link-ups as after the decision.
  if (sample == quickRecoverySample) record_.mark(&StudyTimeStamps::decisionInstance);
  checkLink();
  auto* counters = addCounterSample();
  // Without a new sample the same ones would be judged again, and a capture or reset repeated.
  if (counters == nullptr) return;
  if (sample <= quickRecoverySample) addChannelInfo(*counters);
  // Must precede the quick decision, which reads the snapshot from the report. Both constants are
  // 1; a later snapshotSample would leave that decision without one.
  if (sample == snapshotSample) takeSnapshot(sample);
  if (sample == quickRecoverySample) decideQuickRecovery();
  decideSlowRecovery();
}

void StallStudy::decideQuickRecovery() {
  auto& statistics = epilogue().edit("DPSE_qDpsStats");
  const auto samples = report_.list("DPSR_dpsCounterSamples");
  // The list holds only samples that succeeded. If sample 0 failed, sample 1 is alone in it, the
  // size is 1 and there is no samples[1] to read.
  if (samples.size() <= quickRecoverySample) return;
  if (!isAssociatedThroughout_) {
    logger.log("Aborting DPS recovery since WiFi got disassociated at least once since initial trigger");
    return statistics.set("RSTTELEMRSQDS_suppressedReason", QuickDpsSuppression::kValidationFailure);
  }

  const auto notifications = record_.stallNotifications();
  const auto chipSet = context_.radio.chipSet();
  const auto decision = context_.quickRecovery.recommendReset({.samples = {samples[0], samples[quickRecoverySample]},
                                                               .notifications = notifications,
                                                               .snapshot = report_.sub("DPSR_snapshot"),
                                                               .chipSet = chipSet,
                                                               .originalCCA = notifiedCCA_},
                                                              statistics);
  // The stall's age is asked before the budget is saved, which may take seconds while the engine serves other clients.
  const bool isDue = decision == QuickResetDecision::kQuickResetRecommended && isStallRecent();
  logger.log("Persisting after Quick DPS recovery decision");
  context_.persist();
  if (isDue) {
    logger.log("Resetting (fast reset recovery)... to recover from DPS at 6s stall checkpoint.");
    cure(StudyAction::quickReset, "TrapOnQuickDPS");
  } else if (decision == QuickResetDecision::kQuickResetRecommended) {
    logger.log("Aborting Quick DPS recovery action due to notification/study delay");
  } else if (decision == QuickResetDecision::kQuickResetNoBudget) {
    record_.note(StudyAction::quickResetWithoutBudget);
  }
}

/// The stall model judges the first seconds of a stall. Its verdict on an older one is worth nothing.
bool StallStudy::isStallRecent() const {
  constexpr std::uint64_t oldestInSeconds = 5;
  // Both are cut to whole seconds first, which blurs the limit: 10,900 ms to 16,100 ms counts as 6
  // and is too old after 5.2 s, while 10,100 ms to 15,900 ms counts as 5 and is recent after 5.8
  // s.
  const auto present = getTelemTimestamp() / std::milli::den, stalled = stallTimestamp_ / std::milli::den;
  // The numbers are unsigned, so a stall time ahead of the present would wrap to a huge age below.
  // Such a stall counts as not recent.
  if (present < stalled) return false;
  logger.log("Time elapsed since original dps detection: {} seconds", present - stalled);
  return present - stalled <= oldestInSeconds;
}

void StallStudy::decideSlowRecovery() {
  using enum SlowRecommendation::Verdict;
  const auto recommendation = context_.slowRecovery.recommendActionFromData(report_.list("DPSR_dpsCounterSamples"));
  if (!recommendation) return;
  logger.log("Persisting after Slow DPS recovery decision");
  context_.persist();

  static constexpr auto suppressionKey = "sDpsSuppressionReason";
  const auto suppress = [&](const char* reason) { additionalInfo_.set(suppressionKey, reason); };
  switch (recommendation->verdict) {
    case disabled:
      // Gives no reason, but the recommendation below is still set to false.
      break;
    case notStalled:
      suppress("SlowDpsRecoveryObserved");
      break;
    case channelBusy:
      suppress("SlowDpsCcaThreshold");
      break;
    case fullCapture:
      context_.logsnare.dumpLogsnareLogsWithReason(std::string{recommendation->classification});
      break;
    case trapWatchdog:
      // True only if the driver has taken the quick reset; after a refused one the slow reset may
      // still go ahead.
      if (record_.hasNoted(StudyAction::quickReset)) {
        logger.logError("Fast DPS already triggered, not proceeding with RSRecommendTrapWatchdog");
        suppress("SlowDpsAbortedSinceQDpsTriggered");
      } else {
        additionalInfo_.remove(suppressionKey);  // An earlier sample may have given a reason not to reset.
        cure(StudyAction::slowReset, "TrapOnSlowDPS");
      }
      break;
    case noWatchdogBudget:
      record_.note(StudyAction::slowResetWithoutBudget);
      suppress("SlowDpsNoBudget");
      break;
  }
  // Tells the verdict, not the deed: it is true even when the quick reset has ruled the slow one
  // out or the driver has refused it. The latest recommendation overwrites earlier ones.
  additionalInfo_.set("sDpsStudyRecommendation", recommendation->verdict == trapWatchdog);
}

void StallStudy::sendEvent() const { transformAndSubmitDPSMessageToEM(report_, additionalInfo_, record_.timeStamps()); }

}  // namespace radiostatd
