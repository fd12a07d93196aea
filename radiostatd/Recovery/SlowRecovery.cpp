/*
 * Judges from a study's counter samples whether a stalled datapath calls for a capture, a trap or
 * nothing. The number of samples selects which of the two decisions is due; the first and last
 * sample then go through the stall test, and a stall is weighed against the channel load. A trap
 * must also pass a check of the time since the last one. Both branches keep their counts and times
 * in `budget`, and write a time only after their checks, so a suppressed recommendation leaves the
 * earlier one in place.
 */
#include "radiostatd/Recovery/SlowRecovery.h"

#include <algorithm>
#include <charconv>

#include "radiostatd/Recovery/SamplePair.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

using Verdict = SlowRecommendation::Verdict;

constexpr auto lastTrap = "dps_lastWD";
constexpr auto lastCapture = "dps_lastCapture";

/// A category is stuck when it has had packets queued all along, and has neither completed nor taken any for long.
bool isStuck(std::size_t index, SamplePair category, std::size_t lastSample) {
  for (const auto counter : {NumberKey{"NWAPACTC_success"}, NumberKey{"NWAPACTC_qeuedPackets"}}) {
    logger.log("NWAPACTC_{0}[{1}] {2} NWAPACTC_{0}[0] {3} ", counter.field().name, lastSample,
               category.after.u32(counter), category.before.u32(counter));
  }
  const auto successes = category.growth("NWAPACTC_success");
  const bool hasQueued = category.before.flag("NWAPACTC_qeuedPackets") && category.after.flag("NWAPACTC_qeuedPackets");
  const std::uint64_t idle = category.after.u32("NWAPACTC_durSinceLastEnqueueAtLastCheck");
  logger.log("NWAPACTC_durSinceLastEnqueueAtLastCheck[{}] {}", lastSample, idle);
  logger.log(
      "Evaluating deltaSuccessPerAC[{0}] {1} queuedPendingAtBeginningAndEnd[{0}] {2:d} "
      "durSinceLastEnqueueAtLastCheck[{0}] {3}",
      index, successes, hasQueued, idle);
  // The division drops parts of a second: an idle time of 2999 gives 2 and 3000 gives 3, so a
  // limit of 3 is met only by the latter.
  return successes == 0 && hasQueued &&
         idle / std::milli::den >= RecommendationPreferences::sharedObject().dps_stall_dur_for_wd();
}

bool isDatapathStudyShowingDPS(SamplePair peer, std::size_t sampleCount) {
  logger.log("Called with countOfSamples {}", sampleCount);
  // Forcing replaces the counters alone: disable_dps_wd has been checked before, and the channel
  // load and the pause between traps still apply afterwards.
  if (RecommendationPreferences::sharedObject().force_dps_recommend_always()) {
    logger.logError("force_dps_recommend_always is true, faking 0 success, pending data, and a long stall");
    return true;
  }
  const auto categories = peer.list("NWAPS_acCompletions");
  if (categories.size() > accessCategoryCount) {
    logger.logFault("Out of range acCount found in NWAPS_acCompletions: {}", categories.size());
  }
  bool isAnyStuck = false;
  for (std::size_t index = 0; index < std::min(categories.size(), accessCategoryCount); ++index) {
    // The `|=` calls isStuck() even after a hit, so the log shows the counters of each category
    // looked at.
    isAnyStuck |= isStuck(index, categories[index], sampleCount - 1);
  }
  return isAnyStuck;
}

/// The CCA at which the link has spent most of the study, which is the first number in the name of that bin. Gives a
/// figure above all limits when no bin has grown.
float medianCCA(SamplePair peer) {
  constexpr float unknown = 65535;
  const auto bins = peer.list("NWAPS_ccas");
  const auto longest = std::ranges::max_element(bins, {}, &SamplePair::residentTime);
  if (longest == bins.end() || longest->residentTime() == 0) {
    logger.logFault("Instances populated with the same values, CCA not found (slowDPS)");
    return unknown;
  }
  const auto state = longest->after.text("NWASB_state");
  // In a name such as "a40b50", parsing stops at the b and gives 40. Without a digit the position
  // is cut to the length, the text is empty and `figure` stays 0, which classificationOf() puts in
  // the low class.
  const auto digits = state.substr(std::min(state.find_first_of("0123456789"), state.size()));
  std::uint64_t figure = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), figure);
  logger.log("CCA {} floatCCA {}", state, figure);
  return static_cast<float>(figure);
}

bool isAboveCCALimit(float cca) {
  return cca >= static_cast<float>(RecommendationPreferences::sharedObject().dps_wd_cca());
}

// With a limit of 60, a CCA of 34 is low, 35 and 59 are medium, and 60 is high. The high text
// reaches the log alone, because recommendCapture() and recommendTrap() return before they
// classify such a load.
std::string_view classificationOf(float cca) {
  constexpr float lowestMediumCCA = 35;
  if (cca < lowestMediumCCA) return "Data Path Stuck~Low CCA";
  return isAboveCCALimit(cca) ? "Data Path Stuck~High CCA" : "Data Path Stuck~Med CCA";
}

}  // namespace

std::optional<SlowRecommendation> RecommendationEngine::recommendActionFromData(std::span<const Message> samples) {
  const auto& preferences = RecommendationPreferences::sharedObject();
  if (preferences.disable_dps_wd()) {
    logger.logDebug("RSRecommendNull disable_dps_wd");
    return {{Verdict::disabled}};
  }
  // When both tunables name the same number of samples, the capture wins and no trap is
  // considered.
  const bool isCaptureDue = samples.size() == preferences.dps_capture_evaluated_at_sample();
  if (!isCaptureDue && samples.size() != preferences.dps_trap_evaluated_at_sample()) return std::nullopt;
  // A single sample would be compared with itself: no counter could grow, so a category with
  // queued packets could pass for stuck. An empty span has no front() or back() at all.
  if (samples.size() < 2) {
    logger.logError("Not enough samples {}", samples.size());
    return {{Verdict::notStalled}};
  }

  const auto peer = SamplePair{samples.front(), samples.back()}.sub("DPSCS_peerStats");
  if (!isDatapathStudyShowingDPS(peer, samples.size())) {
    logger.log("sDPS: Recommending RSRecommendNull");
    return {{Verdict::notStalled}};
  }
  const auto cca = medianCCA(peer);
  logger.log("{}", classificationOf(cca));
  logger.log("sDPS: Recommending {}", isCaptureDue ? "RSRecommendFullCapture" : "RSRecommendTrapWatchdog");
  return isCaptureDue ? recommendCapture(cca) : recommendTrap(cca);
}

void RecommendationEngine::refund() { budget.refund(lastTrap); }

SlowRecommendation RecommendationEngine::recommendCapture(float cca) {
  // Counted before the load is checked, so the number of recommended captures includes the
  // suppressed ones.
  budget.bump("dps_numRecommendedCapture");
  if (isAboveCCALimit(cca)) {
    budget.bump("dps_numSuppressedCapture");
    logger.log("sDPS: aborting FullCapture since cca > limit ({:f})", cca);
    logger.log("RSRecommendFullCapture RSRecommendNull dps_wd_cca");
    return {Verdict::channelBusy};
  }
  // The age of the last capture is only logged and does not hold back a new one. It has to be read
  // before the stamp below replaces it.
  if (const auto seconds = budget.secondsSince(lastCapture)) {
    logger.logError("Capture Allowed - Last DPS WD was {:f} seconds ago at {}", *seconds, budget.get(lastCapture));
  } else {
    logger.log("kDPSLastCapture not yet populated");
  }
  budget.stamp(lastCapture);
  logger.log("dpsWDBudgetDict {}", budget.entries());
  logger.log("RSRecommendFullCapture classification {}", classificationOf(cca));
  return {Verdict::fullCapture, classificationOf(cca)};
}

SlowRecommendation RecommendationEngine::recommendTrap(float cca) {
  budget.bump("dps_numRecommendedWD");
  if (isAboveCCALimit(cca)) {
    budget.bump("dps_numSuppressedWD");
    logger.log("sDPS: aborting watchdog since cca > limit ({:f})", cca);
    logger.log("RSRecommendTrapWatchdog RSRecommendNull dps_wd_cca");
    return {Verdict::channelBusy};
  }
  if (!canWDforDPS()) {
    budget.bump("dps_numSuppressedWD");
    logger.log("RSRecommendTrapWatchdog RSRecommendNoneNoWatchdogBudget canWDforDPS");
    return {Verdict::noWatchdogBudget};
  }
  // Starts the pause that canWDforDPS() measures. Stamped before that check, a trap would block
  // itself.
  budget.stamp(lastTrap);
  logger.log("dpsWDBudgetDict {}", budget.entries());
  logger.log("RSRecommendTrapWatchdog classification: {}", classificationOf(cca));
  return {Verdict::trapWatchdog, classificationOf(cca)};
}

bool RecommendationEngine::canWDforDPS() const {
  const auto seconds = budget.secondsSince(lastTrap);
  if (!seconds) {
    logger.log("kDPSLastWD not yet populated");
    return true;
  }
  // The pause is in minutes and the age in seconds, and the duration types convert between them.
  // With a pause of 10, an age of 600 seconds is still refused and 601 is allowed.
  const std::chrono::duration<double, std::chrono::minutes::period> pause{
      RecommendationPreferences::sharedObject().minutes_between_dps_wd()};
  const bool isAllowed = std::chrono::duration<double>{*seconds} > pause;
  logger.log("DPS {} - Last DPS WD was {:f} seconds ago at {}", isAllowed ? "Allowed" : "Not Allowed", *seconds,
             budget.get(lastTrap));
  return isAllowed;
}

}  // namespace radiostatd
