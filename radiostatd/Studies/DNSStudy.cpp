/*
 * Studies a link after DNS symptoms: it gathers probes and counters sample by sample, decides once
 * on a recovery, and goes on sampling to see what follows. What the decision needs is collected in
 * members from begin() on, so takeSample() calls decide() last. The probes' results are read
 * twice, for the decision and again in conclude() for the report.
 */
#include "radiostatd/Studies/DNSStudy.h"

#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Probes/DNSConfiguration.h"
#include "radiostatd/Probes/LinkChecks.h"
#include "radiostatd/Probes/TracewiseTests.h"

namespace radiostatd {
namespace {

const RecommendationPreferences& dnsTunables() { return RecommendationPreferences::sharedObject(); }

}  // namespace

// Passes the sampling on as one value, so that the count and the decision sample come from the
// same call.
DNSStudy::DNSStudy(StudyContext& context, const Message& notification)
    : DNSStudy{context, notification, dnsTunables().dnsSampling()} {}

DNSStudy::DNSStudy(StudyContext& context, const Message& notification, RecommendationPreferences::DNSSampling sampling)
    : DatapathStudy{context, Type::dnsSymptoms, sampling.count},
      trapSample_{sampling.decision},
      intervalBeforeTrap_{milliseconds(dnsTunables().dns_symptoms_duration_between_samples_before_trap())},
      intervalAfterTrap_{milliseconds(dnsTunables().dns_symptoms_duration_between_samples_after_trap())},
      isCriticalAppInUse_{notification.flag("DPSN_callviewCallInProgress")},
      probes_{std::make_shared<NetworkProbes>(trapSample_, sampleCount_)} {}

void DNSStudy::take(Message notice) {
  // Once set, these flags stay set. They are read before the notice is moved to the base class.
  hasStallNotification_ |= notice.is("DPSN") && isSymptom(notice, StallSymptom::datapathStall);
  hasSlowWiFiNotification_ |= notice.is("RSTTELEMSWFN");
  DatapathStudy::take(std::move(notice));
}

void DNSStudy::begin() {
  logger.log("DPS Study triggered by Symptoms DPS trigger");
  isDNSConfigurationValid_ = DNSConfiguration::current().summarize(statistics());
  triggerPeerDiscovery();
}

TimeInterval DNSStudy::delayBefore(std::uint64_t sample) const {
  // With a decision value of 5, samples 0 to 4 follow the first interval and those from 5 on the
  // second, while sample 4 is the one that decides.
  return sample < trapSample_ ? intervalBeforeTrap_ : intervalAfterTrap_;
}

void DNSStudy::takeSample(std::uint64_t sample) {
  const bool isDecisionSample = sample == trapSample_ - 1;
  if (isDecisionSample) record_.mark(&StudyTimeStamps::decisionInstance);
  checkLink();
  // Before the decision only even samples send probes, whether or not the interface is primary.
  // Afterwards each sample does, provided that it is primary.
  if (sample < trapSample_ ? sample % 2 == 0 : isWiFiInterfacePrimary()) {
    probes_->triggerDiagnosticPing(sample, context_.captiveServer.address());
    probes_->fetchSymptomsScores(sample);
  }
  // Without counters there is neither channel information nor a snapshot, but the decision below
  // is still made.
  if (auto* counters = addCounterSample()) {
    addChannelInfo(*counters);
    if (sample == snapshotSample || isDecisionSample) {
      // Unlike ||, this operator also takes the snapshot and runs the check when the suspicion
      // already stands.
      isFennelActivitySuspected_ |= checkFennelActivity(takeSnapshot(sample), statistics());
    }
  }
  if (isDecisionSample) decide();
}

void DNSStudy::decide() {
  auto recovery = SymptomsDnsRecovery::None;
  // An objection rules out any recovery, and its reason goes into the statistics in place of a
  // recommendation.
  if (const auto objection = checkPreconditions()) {
    statistics().set("RSTTELEMRSSDS_suppressedReason", *objection);
  } else {
    // Uses the results as they are now, without the patience that conclude() grants to late ones.
    const auto [pings, scores] = probes_->tallies();
    recovery =
        context_.quickRecovery.recommendSymptomsDpsRecovery({.isCriticalAppInUse = isCriticalAppInUse_,
                                                             .areConditionsPoor = scores.areConditionsPoor(),
                                                             .averageCCA = averageCCA(),
                                                             .isFennelActivitySuspected = isFennelActivitySuspected_,
                                                             .isGatewayReachable = pings.isGatewayReachable()},
                                                            statistics());
  }
  logger.log("Persisting after DNS symptoms recovery decision");
  // Comes before the cure, so that the state has been handed over for keeping even if the process
  // ends soon after the reset. It also happens when nothing is to be cured.
  context_.persist();

  if (recovery == SymptomsDnsRecovery::Reassoc) {
    logger.log("PeerDiagnostics: Triggering Reassoc for symptoms-dps");
    cure(StudyAction::dnsReassociation, "ReassociateOnDNSSymptoms");
  } else if (recovery == SymptomsDnsRecovery::Reset) {
    logger.log("PeerDiagnostics: Triggering Trap for symptoms-dps");
    cure(StudyAction::dnsReset, "TrapOnDNSSymptoms");
  } else {
    logger.log("PeerDiagnostics: No Recovery Action recommended for symptoms-dps");
  }
}

std::optional<SymptomsDnsSuppression> DNSStudy::checkPreconditions() const {
  using enum SymptomsDnsSuppression;
  const bool isCaptive = isWiFiNetworkCaptive();
  logger.log("DNS Symptoms pre-decision check:: Associated:{} Primary:{} isCaptive:{} isValidDnsConfig:{}",
             isAssociatedThroughout_, isPrimaryThroughout_, isCaptive, isDNSConfigurationValid_);
  // The first objection in this order is the one reported: a link that was lost and is captive too
  // counts as disassociated. The log line above shows all four values.
  if (!isAssociatedThroughout_) return kSymptomsDnsWiFiDisassociatedDuringStudy;
  if (!isPrimaryThroughout_) return kSymptomsDnsWiFiInterfaceNotPrimary;
  if (!isDNSConfigurationValid_) return kSymptomsDnsServerConfigurationInvalid;
  if (isCaptive) return kSymptomsDnsWiFiNetworkIsCaptive;
  return std::nullopt;
}

/// Only the time that other networks (OBSS) and interference take counts, and not the link's own traffic.
std::uint32_t DNSStudy::averageCCA() const {
  const auto samples = report_.list("DPSR_dpsCounterSamples");
  // The sum has 64 bits, so many samples cannot overflow it, and the division drops the fraction:
  // samples of 30 + 5 and 20 + 10 give 65 / 2 = 32. Without samples the average is 0.
  std::uint64_t sum = 0;
  for (std::size_t instance = 0; const auto& sample : samples) {
    const auto& peer = sample.sub("DPSCS_peerStats");
    logger.log("AvgCCAComputation: instance:{} obssCCA:{} interferenceCCA:{}", instance++, peer.u32("NWAPS_obssCCA"),
               peer.u32("NWAPS_interferenceCCA"));
    sum += peer.u32("NWAPS_obssCCA") + peer.u32("NWAPS_interferenceCCA");
  }
  const auto average = samples.empty() ? 0 : static_cast<std::uint32_t>(sum / samples.size());
  logger.log("AvgCCAComputation: result:{} sumCCA:{} count:{}", average, sum, samples.size());
  return average;
}

// The tallies now include the probes sent after the decision, so the report can differ from what
// decide() has seen.
void DNSStudy::conclude() {
  DatapathStudy::conclude();
  // With the default tunables the report is due at the last sample, whose probes are still out.
  const auto [pings, scores] = probes_->tallies(/*patience=*/5s);
  pings.summarize(statistics());
  scores.summarize(statistics());
}

void DNSStudy::completeReport() {
  // Set only now, since take() may raise the flags up to the end of the study, and before the base
  // class completes the report.
  statistics().set("RSTTELEMRSSDS_dpsNotificationReceivedDuringStudy", hasStallNotification_);
  statistics().set("RSTTELEMRSSDS_slowWiFiNotificationReceivedDuringStudy", hasSlowWiFiNotification_);
  DatapathStudy::completeReport();
}

void DNSStudy::sendEvent() const { transformAndSubmitDNSMessageToEM(report_, {}, record_.timeStamps()); }

}  // namespace radiostatd
