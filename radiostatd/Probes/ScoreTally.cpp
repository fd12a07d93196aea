/*
 * Judges the score samples of a study and reduces them to health percentages. count() sorts a
 * sample by its index into the phase before or after the decision, compares its scores with a
 * threshold read once at construction, and records the figures at the study's start and end. Net
 * and data-stall scores follow different rules: a good net score ends the poor count of its phase,
 * while data-stall samples are judged one by one. summarize() turns the poor counts into shares of
 * the expected samples.
 */
#include "radiostatd/Probes/ScoreTally.h"

#include "frameworks/sigbase/NetworkSymptoms.h"
#include "radiostatd/Events/EventValues.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {

// Until a score says otherwise, all samples after the decision count as poor.
ScoreTally::ScoreTally(std::uint64_t trapSample, std::uint64_t sampleCount)
    : trapSample_{trapSample},
      sampleCount_{sampleCount},
      threshold_{static_cast<std::int64_t>(RecommendationPreferences::sharedObject().reset_score_threshold())},
      after_{.poorNet = sampleCount - trapSample} {}

void ScoreTally::count(std::uint64_t sample, const Dictionary& eventInfo) {
  namespace symptoms = sigbase::symptoms;
  // A missing or non-numeric field reads as 0, which is a poor data-stall score as long as the
  // threshold is not negative.
  const auto numberIn = [](const Value& value) { return value.number<std::int32_t>().value_or(0); };
  const auto& dns = eventInfo[symptoms::telemInfo];
  const auto servers = numberIn(dns[symptoms::dnsTotal]);
  const Scores scores{.net = numberIn(eventInfo[symptoms::netScore]),
                      .dataStall = numberIn(dns[symptoms::dataStallsScore]),
                      .impactedServers = numberIn(dns[symptoms::dnsImpacted])};
  if (sample == 0) {
    atStart_ = scores;
  } else {
    // Net score and impacted servers follow the sample counted last; the data-stall score changes
    // just at the final index.
    atEnd_ = {.net = scores.net,
              .dataStall = sample == sampleCount_ - 1 ? scores.dataStall : atEnd_.dataStall,
              .impactedServers = scores.impactedServers};
  }

  // While one DNS server answers, a low net score has another cause.
  const bool isNetPoor = servers == 0 || (scores.impactedServers == servers && scores.net <= threshold_);
  const bool isDataStallPoor = scores.dataStall <= threshold_;
  if (sample < trapSample_) {
    // Once a sample is good, this stays false, and later poor samples before the decision add
    // nothing to poorNet.
    areConditionsPoor_ &= isNetPoor;
    before_.poorNet += areConditionsPoor_;
    before_.poorDataStall += isDataStallPoor;
  } else {
    // Set from the index, not added up, so samples without an answer count as poor until the first
    // good one. With trapSample_ 7, a poor sample 9 gives 3, and a good sample 9 gives 2.
    if (!hasRecoveredAfterDecision_) after_.poorNet = sample - trapSample_ + isNetPoor;
    // Must follow the line above, which still has to run for the first good sample to lower the
    // initial count.
    hasRecoveredAfterDecision_ |= !isNetPoor;
    after_.poorDataStall += isDataStallPoor;
  }
  const auto yesOrNo = [](bool isTrue) { return isTrue ? "YES" : "NO"; };
  for (const auto& [type, score, isPoor] :
       {std::tuple{0, scores.net, isNetPoor}, {1, scores.dataStall, isDataStallPoor}}) {
    logger.log("InstanceId:{} scoreType:{} score:{} totalServers:{} impactedDnsServers:{} isBelowThreshold-result:{}",
               sample, type, score, servers, scores.impactedServers, yesOrNo(isPoor));
  }
  logger.log(
      "Netscore: instanceId:{} isNetScoreBelowThreshold:{} isDataStallScoreBelowThreshold:{} "
      "_isPoorSymptomsDnsConditions:{} _didSymptomsConditionRecoverAfterDecision:{}",
      sample, yesOrNo(isNetPoor), yesOrNo(isDataStallPoor), yesOrNo(areConditionsPoor_),
      yesOrNo(hasRecoveredAfterDecision_));
}

void ScoreTally::summarize(Message& statistics) const {
  const auto health = [](std::uint64_t poor, std::uint64_t samples) {
    // Both are unsigned, so poor must not exceed samples.
    return static_cast<std::uint32_t>(percentOf(samples - poor, samples));
  };
  // For trapSample_ 7 this gives 4: samples 0, 2, 4 and 6.
  const auto samplesBefore = (trapSample_ + 1) / 2;  // Only the even samples before the decision have scores.
  const auto samplesAfter = sampleCount_ - trapSample_;
  logger.log("totalInstancesBeforeTrap:{} totalInstancesAfterTrap:{} times-netscore-below-threshold-before-trap:{}",
             samplesBefore, samplesAfter, before_.poorNet);
  for (const auto& [name, poor] : {std::pair{"NetScore", &Phase::poorNet}, {"DataStallScore", &Phase::poorDataStall}}) {
    logger.log("{0}Summary: {0} Health-before-trap:{1:.2f}% Health-after-trap:{2:.2f}%", name,
               percentOf(samplesBefore - before_.*poor, samplesBefore),
               percentOf(samplesAfter - after_.*poor, samplesAfter));
  }
  statistics.set("RSTTELEMRSSDS_netscoreHealthBeforeDecision", health(before_.poorNet, samplesBefore));
  statistics.set("RSTTELEMRSSDS_stallscoreHealthBeforeDecision", health(before_.poorDataStall, samplesBefore));
  statistics.set("RSTTELEMRSSDS_netscoreHealthAfterDecision", health(after_.poorNet, samplesAfter));
  statistics.set("RSTTELEMRSSDS_stallscoreHealthAfterDecision", health(after_.poorDataStall, samplesAfter));
  statistics.set("RSTTELEMRSSDS_netscoreAtStudyStart", atStart_.net);
  statistics.set("RSTTELEMRSSDS_stallscoreAtStudyStart", atStart_.dataStall);
  statistics.set("RSTTELEMRSSDS_impactedServersAtStudyStart", atStart_.impactedServers);
  statistics.set("RSTTELEMRSSDS_netscoreAtStudyEnd", atEnd_.net);
  statistics.set("RSTTELEMRSSDS_stallscoreAtStudyEnd", atEnd_.dataStall);
  statistics.set("RSTTELEMRSSDS_impactedServersAtStudyEnd", atEnd_.impactedServers);
}

}  // namespace radiostatd
