/*
 * Builds the slow-Wi-Fi event by setting the first link-quality sample of a report against the
 * last. Tables that pair payload keys with report fields drive the work: addMeasures reads a
 * sample through them once for each side, and addComparisons goes through two of them again to say
 * which side is higher. Percentages come from percentIn both times, so the value sent and the
 * value compared are worked out alike. addSlowWiFiEvent makes sure that there is a sample before
 * it takes the first and the last.
 */
#include "radiostatd/Events/EventValues.h"
#include "radiostatd/Events/StudyEvents.h"

namespace radiostatd {
namespace {

// These keys go into the payload as they stand, without a suffix for a side, because the report
// has a single notice.
constexpr EventField slowNoticeFields[] = {
    {"actionField", "RSTTELEMSWFN_actionField"},
    {"recoveryAction", "RSTTELEMSWFN_recoveryAction"},
    {"recoveryReason", "RSTTELEMSWFN_recoveryReason"},
    {"userInput", "RSTTELEMSWFN_userInput"},
    {"IsCriticalAppInUse", "RSTTELEMSWFN_callviewCallInProgress"},
};

// The measures of a link-quality sample. The event has each as "<key>BeforeRecovery" and "<key>AfterRecovery", and
// those that are compared also as "<key>Comparison".
constexpr EventField plainMeasures[] = {
    {"CCA", "RSTTELEMLQM_cCA"},
    {"RSSI", "RSTTELEMLQM_rSSI"},
    {"SNR", "RSTTELEMLQM_sNR"},
    {"LastScanReason", "RSTTELEMLQM_lastScanReason"},
    {"AccessPointOUI", "RSTTELEMLQM_accessPointOUI"},
    {"OutputThroughput", "RSTTELEMLQM_outputThroughput"},
    {"InputThroughput", "RSTTELEMLQM_inputThroughput"},
    {"ExpectedThroughput", "RSTTELEMLQM_expectedThroughput"},
};

// addMeasures copies these like the plain ones, but addComparisons also reads each as an unsigned
// number, so a text field must not be listed here.
constexpr EventField comparedMeasures[] = {
    {"TxExpectedAMPDUDensity", "RSTTELEMLQM_txExpectedAMPDUDensity"},
    {"APTxDataStall", "RSTTELEMLQM_aPTxDataStall"},
    {"RxAmpduTxBaMismatch", "RSTTELEMLQM_rxAmpduTxBaMismatch"},
    {"SymptomsFails", "RSTTELEMLQM_symptomsFails"},
    {"InfraDutyCycle", "RSTTELEMLQM_infraDutyCycle"},
    {"RxThroughput", "RSTTELEMLQM_rxThroughput"},
    {"BaselineThroughput", "RSTTELEMLQM_baselineThroughput"},
    {"TestThroughput", "RSTTELEMLQM_testThroughput"},
    {"TxAMPDUDensity", "RSTTELEMLQM_txAMPDUDensity"},
    {"RxOvflErrs", "RSTTELEMLQM_rxOvflErrs"},
    {"RxReplayErrs", "RSTTELEMLQM_rxReplayErrs"},
    {"RxDecryErrs", "RSTTELEMLQM_rxDecryErrs"},
    {"RxCRSErrs", "RSTTELEMLQM_rxCRSErrs"},
    {"TxPhyRate", "RSTTELEMLQM_txPhyRate"},
    {"RxPhyRate", "RSTTELEMLQM_rxPhyRate"},
    {"AvgTxLatencyMS", "RSTTELEMLQM_avgTxLatencyMS"},
};

/// A measure that is the ratio of two sums.
struct PercentMeasure {
  std::string_view stem;
  // An initializer_list does not own its elements. Those of the table below last as long as the
  // table, since its braces initialize them in place; a measure built inside a function and kept
  // beyond it would point at dead elements.
  std::initializer_list<NumberKey> part;
  std::initializer_list<NumberKey> whole;
  // A measure that leaves this out gets its two values but no "<stem>Comparison" entry.
  bool isCompared = false;
};

// The whole of every duration measure below. Taking a share of the measured time lets samples that
// cover different lengths of time stand side by side.
constexpr NumberKey measurementDuration = "RSTTELEMLQM_measurementDurMS";

// A whole has to contain its part for the result to stay within 100. That is why the error counts
// of PhyErrPercent are listed in both: 1 bad frame and 3 good ones give 1 / (1 + 3), or 25 %.
constexpr PercentMeasure percentMeasures[] = {
    {.stem = "PhyErrPercent",
     .part = {"RSTTELEMLQM_rxFCSErrs", "RSTTELEMLQM_rxPLCPErrs"},
     .whole = {"RSTTELEMLQM_rxFCSErrs", "RSTTELEMLQM_rxPLCPErrs", "RSTTELEMLQM_rxGoodPlcps"},
     .isCompared = true},
    {.stem = "CompletionPercent",
     .part = {"RSTTELEMLQM_txCompPkts"},
     .whole = {"RSTTELEMLQM_txSubPkts"},
     .isCompared = true},
    {.stem = "TxRetryPercent",
     .part = {"RSTTELEMLQM_txRetries"},
     .whole = {"RSTTELEMLQM_txFrames"},
     .isCompared = true},
    {.stem = "TxFailPercent", .part = {"RSTTELEMLQM_txFails"}, .whole = {"RSTTELEMLQM_txFrames"}, .isCompared = true},
    {.stem = "MaxQueueFullDurMSPercent",
     .part = {"RSTTELEMLQM_maxQueueFullDurMS"},
     .whole = {measurementDuration},
     .isCompared = true},
    {.stem = "RC1CoexDurationMSPercent", .part = {"RSTTELEMLQM_rC1CoexDurationMS"}, .whole = {measurementDuration}},
    {.stem = "RC2CoexDurationMSPercent", .part = {"RSTTELEMLQM_rC2CoexDurationMS"}, .whole = {measurementDuration}},
    {.stem = "LTECoexDurationMSPercent", .part = {"RSTTELEMLQM_lTECoexDurationMS"}, .whole = {measurementDuration}},
    {.stem = "TVPMActiveDurationMSPercent",
     .part = {"RSTTELEMLQM_tVPMActiveDurationMS"},
     .whole = {measurementDuration}},
    {.stem = "AvailWLANDurMSPercent", .part = {"RSTTELEMLQM_availWLANDurMS"}, .whole = {measurementDuration}},
    {.stem = "AvailWLANRxDurMSPercent", .part = {"RSTTELEMLQM_availWLANRxDurMS"}, .whole = {measurementDuration}},
    {.stem = "AvailWLANTxDurMSPercent", .part = {"RSTTELEMLQM_availWLANTxDurMS"}, .whole = {measurementDuration}},
    {.stem = "ConcurrentIntDurMSPercent", .part = {"RSTTELEMLQM_concurrentIntDurMS"}, .whole = {measurementDuration}},
    {.stem = "PhyTxActivityDurMSPercent", .part = {"RSTTELEMLQM_phyTxActivityDurMS"}, .whole = {measurementDuration}},
    {.stem = "PhyRxActivityDurMSPercent", .part = {"RSTTELEMLQM_phyRxActivityDurMS"}, .whole = {measurementDuration}},
    {.stem = "OffChanDurMSPercent", .part = {"RSTTELEMLQM_offChanDurMS"}, .whole = {measurementDuration}},
    {.stem = "BTAntennaDurMSPercent", .part = {"RSTTELEMLQM_bTAntennaDurMS"}, .whole = {measurementDuration}},
};

// Adds up the fields on each side of the ratio before dividing. A sample that measured nothing has
// a whole of 0, which percentOf turns into 0 instead of dividing by it.
double percentIn(const Message& sample, const PercentMeasure& measure) {
  const auto sum = [&](std::initializer_list<NumberKey> fields) {
    std::uint64_t total = 0;
    for (const auto field : fields) total += sample.u64(field);
    return total;
  };
  return percentOf(sum(measure.part), sum(measure.whole));
}

// Collects the measures under their bare keys first and then moves them to the payload with `side`
// appended. Without the suffix, the values after recovery would overwrite those from before it.
void addMeasures(Dictionary& payload, const Message& sample, const std::string& side) {
  // Read with flag so that the event holds true or false; copyFields would keep a number as a
  // number.
  Dictionary measures{{"Is2GBand", sample.flag("RSTTELEMLQM_is2GBand")},
                      {"IsFGTraffic", sample.flag("RSTTELEMLQM_isFGTraffic")}};
  copyFields(measures, sample, plainMeasures);
  copyFields(measures, sample, comparedMeasures);
  for (const auto& measure : percentMeasures) measures.set(measure.stem, percentIn(sample, measure));
  for (const auto& [key, value] : measures) payload.set(key.description() + side, value);
}

void addComparisons(Dictionary& payload, const Message& before, const Message& after) {
  // Generic, so that the argument type picks the overload of comparisonOf: counters are compared
  // exactly, percentages by their whole part. With 200 frames, 30 and 31 retries are 15 % and 15.5
  // %, which counts as "Same".
  const auto compare = [&](std::string_view stem, auto valueBefore, auto valueAfter) {
    const auto comparison = comparisonOf(valueBefore, valueAfter);
    logger.logInfo("{} before:{} after:{} comparison:{}", stem, valueBefore, valueAfter, comparison);
    payload.set(fmt::format("{}Comparison", stem), comparison);
  };
  for (const auto& [stem, field] : comparedMeasures) {
    // The table holds AnyKey, so the field has to be turned into a NumberKey before u64 takes it.
    compare(stem, before.u64(NumberKey{field}), after.u64(NumberKey{field}));
  }
  for (const auto& measure : percentMeasures) {
    if (measure.isCompared) compare(measure.stem, percentIn(before, measure), percentIn(after, measure));
  }
  // Only equality means anything for an identifier, so it gets a yes or no in place of a
  // "Comparison" entry.
  payload.set("IsAccessPointOUISameAfterRecovery",
              before.u64("RSTTELEMLQM_accessPointOUI") == after.u64("RSTTELEMLQM_accessPointOUI"));
}

void addStateBeforeRecovery(Dictionary& payload, const Message& sample) {
  const auto input = sample.u64("RSTTELEMLQM_inputThroughput");
  const auto output = sample.u64("RSTTELEMLQM_outputThroughput");
  const auto expected = sample.u64("RSTTELEMLQM_expectedThroughput");
  // The unsigned subtraction wraps when the input is larger, and the cast brings the sign back: 20
  // - 50 becomes -30.
  payload.set("OutputInputThroughputDiffBeforeRecovery", static_cast<std::int64_t>(output - input));
  payload.set("ExpectedOutputThroughputDiffBeforeRecovery", static_cast<std::int64_t>(expected - output));

  // Both percentages below are shares of the received frames, and both are 0 when there were none.
  const auto frames = sample.u64("RSTTELEMLQM_rxFrames");
  payload.set("RxDupPercentBeforeRecovery", percentOf(sample.u64("RSTTELEMLQM_rxDupErrs"), frames));
  payload.set("RxRetriesPercentBeforeRecovery", percentOf(sample.u64("RSTTELEMLQM_rxRetries"), frames));
  payload.set("TimeSinceLastSWRecovery", sample.u64("RSTTELEMLQM_timeSinceLastRecovery"));
}

void addSlowWiFiEvent(Dictionary& payload, const Message& report) {
  const auto samples = report.list("SWFR_linkQualSamples");
  // Leaves before the payload is touched, so the caller's entries stay as they were. It also
  // guards front and back below, which need at least one sample.
  if (samples.empty()) return logger.logError("Error creating SW data to send to EM");

  copyFields(payload, report.sub("SWFR_slowNotice"), slowNoticeFields);
  copyUSBEvent(payload, report.list("SWFR_usbEvents"));
  // Samples between the first and the last are ignored. If there is only one, it serves as both
  // sides, and each comparison comes out as "Same".
  addMeasures(payload, samples.front(), "BeforeRecovery");
  addMeasures(payload, samples.back(), "AfterRecovery");
  addComparisons(payload, samples.front(), samples.back());
  addStateBeforeRecovery(payload, samples.front());
}

}  // namespace

bool transformAndSubmitSWMessageToEM(const Message& report, const Dictionary& additionalInfo) {
  // The lambda gives true even when addSlowWiFiEvent added nothing, so a lack of samples does not
  // hold the event back.
  return sendStudyEvent(slowWiFiEventName, "SW", additionalInfo, [&](Dictionary& payload) {
    addSlowWiFiEvent(payload, report);
    return true;
  });
}

}  // namespace radiostatd
