/*
 * Collects link quality samples and joins them at the end with the latest slow notice and USB
 * event. A failed sample may lead to a rescan of the channels and one retry. The first error stays
 * in pendingError_ until a retry succeeds or the link turns out to be one that need not give the
 * value, and samplingError() hands it on. Notices wait in members of their own until
 * completeReport().
 */
#include "radiostatd/Studies/SlowWiFiStudy.h"

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Events/StudyEvents.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {

SlowWiFiStudy::SlowWiFiStudy(StudyContext& context)
    : Study{context, "SWFR", RecommendationPreferences::sharedObject().slow_wifi_interrogation_sample_count(),
            RecommendationPreferences::sharedObject().slow_wifi_report_sent_after()},
      interval_{milliseconds(RecommendationPreferences::sharedObject().slow_wifi_duration_between_samples())} {
  report_.set("SWFR_timestamp", getTelemTimestamp());
}

void SlowWiFiStudy::take(Message notice) {
  if (notice.is("RSTTELEMSWFN")) {
    logger.log("Adding _swfnToAppend");
    slowNotice_ = std::move(notice);
    // Each notice replaces the one before, so this is the arrival time of the latest.
    slowNotice_.set("RSTTELEMSWFN_timestamp", getTelemTimestamp());
  } else if (notice.is("USBEN")) {
    usbEvent_ = std::move(notice);
  } else if (notice.is("DPSN")) {
    logger.logDebug("Got Stall Notification when slowWiFiStudyInProgress, exiting");
  }
}

void SlowWiFiStudy::begin() {
  logger.logInfo("Got Slow WiFi Notification when not currently in study, kicking off Study");
  startPeerDiagnostics(PeerDiagnosticsType::slowWiFi);
}

void SlowWiFiStudy::takeSample(std::uint64_t /*sample*/) {
  auto [sample, error] = context_.messages.newSample("RSTTELEMLQM");
  // Asked whether or not the sample failed. A forced failure brings no error of its own, so it
  // leaves pendingError_ alone and goes on to the rescan.
  const bool isFailureForced = context_.messages.takeForcedStudyError();
  if (!error && !isFailureForced) return addSample(*std::move(sample));

  if (error) logger.logError("Failed to find Slow WiFi values properly populated, err: {}", *error);
  if (!pendingError_) pendingError_ = error;
  if (error == RSError{ErrorCode::txOutputBelowExpectedMissing}) {
    if (const auto interface = context_.radio.wrapper(); interface && interface->isAXAssociation()) {
      logger.log("An 802.11ax association need not report its transmit output");
      // No rescan or retry follows: the report does without this sample, and no error stays
      // pending.
      return pendingError_.reset();
    }
  }
  // If this gives false there is no retry, and an error noted above stays pending.
  if (context_.messages.rescanChannels(Populator::Asker::studyOrCommand)) retrySample();
  logger.log("Rescan Attempt Complete");
}

void SlowWiFiStudy::retrySample() {
  auto [sample, error] = context_.messages.newSample("RSTTELEMLQM");
  if (error) {
    logger.logFault("LinkQualitySample error on rescan: {}", *error);
    // Matters only after a forced failure, since a real error of the first try has already filled
    // pendingError_.
    if (!pendingError_) pendingError_ = error;
    return;
  }
  pendingError_.reset();
  addSample(*std::move(sample));
}

void SlowWiFiStudy::addSample(Message sample) {
  logger.log("Adding linkQualSample");
  sample.set("RSTTELEMLQM_timestamp", getTelemTimestamp());
  report_.append("SWFR_linkQualSamples", std::move(sample));
}

void SlowWiFiStudy::completeReport() {
  logger.log("slow_wifi_report_sent_after expired");
  logger.log("Adding cached SWFR_slowNotice");
  // If no notice has come, this is the message without values that slowNotice_ starts as.
  report_.set("SWFR_slowNotice", slowNotice_);
  if (usbEvent_) {
    logger.log("Adding cached SWFR_usbEvent: {}", description(*usbEvent_));
    report_.append("SWFR_usbEvents", *usbEvent_);
  }
  logger.log("SlowWiFi Summary! SWFR_linkQualSamples: {} SWFR_slowNotice: {}",
             report_.list("SWFR_linkQualSamples").size(), description(slowNotice_));
}

void SlowWiFiStudy::sendEvent() const {
  logger.log("Sending SWF to transformEngine");
  transformAndSubmitSWMessageToEM(report_);
}

}  // namespace radiostatd
