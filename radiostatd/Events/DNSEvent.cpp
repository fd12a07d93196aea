#include <cmath>

#include "radiostatd/Events/EventValues.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

constexpr EventField dnsStatisticsFields[] = {
    {"IsCaptiveServerResolved", "RSTTELEMRSSDS_isCaptiveServerIPResolved"},
    {"IsScreenStateOn", "RSTTELEMRSSDS_symptomsDnsscreenStateOn"},
    {"TotalDnsServers", "RSTTELEMRSSDS_totalDnsServers"},
    {"NumIpv4DnsServers", "RSTTELEMRSSDS_numIpv4DnsServers"},
    {"NumIpv6DnsServers", "RSTTELEMRSSDS_numIpv6DnsServers"},
    {"NumLocalDnsServers", "RSTTELEMRSSDS_numLocalDnsServers"},
    {"NumRemoteDnsServers", "RSTTELEMRSSDS_numRemoteDnsServers"},
    {"LanHealthBeforeDecision", "RSTTELEMRSSDS_lanHealthBeforeDecision"},
    {"LanHealthAfterDecision", "RSTTELEMRSSDS_lanHealthAfterDecision"},
    {"WanHealthBeforeDecision", "RSTTELEMRSSDS_wanHealthBeforeDecision"},
    {"WanHealthAfterDecision", "RSTTELEMRSSDS_wanHealthAfterDecision"},
    {"NetscoreHealthBeforeDecision", "RSTTELEMRSSDS_netscoreHealthBeforeDecision"},
    {"NetscoreHealthAfterDecision", "RSTTELEMRSSDS_netscoreHealthAfterDecision"},
    {"NetscoreAtStudyStart", "RSTTELEMRSSDS_netscoreAtStudyStart"},
    {"NetscoreAtStudyEnd", "RSTTELEMRSSDS_netscoreAtStudyEnd"},
    {"ImpactedServersAtStudyStart", "RSTTELEMRSSDS_impactedServersAtStudyStart"},
    {"ImpactedServersAtStudyEnd", "RSTTELEMRSSDS_impactedServersAtStudyEnd"},
    {"TimeSincePreviousTriggerInMin", "RSTTELEMRSSDS_symptomsDnsTimeSincePreviousTriggerMinutes"},
    {"IsDPSNotificationReceivedDuringDNSStudy", "RSTTELEMRSSDS_dpsNotificationReceivedDuringStudy"},
    {"IsSlowWiFiNotificationReceivedDuringDNSStudy", "RSTTELEMRSSDS_slowWiFiNotificationReceivedDuringStudy"},
    {"IsPingEnqueueFailing", "RSTTELEMRSSDS_isPingEnqueueFailing"},
};

// The counters of a sample. The event has each twice, as "<key>BeforeDecision" and "<key>AfterDecision".
constexpr EventField frameCounters[] = {
    {"TxFrames", "NWAAM_kTxFrames"},       {"TxRetries", "NWAAM_kTxRetransmission"}, {"RxFrames", "NWAAM_kRxFrames"},
    {"RxRetries", "NWAAM_kRxRetryBitSet"}, {"RxGoodPLCP", "NWAAM_kRxGoodPLCP"},      {"RxBadPLCP", "NWAAM_kRxBadPLCP"},
    {"RxBadFCS", "NWAAM_kRxBadFCS"},       {"RxCRCGlitch", "NWAAM_kRxCRCGlitch"},
};
constexpr EventField completionCounters[] = {
    {"TxCompletionSuccess", "NWATC_success"},
    {"TxCompletionNoAck", "NWATC_noack"},
    {"TxCompletionExpiry", "NWATC_expired"},
};
/// Their sum is the counter "TxCompletionAllOtherErrors".
constexpr NumberKey otherCompletionErrors[] = {
    "NWATC_chipmodeerror", "NWATC_mbfree",  "NWATC_noremotepeer",  "NWATC_txfailure",
    "NWATC_noresources",   "NWATC_ioerror", "NWATC_internalerror",
};

/// A ratio of two sums of those counters. The event has "<stem>Comparison" and "<stem>Difference".
struct CounterRatio {
  std::string_view stem;
  std::initializer_list<const char*> part;
  std::initializer_list<const char*> whole;
};
constexpr CounterRatio counterRatios[] = {
    {.stem = "TxRetry", .part = {"TxRetries"}, .whole = {"TxFrames"}},
    {.stem = "TxCompletionFailure",
     .part = {"TxCompletionNoAck", "TxCompletionExpiry", "TxCompletionAllOtherErrors"},
     .whole = {"TxCompletionNoAck", "TxCompletionExpiry", "TxCompletionAllOtherErrors", "TxCompletionSuccess"}},
    {.stem = "RxRetry", .part = {"RxRetries"}, .whole = {"RxFrames"}},
    {.stem = "RxBadPLCP", .part = {"RxBadPLCP"}, .whole = {"RxGoodPLCP", "RxBadPLCP"}},
    {.stem = "RxBadFCS", .part = {"RxBadFCS"}, .whole = {"RxGoodPLCP"}},
    {.stem = "RxCRCGlitch", .part = {"RxCRCGlitch"}, .whole = {"RxGoodPLCP", "RxBadPLCP"}},
};

Dictionary countersOf(const Message& sample) {
  Dictionary counters;
  copyFields(counters, sample.sub("DPSCS_controllerStats").sub("NWACS_aggregateMetrics"), frameCounters);
  const auto& completions = sample.sub("DPSCS_peerStats").sub("NWAPS_completions");
  copyFields(counters, completions, completionCounters);
  std::uint32_t otherErrors = 0;
  for (const auto error : otherCompletionErrors) otherErrors += completions.u32(error);
  counters.set("TxCompletionAllOtherErrors", otherErrors);
  return counters;
}

double ratioIn(const Dictionary& counters, const CounterRatio& ratio) {
  const auto sum = [&](std::initializer_list<const char*> keys) {
    std::uint64_t total = 0;
    for (const auto* key : keys) total += counters[key].number<std::uint64_t>().value();
    return total;
  };
  return percentOf(sum(ratio.part), sum(ratio.whole));
}

void addCountersAroundDecision(Dictionary& payload, const Dictionary& before, const Dictionary& after) {
  for (const auto& [key, count] : before) payload.set(key.description() + "BeforeDecision", count);
  for (const auto& [key, count] : after) payload.set(key.description() + "AfterDecision", count);
  logger.logInfo("Tx Retry after:{} Tx Frames after:{}", after["TxRetries"], after["TxFrames"]);
  for (const auto& ratio : counterRatios) {
    const auto percentBefore = ratioIn(before, ratio);
    const auto percentAfter = ratioIn(after, ratio);
    logger.logInfo("Comparison result for {} before:{:f} after:{:f}", ratio.stem, percentBefore, percentAfter);
    const auto comparison = comparisonOf(percentBefore, percentAfter);
    payload.set(fmt::format("{}Comparison", ratio.stem), comparison);
    payload.set(fmt::format("{}Difference", ratio.stem),
                comparison == sameComparison ? Value{0} : Value{std::abs(percentBefore - percentAfter)});
  }
}

void addDNSTimeStamps(Dictionary& payload, const StudyTimeStamps& timeStamps) {
  payload.set("UserToggleBeforeDecision", timeStamps.userToggleBeforeDecision);
  payload.set("UserToggleAfterDecision", timeStamps.userToggleAfterDecision);
  payload.set("LinkUpBeforeDecision", timeStamps.linkUpBeforeDecision);
  payload.set("LinkUpAfterDecision", timeStamps.linkUpAfterDecision);
  payload.set("IsIPConfiguredEventReceived", timeStamps.ipConfigured.has_value());
  if (!timeStamps.ipConfigured) return;
  payload.set("IPAcquiredTimeSinceDecisionPoint", secondsBetween(timeStamps.decisionInstance, timeStamps.ipConfigured));
  payload.set("IPAddressTypeOnInterface", std::int64_t{timeStamps.ipAddressTypeOnInterface});
}

void addDNSEpilogue(Dictionary& payload, const Message& epilogue) {
  const auto& dns = epilogue.sub("DPSE_symptomsDnsStats");
  copyFields(payload, dns, dnsStatisticsFields);
  payload.set("DnsConfigType", codeName<DnsServerConfigType>(dns.i32("RSTTELEMRSSDS_configType")));
  payload.set("DnsRecoverySuppressedReason",
              codeName<SymptomsDnsSuppression>(dns.i32("RSTTELEMRSSDS_suppressedReason")));
  payload.set("DnsRecoveryRecommendation",
              codeName<SymptomsDnsRecoveryType>(dns.i32("RSTTELEMRSSDS_symptomsDnsRecommendation")));
  payload.set("IsAssociatedAtStudyEnd", epilogue.flag("DPSE_isAssociatedAtStudyEnd"));
  copyAccessPoint(payload, epilogue);

  const auto changes = epilogue.list("DPSE_associationChanges");
  payload.set("IsAssociationChangesValid", !changes.empty());
  if (changes.empty()) return;
  payload.set("IsAssociatedToNewChannel", isSetInAny(changes, "RSTTELEMRSDAAD_changedChannel"));
  payload.set("IsAssociatedToNewBSSID", isSetInAny(changes, "RSTTELEMRSDAAD_newBSSID"));
}

void addDNSSnapshot(Dictionary& payload, const Message& snapshot, const StudyTimeStamps& timeStamps) {
  const auto& bluetooth = snapshot.sub("DPSS_btSnapshot");
  const auto& fennel = snapshot.sub("DPSS_fennelSnapshot");
  payload.set("BtUse", bluetooth.u32("DPSBTS_use"));
  payload.set("FennelUse", fennel.u32("DPSFENNELS_use"));
  payload.set("FennelSdb", fennel.u32("DPSFENNELS_sdb"));
  payload.set("BtSnapshotValidity", isSnapshotValid(bluetooth.u64("DPSBTS_ts"), timeStamps));
  payload.set("FennelSnapshotValidity", isSnapshotValid(fennel.u64("DPSFENNELS_ts"), timeStamps));
}

void addDNSEvent(Dictionary& payload, const Message& report, const StudyTimeStamps& timeStamps) {
  const auto sampling = RecommendationPreferences::sharedObject().dnsSampling();
  const auto samples = report.list("DPSR_dpsCounterSamples");
  if (report.list("DPSR_stallNotifications").empty()) return logger.logError("Invalid DNS data: no samples");
  if (samples.size() < sampling.count) return logger.logError("Invalid DNS data: less samples");

  const auto& atDecision = samples[sampling.decision - 1];
  const auto& controller = atDecision.sub("DPSCS_controllerStats");
  payload.set("Channel", std::to_string(controller.i32("NWACS_channel")));
  payload.set("ChannelBandwidth", std::to_string(controller.i32("NWACS_channelBandwidth")));
  copyLinkQuality(payload, atDecision);
  addCountersAroundDecision(payload, countersOf(atDecision), countersOf(samples.back()));

  payload.set("IsCriticalAppRunning", wasCallInProgress(report, StallSymptom::dnsSymptoms));
  payload.set("DidUserToggleWiFiOff", didUserToggleWiFiOff(report));
  addDNSTimeStamps(payload, timeStamps);
  addDNSEpilogue(payload, report.sub("DPSR_dpsEpiloge"));
  addDNSSnapshot(payload, report.sub("DPSR_snapshot"), timeStamps);
  copyUSBEvent(payload, report.list("DPSR_usbEvents"));
}

}  // namespace

bool transformAndSubmitDNSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps) {
  return sendStudyEvent(dnsEventName, "DNS", additionalInfo, [&](Dictionary& payload) {
    addDNSEvent(payload, report, timeStamps);
    return true;
  });
}

}  // namespace radiostatd
