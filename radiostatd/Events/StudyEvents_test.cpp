/*
 * Feeds hand-made reports through the three submit functions and checks the payloads that reach
 * the event sink. The fixture holds one stall report, the additional info and the time stamps; a
 * test fills them with the helpers, then sends as often as it likes, changing the report in
 * between. Changes add up within a test, so the order of its steps matters. The slow-Wi-Fi cases
 * use messages of their own.
 */
#include "radiostatd/Events/StudyEvents.h"

#include "platform/settings/UserDefaults.h"
#include "platform/sinks/EventSink.h"
#include "testing/BothWorlds.h"

namespace radiostatd {
namespace {

struct StudyEventsTest : testing::Test, TestMachine {
  // Payloads are built only for events that are collected, so collecting has to be on before the
  // first event is sent.
  StudyEventsTest() : TestMachine{true} { eventSink::collect(); }

  void notify(int symptom, std::uint32_t categories = 0, bool isInCall = false) {
    auto& notification = report.append("DPSR_stallNotifications");
    notification.set("DPSN_symptom", symptom);
    notification.set("DPSN_problemAC", categories);
    notification.set("DPSN_callviewCallInProgress", isInCall);
  }
  // Editing the peer statistics creates them, though empty. Without them the sample would count as
  // invalid in the search for a recovery.
  void addSamples(int count) {
    while (count-- > 0) report.append("DPSR_dpsCounterSamples").edit("DPSCS_peerStats");
  }
  // The sample must have been added before; this does not create it.
  Message& sample(std::size_t index) { return report.editList("DPSR_dpsCounterSamples")[index]; }
  Message& completions(std::size_t index) { return sample(index).edit("DPSCS_peerStats").edit("NWAPS_completions"); }
  Message& frames(std::size_t index) {
    return sample(index).edit("DPSCS_controllerStats").edit("NWACS_aggregateMetrics");
  }
  // Uses category 3 because category 0 is ignored in the search for a recovery. Each call appends
  // a further entry and leaves earlier ones in the sample.
  void setLastSuccess(std::size_t index, std::uint32_t millisecondsAgo) {
    auto& category = sample(index).edit("DPSCS_peerStats").append("NWAPS_acCompletions");
    category.set("NWAPACTC_ac", 3);
    category.set("NWAPACTC_durSinceLastSuccessfulComp", millisecondsAgo);
  }
  void tune(std::string_view key, int value) {
    standardUserDefaults().set(key, value);
    simulation->settle();
  }

  /// Null when no event was sent.
  static Value payloadIf(bool isSent, std::string_view name) {
    // Checked before back(), which would otherwise return the event of an earlier step, or read
    // from an empty list.
    if (!isSent) return {};
    const auto event = eventSink::storedEvents("tester").back();
    EXPECT_EQ(event.name, name);
    return event.payload;
  }
  Value stallEvent() { return payloadIf(transformAndSubmitDPSMessageToEM(report, info, stamps), stallEventName); }
  Value dnsEvent() { return payloadIf(transformAndSubmitDNSMessageToEM(report, info, stamps), dnsEventName); }

  // Looks only at the listed keys, so further entries in the payload go unnoticed. A key that must
  // be missing is listed with `absent`.
  static void expectEntries(const Value& payload, const Dictionary& expected) {
    for (const auto& [key, value] : expected) EXPECT_EQ(payload[key], value) << key.description();
  }

  const Value absent;
  // The first entry has to reach the payload unchanged; the second has to give way to the channel
  // from the report.
  const Dictionary info{{"sDpsStudyRecommendation", true}, {"channel", "replaced"}};
  Message report{"DPSR"};
  StudyTimeStamps stamps;
};

TEST_F(StudyEventsTest, FlattensAStallReport) {
  // The masks of the two stall notifications merge into 7. The third has another symptom, so
  // neither its 0x8 nor its call may show up in the event.
  notify(0, 0x3);
  notify(0, 0x4);
  notify(2, 0x8, true);
  addSamples(10);
  // Set on sample 1, where the quick reset is decided; the event must take channel and signal
  // strength from there.
  sample(1).edit("DPSCS_controllerStats").set("NWACS_channel", 36);
  sample(1).edit("DPSCS_peerStats").set("NWAPS_rssiValue", -52);
  // The count falls from 10 to 4, so the unsigned difference wraps to 0xFFFFFFFA.
  completions(0).set("NWATC_noack", 10);
  completions(1).set("NWATC_noack", 4);
  auto& epilogue = report.edit("DPSR_dpsEpiloge");
  epilogue.edit("DPSE_qDpsStats").set("RSTTELEMRSQDS_suppressedReason", 8);
  epilogue.append("DPSE_accessPointInfos").set("RSTTELEMRSAAPI_modelName", "Attic");
  auto& snapshot = report.edit("DPSR_snapshot");
  // Both failures have a count of 4, which also covers a tie for the major one.
  snapshot.edit("DPSS_txCompletionSnapshotBK").set("DPSPACTCS_noBuf", 4);
  snapshot.edit("DPSS_txCompletionSnapshotVI").set("DPSPACTCS_noResources", 4);
  // Against a snapshot taken at 1000.5 s, 993.000 s is still valid and 992.999 s is not. This fits
  // ages reckoned in whole seconds: 1000 - 993 is 7, 1000 - 992 is 8.
  snapshot.edit("DPSS_btSnapshot").set("DPSBTS_ts", 993'000);
  snapshot.edit("DPSS_fennelSnapshot").set("DPSFENNELS_ts", 992'999);
  stamps.snapshotInstance.emplace(1'000'500ms);
  stamps.start.emplace(990s);
  // 3.9 s after the start, expected as 3.
  stamps.userToggle.emplace(993'900ms);

  expectEntries(stallEvent(), {{"sDpsStudyRecommendation", true},
                               {"problematicACs", 7},
                               {"isCriticalAppRunning", false},
                               {"didUserToggleWiFiOff", true},
                               {"userToggleAt", 3},
                               {"channel", "36"},
                               {"rssiValue", -52},
                               {"noackStatusCountComputedAtDecision", 0xFFFF'FFFAU},
                               {"qDpsSuppressionReason", "kHighFennelActivitySuspected"},
                               {"APModelName", "Attic"},
                               {"APModelNumber", absent},
                               {"usbAction", absent},
                               {"didAssociateToNewBSSID", absent},
                               {"isBtSnapshotValid", true},
                               {"isFennelSnapshotValid", false},
                               {"majorTxFailureTypeAmongAllACs", 2},
                               {"aggregateTxFailureTypeAmongAllACs", "0110000000"}});
}

TEST_F(StudyEventsTest, FindsWhenTheLinkRecovered) {
  notify(0);
  addSamples(10);
  // 11 s is exactly the limit for sample 3 (3 + 8) and must not count as a recovery.
  setLastSuccess(3, 11'000);
  expectEntries(stallEvent(), {{"recoveryObservedDuringStudy", false}, {"recoveryAt", 0}});

  addSamples(1);
  // The eleventh sample is the late one. At 60 s its limit is 68 s, so a success 50 s ago counts,
  // and the reported second is 60 + 5.
  setLastSuccess(10, 50'000);
  stamps.start = wallClock();
  stamps.end = wallClock() + 60s;
  expectEntries(stallEvent(), {{"recoveryObservedDuringStudy", true}, {"recoveryAt", 65}});
  // 130 s is beyond the longest time allowed for a report, which makes the report invalid.
  stamps.end = wallClock() + 130s;
  EXPECT_EQ(stallEvent(), absent);

  // One millisecond less is cut to 10 s and lies below the limit. The recovery is now found at
  // sample 3, reported as 8, before the late sample and its bad date are looked at.
  setLastSuccess(3, 10'999);
  EXPECT_EQ(stallEvent()["recoveryAt"], 8);
  // Sample 2 comes before the recovery at sample 3, so its missing statistics invalidate the
  // report.
  sample(2).clear("DPSCS_peerStats");
  EXPECT_EQ(stallEvent(), absent);
}

TEST_F(StudyEventsTest, TunablesNeverLeadOutsideTheSamples) {
  // Any notification meets the demand for at least one, which leaves the number of samples as the
  // reason for the rejection.
  notify(4);
  addSamples(1);
  // A count of 1 is met by the single sample, yet the stall event also needs the one at index 1.
  // It is dropped, while the DNS event goes out with the additional info alone.
  tune("dps_interrogation_sample_count", 1);
  tune("dns_symptoms_interrogation_sample_count", 1);
  EXPECT_EQ(stallEvent(), absent);
  EXPECT_EQ(dnsEvent(), Value{info});
  EXPECT_EQ(payloadIf(transformAndSubmitSWMessageToEM(Message{"SWFR"}), slowWiFiEventName), Value{Dictionary{}});

  // The event describes the sample at which the study has decided.
  addSamples(1);
  // Only sample 1 has this channel. With two samples, a decision set to 0, 1, 2 or 3 must
  // therefore end up at index 1, neither before it nor past the end.
  sample(1).edit("DPSCS_controllerStats").set("NWACS_channel", 36);
  for (const int decision : {0, 1, 2, 3}) {
    tune("dns_symptoms_trap_evaluated_at_sample", decision);
    EXPECT_EQ(dnsEvent()["Channel"], "36") << decision;
  }
}

TEST_F(StudyEventsTest, SetsTheDNSDecisionAgainstTheLastSample) {
  notify(4, 0, true);
  addSamples(21);
  // Index 9 is the sample at the decision and 20 the last. 127 and 122 retries in 1000 frames are
  // 12.7 % and 12.2 %; without their fractions both are 12, hence "Same" and a difference of 0.
  for (const auto& [index, retries] : {std::pair{9, 127}, {20, 122}}) {
    frames(index).set("NWAAM_kTxFrames", 1000);
    frames(index).set("NWAAM_kTxRetransmission", retries);
  }
  // 1 bad out of 4 is 25 % after the decision, against 0 before it, where nothing was received.
  frames(20).set("NWAAM_kRxGoodPLCP", 3);
  frames(20).set("NWAAM_kRxBadPLCP", 1);
  // The failures that count are 1 + 1 + 2 = 4 of 8 completions, or 50 %. The 50 of nobuf must stay
  // out: with them the share would be about 93 %. "AllOtherErrors" is ioerror and mbfree, 1 + 2.
  completions(9).set("NWATC_success", 4);
  completions(9).set("NWATC_noack", 1);
  completions(9).set("NWATC_ioerror", 1);
  completions(9).set("NWATC_mbfree", 2);
  completions(9).set("NWATC_nobuf", 50);
  // A code without a name must still reach the event, with its number in the text.
  report.edit("DPSR_dpsEpiloge").edit("DPSE_symptomsDnsStats").set("RSTTELEMRSSDS_configType", 3);
  stamps.decisionInstance = wallClock();
  stamps.ipConfigured = wallClock() + 4500ms;

  expectEntries(dnsEvent(), {{"IsCriticalAppRunning", true},
                             {"TxRetriesBeforeDecision", 127},
                             {"TxRetriesAfterDecision", 122},
                             {"TxRetryComparison", "Same"},
                             {"TxRetryDifference", 0},
                             {"TxCompletionAllOtherErrorsBeforeDecision", 3},
                             {"TxCompletionFailureComparison", "BeforeHigher"},
                             {"TxCompletionFailureDifference", 50.0},
                             {"RxBadPLCPComparison", "AfterHigher"},
                             {"RxBadPLCPDifference", 25.0},
                             {"DnsConfigType", "(unknown: 3)"},
                             {"IPAcquiredTimeSinceDecisionPoint", 4}});
  stamps.ipConfigured = wallClock() - 300s;  // The clock was set back.
  EXPECT_EQ(dnsEvent()["IPAcquiredTimeSinceDecisionPoint"], 0);
}

TEST_F(StudyEventsTest, SetsTheFirstLinkQualitySampleAgainstTheLast) {
  Message slow{"SWFR"};
  slow.edit("SWFR_slowNotice").set("RSTTELEMSWFN_recoveryReason", 6);
  slow.append("SWFR_usbEvents").set("USBEN_usbTotal", 1);
  slow.append("SWFR_usbEvents").set("USBEN_usbTotal", 2);
  // The middle sample has the extreme values, so any trace of it in the event would show. The
  // expected values come from steps 0 and 1 only.
  for (const int step : {0, 9, 1}) {
    auto& measured = slow.append("SWFR_linkQualSamples");
    measured.set("RSTTELEMLQM_rSSI", -60 - step);
    measured.set("RSTTELEMLQM_is2GBand", step);
    measured.set("RSTTELEMLQM_accessPointOUI", step);
    measured.set("RSTTELEMLQM_txPhyRate", 5 + step);
    measured.set("RSTTELEMLQM_txFrames", 200);
    // 15 % and 15.5 %, which are the same without their fractions.
    measured.set("RSTTELEMLQM_txRetries", 30 + step);
    measured.set("RSTTELEMLQM_rxFCSErrs", 1);
    // 1 / (1 + 1) is 50 % in the first sample and 1 / (1 + 3) is 25 % in the last.
    measured.set("RSTTELEMLQM_rxGoodPlcps", 1 + 2 * step);
    // Output minus input is 20 - 50, which must arrive as -30 and not as a huge unsigned number.
    measured.set("RSTTELEMLQM_outputThroughput", 20);
    measured.set("RSTTELEMLQM_inputThroughput", 50);
  }

  expectEntries(payloadIf(transformAndSubmitSWMessageToEM(slow), slowWiFiEventName),
                {{"recoveryReason", 6},
                 {"usbTotal", 2},
                 {"RSSIAfterRecovery", -61},
                 {"RSSIComparison", absent},
                 {"Is2GBandAfterRecovery", true},
                 {"IsAccessPointOUISameAfterRecovery", false},
                 {"TxPhyRateComparison", "AfterHigher"},
                 {"TxRetryPercentComparison", "Same"},
                 {"PhyErrPercentAfterRecovery", 25.0},
                 {"PhyErrPercentComparison", "BeforeHigher"},
                 {"OffChanDurMSPercentBeforeRecovery", 0.0},
                 {"OutputInputThroughputDiffBeforeRecovery", -30}});
}

}  // namespace
}  // namespace radiostatd
