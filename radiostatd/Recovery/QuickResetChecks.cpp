/*
 * Looks for reasons not to reset the chip, by comparing two samples and reading a snapshot of
 * Fennel use. The first group of checks asks whether the stall is real and can be switched off or
 * bypassed by tunables; the second looks for causes outside the chip. Each group returns at its
 * first objection, so the order of the checks settles which reason is reported. Histograms are
 * judged by the first bin that changed between the samples, and counters by their growth.
 */
#include "radiostatd/Recovery/QuickResetChecks.h"

#include <algorithm>

#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

// The comparison is strict: a success 6499 ms ago is recent and refutes the stall, one 6500 ms ago
// does not.
constexpr std::uint32_t shortestStallInMilliseconds = 6500;
// Eight bins of this width cover 0 to 100 percent.
constexpr double ccaBinWidthInPercent = 12.5;
// These chip sets take their channel threshold from a tunable of their own. The name must match
// exactly.
constexpr std::string_view legacyChipSets[] = {"4350", "4355", "4357", "43452"};

/// The failures of a transmission, but for a missing acknowledgement.
constexpr NumberKey localTxFailures[] = {
    "NWATC_chipmodeerror", "NWATC_expired",      "NWATC_internalerror", "NWATC_ioerror",
    "NWATC_nobuf",         "NWATC_noremotepeer", "NWATC_noresources",   "NWATC_txfailure",
};

/// Gives a number above all thresholds when no bin has changed.
std::uint32_t computeBin(SamplePair peer, MessagesKey histogram) {
  constexpr std::size_t noBin = 65535;
  const auto bin = peer.firstChangedBin(histogram).value_or(noBin);
  logger.log("key:NWAPS_{} binCount:{} bin:{}", histogram.field().name, peer.before.list(histogram).size(), bin);
  return static_cast<std::uint32_t>(bin);
}

bool hasRecentSuccess(std::span<const SamplePair> categories) {
  // Entries beyond `accessCategoryCount` are ignored, and a shorter list is read only as far as it
  // goes.
  for (std::size_t index = 0; index < std::min(categories.size(), accessCategoryCount); ++index) {
    const auto sinceSuccess = categories[index].after.u32("NWAPACTC_durSinceLastSuccessfulComp");
    logger.log("AC:{} NWAPACTC_durSinceLastSuccessfulComp[@6s] {}", index, sinceSuccess);
    if (sinceSuccess < shortestStallInMilliseconds) return true;
  }
  return false;
}

bool isChannelBusy(const StallEvidence& evidence, Message& statistics) {
  const auto& preferences = RecommendationPreferences::sharedObject();
  const bool isLegacy = std::ranges::count(legacyChipSets, evidence.chipSet) != 0;
  const auto threshold = static_cast<std::uint32_t>(isLegacy ? preferences.reset_legacy_chipset_cca_bin_threshold()
                                                             : preferences.reset_cca_bin_threshold());
  // The same threshold is turned into a percentage, the upper edge of its bin. A threshold of 4
  // gives (4 + 1) * 12.5 = 62.5, so a notified 62 passes and 63 does not.
  const double limit = (threshold + 1.0) * ccaBinWidthInPercent;
  logger.log("notificationCCA: {} ccaThreshold:{} ccaFloatThreshold:{:f} set for chipset : {}", evidence.originalCCA,
             threshold, limit, evidence.chipSet);
  // It is recorded before the verdict, so the field is set whether or not the channel turns out to
  // be busy.
  statistics.set("RSTTELEMRSQDS_ccaThreshold", threshold);

  const auto bin = computeBin(evidence.samples.sub("DPSCS_peerStats"), "NWAPS_ccas");
  // Both figures must be below their limits. A bin equal to the threshold already counts as busy,
  // and so does a histogram without any change, whose bin is 65535.
  if (bin < threshold && evidence.originalCCA < limit) return false;
  logger.log("CCA Threshold Suppression.. cca-bin: {} threshold: {} notificationCCA: {} CCALimit: {:f}", bin, threshold,
             evidence.originalCCA, limit);
  return true;
}

/// On a weak link where only acknowledgements go missing, the access point is out of range.
bool isTriggerDisconnect(SamplePair peer) {
  const auto completions = peer.sub("NWAPS_completions");
  const auto unacknowledged = completions.growth("NWATC_noack");
  logger.log("noACK errors: {}", unacknowledged);
  const auto threshold = RecommendationPreferences::sharedObject().reset_rssi_bin_threshold();
  // Here the threshold itself still counts as weak. Without a changed bin the number is 65535, so
  // a missing signal reading never suggests a disconnect.
  const bool isWeak = computeBin(peer, "NWAPS_rssis") <= threshold;
  const auto hasGrown = [&](NumberKey counter) { return completions.growth(counter) != 0; };
  // Growth in a single local failure is enough to drop the suspicion, because the missing
  // acknowledgements then have another possible cause.
  if (!isWeak || unacknowledged == 0 || std::ranges::any_of(localTxFailures, hasGrown)) return false;
  logger.log("rssi-bin threshold: {}", threshold);
  logger.log("Trigger Disconnect suspected!");
  return true;
}

/// With simultaneous dual band (SDB), Fennel takes no time from the infrastructure link.
bool isHighFennelActivity(const Message& snapshot) {
  const auto threshold = RecommendationPreferences::sharedObject().reset_fennel_activity_threshold();
  const auto use = recentFennelUse(snapshot, fmt::format("fennel activity threshold: {}", threshold));
  // The use must exceed the threshold, so with 40 a use of 41 is suspected and 40 is not. A stale
  // figure arrives here as 0 and raises no suspicion.
  if (use <= threshold || snapshot.sub("DPSS_fennelSnapshot").flag("DPSFENNELS_sdb")) return false;
  logger.log("High Fennel Activity suspected!");
  return true;
}

}  // namespace

std::optional<QuickDpsSuppression> checkDpsStatus(SamplePair samples) {
  using enum QuickDpsSuppression;
  const auto& preferences = RecommendationPreferences::sharedObject();
  // This comes before the bypass, so a disabled recovery stays disabled while the validation is
  // switched off for a test.
  if (preferences.disable_fast_dps_wd()) {
    logger.log("Quick DPS Reset Recovery is disabled");
    return kQuickDpsDisabled;
  }
  if (preferences.disable_fast_dps_validation_for_test()) {
    logger.log("Bypassing Quick DPS validation for Quick Reset Recovery");
    return std::nullopt;
  }

  logger.logDebug("DPS Fast Reset Recovery Enabled, Validation Starts...");
  const auto peer = samples.sub("DPSCS_peerStats");
  const auto categories = peer.list("NWAPS_acCompletions");
  // Two samples with the same channel histogram are taken as copies of one reading, from which no
  // growth can be learned.
  const bool areSamplesFresh = peer.firstChangedBin("NWAPS_ccas").has_value();
  if (categories.empty()) plainLogger.logFault("acCompletions not populated, so this DPS trigger cannot be validated");
  // Too many categories are logged but do not fail the check; `hasRecentSuccess` leaves out the
  // surplus.
  if (categories.size() > accessCategoryCount) {
    plainLogger.logFault("Out of range acCount found in NWAPS_acCompletions: {}", categories.size());
  }
  if (!areSamplesFresh) plainLogger.logFault("Instances populated with the same values, CCA not found (QuickDPS)");
  if (categories.empty() || !areSamplesFresh) return kValidationFailureOtherErr;
  if (hasRecentSuccess(categories)) return kValidationFailureTxSuccessInAtleastOneAC;
  return std::nullopt;
}

std::optional<QuickDpsSuppression> checkParameterThresholds(const StallEvidence& evidence, Message& statistics) {
  using enum QuickDpsSuppression;
  // The channel check runs first, so its threshold reaches the statistics whichever objection
  // follows.
  if (isChannelBusy(evidence, statistics)) return kCcaThresholdReached;
  if (isTriggerDisconnect(evidence.samples.sub("DPSCS_peerStats"))) return kTriggerDisconnectSuspected;
  if (isHighFennelActivity(evidence.snapshot)) return kHighFennelActivitySuspected;
  return std::nullopt;
}

std::uint32_t recentFennelUse(const Message& snapshot, std::string_view logPrefix) {
  constexpr std::uint64_t oldestInSeconds = 15;
  const auto& fennel = snapshot.sub("DPSS_fennelSnapshot");
  // Both times are cut to whole seconds before the subtraction, so 100.9 s and 85.1 s give 15 and
  // still count as recent. The result is unsigned: a stamp from a later second wraps to a huge age
  // and is treated as stale.
  const auto age = getTelemTimestamp() / std::milli::den - fennel.u64("DPSFENNELS_ts") / std::milli::den;
  logger.log("{}, fennel usage: {}, sdb: {}, updated before:{} seconds", logPrefix, fennel.u32("DPSFENNELS_use"),
             fennel.u32("DPSFENNELS_sdb"), age);
  return age <= oldestInSeconds ? fennel.u32("DPSFENNELS_use") : 0;
}

}  // namespace radiostatd
