/*
 * Fills the link quality sample for the access point that an "en" interface is joined to. The
 * first matching group is picked from the channel index, then two of its subgroups are copied: the
 * measured values through linkMeasurements and the TRUE/FALSE states through linkConditions.
 * Unlike an optional statistic, this sample is mandatory: if the group or either subgroup is
 * missing, the whole population is marked as failed. What was written before the failure stays in
 * the message.
 */
#include "radiostatd/Population/Fills/Fill.h"
#include "radiostatd/Population/Fills/Population.h"

namespace radiostatd {
namespace {

// Each row gives a field and the full name of its channel, with units and punctuation, since that
// text is what the lookup uses. The subgroup is supplied by fillLinkQuality. Some rows look alike
// but have different sources: txCompPkts is the packet count reported by the host, while txFrames
// is the one reported by the firmware, so the two need not agree. Likewise, input throughput is
// measured from the network stack and output throughput from the chipset.
constexpr Fill linkMeasurements[] = {
    {"RSTTELEMLQM_cCA", "CCA (%) excluding own traffic"},
    {"RSTTELEMLQM_rSSI", "RSSI (dB)"},
    {"RSTTELEMLQM_txPhyRate", "Avg Tx Phy Rate (Mbps)"},
    {"RSTTELEMLQM_rxPhyRate", "Avg Rx Phy Rate (Mbps)"},
    {"RSTTELEMLQM_txAMPDUDensity", "Mode Tx AMPDU Density"},
    {"RSTTELEMLQM_measurementDurMS", "Time since last measurement (ms)"},
    {"RSTTELEMLQM_concurrentIntDurMS", "Concurrent interfaces active duration (ms)"},
    {"RSTTELEMLQM_tVPMActiveDurationMS", "TVPM active duration (ms)"},
    {"RSTTELEMLQM_phyTxActivityDurMS", "Actual Tx activity duration (ms)"},
    {"RSTTELEMLQM_phyRxActivityDurMS", "Actual Rx activity duration (ms)"},
    {"RSTTELEMLQM_txSubBytes", "Submitted Tx bytes"},
    {"RSTTELEMLQM_txCompBytes", "Successfully completed Tx bytes"},
    {"RSTTELEMLQM_txDelayBytes", "Delayed Tx bytes from last measurement"},
    {"RSTTELEMLQM_offChanDurMS", "Off channel duration (ms)"},
    {"RSTTELEMLQM_txSubPkts", "Submitted Tx packet count"},
    {"RSTTELEMLQM_txCompPkts", "Successfully completed Tx packet (host reported) count"},
    {"RSTTELEMLQM_maxQueueFullDurMS", "Max Tx queue full duration (ms) across all AC's"},
    {"RSTTELEMLQM_avgTxLatencyMS", "Average Tx latency (ms)"},
    {"RSTTELEMLQM_bTAntennaDurMS", "BT antenna shared duration (ms)"},
    {"RSTTELEMLQM_outputThroughput", "Tx output throughput from WiFi chipset (Mbps)"},
    {"RSTTELEMLQM_inputThroughput", "Tx input throughput from NW stack (Mbps)"},
    {"RSTTELEMLQM_expectedThroughput", "Tx expected throughput for given channel conditions (Mbps)"},
    {"RSTTELEMLQM_delayedThroughput", "Tx delayed throughput from last measurement period (Mbps)"},
    {"RSTTELEMLQM_availWLANDurMS", "Available duration for WLAN activity (ms)"},
    {"RSTTELEMLQM_availWLANTxDurMS", "Available duration for WLAN Tx activity (ms)"},
    {"RSTTELEMLQM_availWLANRxDurMS", "Available duration for WLAN Rx activity (ms)"},
    {"RSTTELEMLQM_txRetries", "Tx retry count"},
    {"RSTTELEMLQM_txFails", "Tx failure count"},
    {"RSTTELEMLQM_txFrames", "Tx packet (FW reported) count"},
    {"RSTTELEMLQM_rxOvflErrs", "Rx overflow errors"},
    {"RSTTELEMLQM_rxFCSErrs", "Rx FCS errors"},
    {"RSTTELEMLQM_rxPLCPErrs", "Rx PLCP errors"},
    {"RSTTELEMLQM_rxCRSErrs", "Rx CRS glitches"},
    {"RSTTELEMLQM_rxDupErrs", "Rx duplicate errors"},
    {"RSTTELEMLQM_rxReplayErrs", "Rx replay errors"},
    {"RSTTELEMLQM_rxDecryErrs", "Rx decrypt errors"},
    {"RSTTELEMLQM_rxRetries", "Rx retry count"},
    {"RSTTELEMLQM_rxGoodPlcps", "Rx good PLCP count"},
    {"RSTTELEMLQM_rxFrames", "Rx packet (FW reported) count"},
    {"RSTTELEMLQM_sNR", "SNR"},
    {"RSTTELEMLQM_txExpectedAMPDUDensity", "Expected Tx AMPDU density"},
    {"RSTTELEMLQM_rC1CoexDurationMS", "RC1 coex durations (ms)"},
    {"RSTTELEMLQM_rC2CoexDurationMS", "RC2 coex durations (ms)"},
    {"RSTTELEMLQM_lTECoexDurationMS", "LTE coex durations (ms)"},
    {"RSTTELEMLQM_rxThroughput", "Rx throughput (Mbps)"},
    {"RSTTELEMLQM_aPTxDataStall", "AP Tx data stall"},
    {"RSTTELEMLQM_rxAmpduTxBaMismatch", "Rx AMPDU TxBA mismatch"},
    {"RSTTELEMLQM_symptomsFails", "Symptoms fails"},
    {"RSTTELEMLQM_is2GBand", "Is 2G band"},
    {"RSTTELEMLQM_isFGTraffic", "Is FG traffic"},
    {"RSTTELEMLQM_baselineThroughput", "Throughput test baseline"},
    {"RSTTELEMLQM_testThroughput", "Throughput test result"},
    {"RSTTELEMLQM_infraDutyCycle", "Infra duty cycle"},
    {"RSTTELEMLQM_lastScanReason", "Last scan reason"},
    {"RSTTELEMLQM_accessPointOUI", "AP MAC address"},
    {"RSTTELEMLQM_timeSinceLastRecovery", "Time since last recovery"},
};

// Each condition is one channel with two states, and it takes two rows, one for the residency in
// TRUE and one for that in FALSE. Storing both lets a reader work out how much of the observed
// total the condition held: residencies of 3 in TRUE and 9 in FALSE give 3 / (3 + 9), a quarter. A
// new condition therefore needs a pair of rows with the same channel text, differing only in the
// field and the state.
constexpr Fill linkConditions[] = {
    residency("RSTTELEMLQM_txOutputBelowExpectedTrue", "Tx output throughput is below expected throughput", "TRUE"),
    residency("RSTTELEMLQM_txOutputBelowExpectedFalse", "Tx output throughput is below expected throughput", "FALSE"),
    residency("RSTTELEMLQM_txOutputBelowInputTrue", "Tx output throughput is below input throughput", "TRUE"),
    residency("RSTTELEMLQM_txOutputBelowInputFalse", "Tx output throughput is below input throughput", "FALSE"),
    residency("RSTTELEMLQM_txLowFrameCountTrue", "Tx frame count is too low for LQM analysis", "TRUE"),
    residency("RSTTELEMLQM_txLowFrameCountFalse", "Tx frame count is too low for LQM analysis", "FALSE"),
    residency("RSTTELEMLQM_rxLowFrameCountTrue", "Rx frame count is too low for LQM analysis", "TRUE"),
    residency("RSTTELEMLQM_rxLowFrameCountFalse", "Rx frame count is too low for LQM analysis", "FALSE"),
    residency("RSTTELEMLQM_highTxLatencyTrue", "Tx latency is too high", "TRUE"),
    residency("RSTTELEMLQM_highTxLatencyFalse", "Tx latency is too high", "FALSE"),
    residency("RSTTELEMLQM_lowTxPhyRateTrue", "Tx phy rate is below expectation", "TRUE"),
    residency("RSTTELEMLQM_lowTxPhyRateFalse", "Tx phy rate is below expectation", "FALSE"),
    residency("RSTTELEMLQM_highTxPerTrue", "Tx PER is too high", "TRUE"),
    residency("RSTTELEMLQM_highTxPerFalse", "Tx PER is too high", "FALSE"),
    residency("RSTTELEMLQM_highTxRetriesTrue", "Tx retries are too high", "TRUE"),
    residency("RSTTELEMLQM_highTxRetriesFalse", "Tx retries are too high", "FALSE"),
    residency("RSTTELEMLQM_txQueueFullTrue", "Atleast one tx queue is mostly full", "TRUE"),
    residency("RSTTELEMLQM_txQueueFullFalse", "Atleast one tx queue is mostly full", "FALSE"),
    residency("RSTTELEMLQM_lowTxAMPDUDensityTrue", "Tx AMPDU density is too low", "TRUE"),
    residency("RSTTELEMLQM_lowTxAMPDUDensityFalse", "Tx AMPDU density is too low", "FALSE"),
    residency("RSTTELEMLQM_highRxRetriesTrue", "Rx retries are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxRetriesFalse", "Rx retries are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxPhyPERTrue", "Rx PHY PER is too high", "TRUE"),
    residency("RSTTELEMLQM_highRxPhyPERFalse", "Rx PHY PER is too high", "FALSE"),
    residency("RSTTELEMLQM_highRxFCSErrsTrue", "Rx FCS errors are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxFCSErrsFalse", "Rx FCS errors are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxOverflowsTrue", "Rx overflows are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxOverflowsFalse", "Rx overflows are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxDupsTrue", "Rx duplicates are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxDupsFalse", "Rx duplicates are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxReplaysTrue", "Rx replays are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxReplaysFalse", "Rx replays are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxDecryptErrsTrue", "Rx decrypt errors are too high", "TRUE"),
    residency("RSTTELEMLQM_highRxDecryptErrsFalse", "Rx decrypt errors are too high", "FALSE"),
    residency("RSTTELEMLQM_highRxDataPERTrue", "Rx data PER is too high", "TRUE"),
    residency("RSTTELEMLQM_highRxDataPERFalse", "Rx data PER is too high", "FALSE"),
    residency("RSTTELEMLQM_lowAvailWLANDurTrue", "Available WLAN duration is too low", "TRUE"),
    residency("RSTTELEMLQM_lowAvailWLANDurFalse", "Available WLAN duration is too low", "FALSE"),
    residency("RSTTELEMLQM_lowAvailWLANTxDurTrue", "Available WLAN Tx duration is too low", "TRUE"),
    residency("RSTTELEMLQM_lowAvailWLANTxDurFalse", "Available WLAN Tx duration is too low", "FALSE"),
    residency("RSTTELEMLQM_lowAvailWLANRxDurTrue", "Available WLAN Rx duration is too low", "TRUE"),
    residency("RSTTELEMLQM_lowAvailWLANRxDurFalse", "Available WLAN Rx duration is too low", "FALSE"),
};

// Tells whether the group and both subgroups were found. It does not tell whether each row found
// its channel: the result depends on the subgroups alone, so a single absent channel does not turn
// it into a failure here.
bool fillLinkQuality(Message& measurements, const ChannelIndex& index) {
  // The peer text is built once in the capture and not again for each group tested. Both texts
  // must occur in the name, which a name such as "Interface en0 Peer 00:..." meets if the peer
  // part agrees. The interface number is left open, so with several candidates the order of the
  // index decides.
  const auto group = index.firstGroup([peer = fmt::format("Peer {}", accessPointPeer)](const ChannelGroup& each) {
    return containsText(each.name(), "Interface en") && containsText(each.name(), peer);
  });
  // This check must stay ahead of fillFrom, which dereferences the group without testing it. The
  // index goes into the log line to show which groups there were to choose from.
  if (!group) {
    logger.logError("Failed to find group Interface en0 Peer 00:... we have {}", index);
    return false;
  }
  // Finds the subgroup by a part of its name, then hands fill the full name that was found. The
  // captures are references to locals, so the lambda must not outlive this call.
  const auto fillFrom = [&](std::string_view text, std::span<const Fill> rows) {
    const auto subgroup = group->subgroupContaining(text);
    if (subgroup) fill(measurements, *group, *subgroup, rows);
    if (!subgroup) logger.logError("Failed to find subgroup with contains {}", text);
    return subgroup.has_value();
  };
  // The order matters because && stops at the first failure. If the measurements are missing, the
  // states are neither looked for nor logged. If only the states are missing, the measurements
  // have already been copied, and the result is still false.
  return fillFrom("Link quality monitor measurements", linkMeasurements) &&
         fillFrom("Link quality monitor states", linkConditions);
}

}  // namespace

// On success nothing more is done. On failure the population is failed with one error code,
// whichever of the three parts was absent; the line logged by fillLinkQuality just before tells
// which one it was. The function returns nothing, so a caller learns of the failure through the
// population.
void populateLinkQuality(Message& measurements, Population& population) {
  if (fillLinkQuality(measurements, population.index)) return;
  logger.logError("Mandatory Countertaper TxOutputBelowExpected is missing");
  population.fail(ErrorCode::txOutputBelowExpectedMissing);
}

}  // namespace radiostatd
