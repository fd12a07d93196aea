/*
 * Gathers the evidence of a datapath study and assembles its report. Notices go into record_ as
 * they arrive, while counter samples and the snapshot go straight into report_; completeReport()
 * brings the two together. Derived studies call checkLink(), addCounterSample() and takeSnapshot()
 * as they sample, and cure() once they have decided. Notices that come after the series may cause
 * one more sample, which waits in extraSample_ until conclude() appends it.
 */
#include "radiostatd/Studies/DatapathStudy.h"

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Probes/LinkChecks.h"
#include "radiostatd/Probes/TracewiseTests.h"
#include "radiostatd/Recovery/Tunables.h"
#include "radiostatd/Studies/CounterSample.h"

namespace radiostatd {

DatapathStudy::DatapathStudy(StudyContext& context, Type type, std::uint64_t sampleCount)
    : Study{context, "DPSR", sampleCount, RecommendationPreferences::sharedObject().dps_report_sent_after()} {
  logger.logDebug("Got Stall Notification when not currently in study, kicking off DPS Study");
  // The enumerator's number is stored, 0 for a stall and 1 for DNS symptoms, so reordering Type
  // would change what reports say.
  epilogue().set("DPSE_studyType", type);
  context_.quickRecovery.updateTimeSincePreviousTriggerForQuickDps(epilogue().edit("DPSE_qDpsStats"));
  logger.log("_dpsStudyInProgress Start");
  logger.log("DPS: interrogationCount: {}", sampleCount);
}

void DatapathStudy::take(Message notice) {
  if (notice.is("RSTTELEMSWFN")) return logger.logInfo("Got Slow WiFi Notification when dpsStudyInProgress, exiting");
  const bool isStall = notice.is("DPSN");
  // Asked before the next line moves the notice away. Other kinds, such as "USBEN", are recorded
  // but cause no sample.
  const bool wantsSample = isStall || notice.is("DPSAPS") || notice.is("RSTTELEMRSDAAD");
  record_.add(std::move(notice));
  if (!wantsSample) return;
  if (state() != State::collecting) {
    return logger.log("Not adding dpsStatsContainer while _dpsCurrentlyGatheringConsecutiveSamples");
  }
  logger.log("Sampling another dpsStatsContainer");

  // Only the latest extra sample is reported, so a burst of notices needs only one.
  if (isStall) isExtraSampleForStall_ = true;
  // exchange() gives the old value, so the first notice of a burst queues the call and the others
  // find true. The stall flag is set before this, so that the queued call sees it.
  if (!isExtraSampleQueued_.exchange(true)) later(0s, [this] { takeExtraSample(); });
}

void DatapathStudy::takeExtraSample() {
  // Cleared before the sample is taken, so that a notice arriving meanwhile queues another. The
  // state is asked again below, since it may have changed while the call waited.
  isExtraSampleQueued_ = false;
  const bool isForStall = isExtraSampleForStall_.exchange(false);
  if (state() != State::collecting) return;
  auto [sample, error] = context_.messages.newSample("DPSCS");
  if (error) return logger.logError("Got error retrieving DPSCS due to {}", *error);
  sample->set("DPSCS_timestamp", getTelemTimestamp());
  logger.log("Adding dpsStatsContainer while _dpsStudyInProgress");
  extraSample_ = std::move(sample);
  if (isForStall) record_.mark(&StudyTimeStamps::end);
}

void DatapathStudy::checkLink() {
  // With &= a lost link is remembered: the answers true, false, true leave false.
  isAssociatedThroughout_ &= isWiFiAssociatedToNetwork();
  isPrimaryThroughout_ &= isWiFiInterfacePrimary();
}

Message* DatapathStudy::addCounterSample() {
  auto sample = takeCounterSample(context_.messages);
  return sample ? &report_.append("DPSR_dpsCounterSamples", *std::move(sample)) : nullptr;
}

Message DatapathStudy::takeSnapshot(std::uint64_t sample) {
  auto [snapshot, error] = context_.messages.newSample("DPSS");
  if (error) {
    logger.log("error populating DPSR_snapshot");
  } else if (sample == snapshotSample) {
    logger.log("Adding DPSR_snapshot");
    record_.mark(&StudyTimeStamps::snapshotInstance);
    report_.set("DPSR_snapshot", *snapshot);
  }
  return *std::move(snapshot);
}

void DatapathStudy::addChannelInfo(Message& counterSample) {
  context_.radio.populateChannelInfo(counterSample.edit("DPSCS_controllerStats"));
}

void DatapathStudy::cure(StudyAction action, std::string_view reason) {
  const auto interface = context_.radio.wrapper();
  logger.log("Triggering {} on interface:{}", reason, interface ? interface->ifName() : "none");
  const auto order = action == StudyAction::dnsReassociation ? &RSMorvane80211::triggerReassociation
                                                             : &RSMorvane80211::triggerDpsReset;
  // StallStudy asks for a noted quick reset before it orders a slow one, so noting a refused order
  // here would rule the slow one out.
  if (interface && ((*interface).*order)(reason)) return record_.note(action);

  plainLogger.logFault("Failed to initiate {}", reason);
  // Every action but slowReset is refunded to quickRecovery, dnsReassociation included. StallStudy
  // persists before it calls cure(), so the refund has to be saved again.
  if (action == StudyAction::slowReset) {
    context_.slowRecovery.refund();
  } else {
    context_.quickRecovery.refund();
  }
  context_.persist();
}

void DatapathStudy::conclude() {
  logger.log("kSendReportAfterDelay expired");
  if (extraSample_) {
    logger.log("Adding cached DPSR_dpsCounterSamples");
    report_.append("DPSR_dpsCounterSamples", *std::move(extraSample_));
  }
  epilogue().set("DPSE_isAssociatedAtStudyEnd", isWiFiAssociatedToNetwork());
  gatherDiscoveredPeerInfo(epilogue().edit("DPSE_discoveredPeerInfo"));
}

void DatapathStudy::completeReport() {
  // Comes before the summary below, which counts the lists that this fills.
  record_.addTo(report_);
  epilogue().set("DPSE_timestamp", getTelemTimestamp());
  logger.log("DatapathStall Summary! DPSR_stallNotifications: {} DPSR_probeResults: {} DPSR_dpsCounterSamples: {}",
             report_.list("DPSR_stallNotifications").size(), report_.list("DPSR_probeResults").size(),
             report_.list("DPSR_dpsCounterSamples").size());
  logger.log("DPSR_dpsEpiloge: {}", description(epilogue()));
}

}  // namespace radiostatd
