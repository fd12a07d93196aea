/*
 * Turns a datapath-stall report into the entries of its event, or rejects it. addStallEvent first
 * checks the counts and asks recoveryIndexOf when the link came back; only when both succeed does
 * it write, so a rejected report leaves the payload untouched. The helpers after that each take
 * one part of the report: notifications, epilogue, samples and snapshot. The counts checked at the
 * start are what allow the later code to index the samples directly.
 */
#include "radiostatd/Events/EventValues.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Recovery/Tunables.h"
#include "radiostatd/Submission/TxFailures.h"

namespace radiostatd {
namespace {

// The suppression reason of the same message is not listed, because the event has its name and not
// its number; addStallEpilogue adds it.
constexpr EventField quickResetFields[] = {
    {"isDpsValidationDisabled", "RSTTELEMRSQDS_isDpsValidationDisabled"},
    {"timeSincePreviousStudy", "RSTTELEMRSQDS_quickDpsTimeSincePreviousTriggerMinutes"},
    {"qDpsStudyRecommendation", "RSTTELEMRSQDS_quickDpsResetRecommendation"},
    {"qDpsScreenStateOnAtDecision", "RSTTELEMRSQDS_screenStateOn"},
    {"MLDecisionPath", "RSTTELEMRSQDS_screenStateOn"},  // The stall model (ML) is asked only while the screen is on.
};

/// The event has the growth of each up to the decision, as "<name>StatusCountComputedAtDecision".
constexpr NumberKey completionStatuses[] = {
    "NWATC_nobuf", "NWATC_chipmodeerror", "NWATC_expired",     "NWATC_mbfree",  "NWATC_noremotepeer",
    "NWATC_noack", "NWATC_txfailure",     "NWATC_noresources", "NWATC_ioerror", "NWATC_internalerror",
};

/// The quick reset is decided at the second sample.
constexpr std::size_t quickDecisionSample = 1;

// `second` means something only when a recovery was observed. An observed one is at least 5, so 0
// cannot be mistaken for a recovery at the very start.
struct RecoveryIndex {
  bool wasObserved = false;
  std::uint32_t second = 0;
};

/// Looks for an access category that has transmitted since the stall began, in a sample taken `elapsed` seconds into
/// the study.
RecoveryIndex recoveryIn(const Message& sample, std::uint64_t elapsed) {
  // A success older than the stall proves nothing. At `elapsed` seconds the stall is `elapsed` + 8
  // s old, so the last success has to be more recent than that. At second 3 the limit is 11:
  // 10'999 ms is cut to 10 s and counts, 11'000 ms does not.
  constexpr std::uint64_t stallAgeAtStart = 8;
  // Shifts the reported second: a recovery seen in the sample at second 3 is reported as 8.
  constexpr std::uint64_t indexAtStart = 5;
  for (const auto& category : sample.sub("DPSCS_peerStats").list("NWAPS_acCompletions")) {
    const std::uint64_t sinceSuccess = category.u32("NWAPACTC_durSinceLastSuccessfulComp") / std::milli::den;
    // Category 0 is passed over, however recent its last success. The first other category that
    // qualifies settles the result, which depends on `elapsed` and not on the category.
    if (category.i32("NWAPACTC_ac") != 0 && sinceSuccess < elapsed + stallAgeAtStart) {
      return {true, static_cast<std::uint32_t>(elapsed + indexAtStart)};
    }
  }
  return {};
}

/// None when the samples are not valid. The first `regularSamples` are a second apart; a later one may follow.
std::optional<RecoveryIndex> recoveryIndexOf(std::span<const Message> samples, std::size_t regularSamples,
                                             const StudyTimeStamps& timeStamps) {
  // Needs at least `regularSamples` samples, which addStallEvent checks. The earliest recovery
  // wins and ends the search, so a sample without peer statistics makes the report invalid only if
  // it comes before that recovery.
  for (std::size_t second = 0; second < regularSamples; ++second) {
    if (!samples[second].has("DPSCS_peerStats")) return std::nullopt;
    if (const auto recovery = recoveryIn(samples[second], second); recovery.wasObserved) return recovery;
  }
  // No later sample followed, so the study ended without a recovery. That is a valid result,
  // unlike none.
  if (samples.size() == regularSamples) return RecoveryIndex{};
  if (!samples.back().has("DPSCS_peerStats")) return std::nullopt;
  // Without both dates the age of the late sample is unknown. The report stays valid, but no
  // recovery is claimed.
  if (!timeStamps.start || !timeStamps.end) return RecoveryIndex{};

  const auto elapsed = secondsBetween(timeStamps.start, timeStamps.end);
  const auto longest = RecommendationPreferences::sharedObject().dps_report_sent_after();
  // The late sample must come after the regular ones and within the time limit for a report. A
  // clock that was set back gives 0 seconds and is rejected here too.
  if (elapsed <= regularSamples || elapsed > longest) return std::nullopt;
  // Only the last sample is examined, with the measured time in place of its index: at 60 s the
  // limit for the last success is 68 s and the reported second is 65.
  return recoveryIn(samples.back(), elapsed);
}

void addStallNotifications(Dictionary& payload, const Message& report) {
  std::uint32_t categories = 0;
  for (const auto& notification : report.list("DPSR_stallNotifications")) {
    // Each notification carries a bit mask, and those of stalls are merged: 0x3 and 0x4 give 7.
    // Masks that come with other symptoms are left out.
    if (isSymptom(notification, StallSymptom::datapathStall)) categories |= notification.u32("DPSN_problemAC");
  }
  payload.set("problematicACs", categories);
  payload.set("isCriticalAppRunning", wasCallInProgress(report, StallSymptom::datapathStall));
  payload.set("didUserToggleWiFiOff", didUserToggleWiFiOff(report));
}

void addStallEpilogue(Dictionary& payload, const Message& epilogue) {
  const auto& quickReset = epilogue.sub("DPSE_qDpsStats");
  copyFields(payload, quickReset, quickResetFields);
  payload.set("qDpsSuppressionReason", codeName<QuickDpsSuppression>(quickReset.i32("RSTTELEMRSQDS_suppressedReason")));
  payload.set("isAssociatedAtStudyEnd", epilogue.flag("DPSE_isAssociatedAtStudyEnd"));
  copyAccessPoint(payload, epilogue);

  const auto changes = epilogue.list("DPSE_associationChanges");
  // Tells "no changes recorded" apart from "recorded, but nothing new": in the first case the two
  // entries below are missing, not false.
  payload.set("isAssociationChangesValid", !changes.empty());
  if (changes.empty()) return;
  payload.set("didAssociateToNewChannel", isSetInAny(changes, "RSTTELEMRSDAAD_changedChannel"));
  payload.set("didAssociateToNewBSSID", isSetInAny(changes, "RSTTELEMRSDAAD_newBSSID"));
}

void addStallSamples(Dictionary& payload, const Message& first, const Message& atDecision) {
  const auto& controller = atDecision.sub("DPSCS_controllerStats");
  // Sent as text. A "channel" that came with the additional info is overwritten here.
  payload.set("channel", std::to_string(controller.i32("NWACS_channel")));
  payload.set("channelBandwidth", std::to_string(controller.i32("NWACS_channelBandwidth")));
  copyLinkQuality(payload, atDecision);

  // Counters are compared between the first sample and the one at the decision; later samples do
  // not matter.
  const auto& before = first.sub("DPSCS_peerStats").sub("NWAPS_completions");
  const auto& after = atDecision.sub("DPSCS_peerStats").sub("NWAPS_completions");
  for (const auto status : completionStatuses) {
    // The difference is unsigned 32-bit, so a count that went from 10 to 4 is sent as 4294967290.
    payload.set(fmt::format("{}StatusCountComputedAtDecision", status.field().name),
                after.u32(status) - before.u32(status));
  }
}

void addStallSnapshot(Dictionary& payload, const Message& report, const StudyTimeStamps& timeStamps) {
  const auto& snapshot = report.sub("DPSR_snapshot");
  const auto& bluetooth = snapshot.sub("DPSS_btSnapshot");
  const auto& fennel = snapshot.sub("DPSS_fennelSnapshot");
  payload.set("btUse", bluetooth.u32("DPSBTS_use"));
  payload.set("fennelUse", fennel.u32("DPSFENNELS_use"));
  payload.set("fennelSdb", fennel.u32("DPSFENNELS_sdb"));
  payload.set("isBtSnapshotValid", isSnapshotValid(bluetooth.u64("DPSBTS_ts"), timeStamps));
  payload.set("isFennelSnapshotValid", isSnapshotValid(fennel.u64("DPSFENNELS_ts"), timeStamps));
  // The entries above are present even without a snapshot, whereas those about transmission
  // failures are left out.
  if (!report.has("DPSR_snapshot")) return;

  const auto failures = txFailuresOf(snapshot);
  logger.logInfo("txStatusString: {}", failures.pattern);
  payload.set("majorTxFailureTypeAmongAllACs", std::uint64_t{failures.majorType});
  payload.set("majorTxFailureCountAmongAllACs", std::uint64_t{failures.majorCount});
  payload.set("aggregateTxFailureTypeAmongAllACs", failures.pattern);
}

bool addStallEvent(Dictionary& payload, const Message& report, const StudyTimeStamps& timeStamps) {
  const auto samples = report.list("DPSR_dpsCounterSamples");
  const auto regularSamples = RecommendationPreferences::sharedObject().dps_interrogation_sample_count();
  // The sample count is tunable and may be as low as 1, so it does not by itself guarantee a
  // sample at the decision; the last condition does.
  const bool isComplete = !report.list("DPSR_stallNotifications").empty() && samples.size() >= regularSamples &&
                          samples.size() > quickDecisionSample;
  if (!isComplete) logger.logError("Invalid DPS data");
  // recoveryIndexOf indexes up to `regularSamples`, so it must not run on an incomplete report.
  const auto recovery = isComplete ? recoveryIndexOf(samples, regularSamples, timeStamps) : std::nullopt;
  if (!recovery) {
    logger.logError("Invalid DPS data Population");
    return false;
  }

  payload.set("recoveryObservedDuringStudy", recovery->wasObserved);
  payload.set("recoveryAt", recovery->second);
  // Cut to whole seconds: a toggle 3.9 s after the start gives 3.
  payload.set("userToggleAt", secondsBetween(timeStamps.start, timeStamps.userToggle));
  addStallNotifications(payload, report);
  addStallEpilogue(payload, report.sub("DPSR_dpsEpiloge"));
  addStallSamples(payload, samples.front(), samples[quickDecisionSample]);
  addStallSnapshot(payload, report, timeStamps);
  copyUSBEvent(payload, report.list("DPSR_usbEvents"));
  return true;
}

}  // namespace

bool transformAndSubmitDPSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps) {
  // A false from addStallEvent passes through unchanged and stops the event.
  return sendStudyEvent(stallEventName, "DPS", additionalInfo,
                        [&](Dictionary& payload) { return addStallEvent(payload, report, timeStamps); });
}

}  // namespace radiostatd
