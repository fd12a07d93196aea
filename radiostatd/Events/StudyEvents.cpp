/*
 * Sends one analytics event for each kind of study report. The three public functions differ only
 * in the event's name and in who fills the payload; sendStudyEvent does the rest, handing the sink
 * a builder that the sink calls if it wants the event. The DNS and slow-Wi-Fi builders answer true
 * in every case, so only a stall report can be turned down for its content.
 */
#include "radiostatd/Events/StudyEvents.h"

#include "platform/sinks/EventSink.h"
#include "radiostatd/Events/DNSEvent.h"
#include "radiostatd/Events/SlowWiFiEvent.h"
#include "radiostatd/Events/StallEvent.h"

namespace radiostatd {
namespace {

/// `addEntries` gives false when there is to be no event.
bool sendStudyEvent(std::string_view name, std::string_view logName, const Dictionary& additionalInfo,
                    const std::function<bool(Dictionary&)>& addEntries) {
  // The builder refers to the caller's arguments, so it has to run before sendLazy returns. When
  // it gives none, the log shows two errors: the abort and then the failed sending.
  const bool isSent = eventSink::sendLazy(name, [&]() -> std::optional<Dictionary> {
    // A copy, since the caller's dictionary is const. Entries added later replace those with the
    // same key.
    auto payload = additionalInfo;
    if (!addEntries(payload)) {
      logger.logError("Submitting {} metric (EM) aborted due to validation Error", logName);
      return std::nullopt;
    }
    logger.logInfo("{} metricDict fieldCount: {}", logName, payload.size());
    return payload;
  });
  if (isSent) {
    logger.logInfo("Submitted {} metric (EM)", logName);
  } else {
    logger.logError("Failed sending {} metric (EM)", logName);
  }
  return isSent;
}

}  // namespace

bool transformAndSubmitDPSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps) {
  return sendStudyEvent(stallEventName, "DPS", additionalInfo,
                        [&](Dictionary& payload) { return addStallEvent(payload, report, timeStamps); });
}

bool transformAndSubmitDNSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps) {
  return sendStudyEvent(dnsEventName, "DNS", additionalInfo, [&](Dictionary& payload) {
    addDNSEvent(payload, report, timeStamps);
    return true;
  });
}

bool transformAndSubmitSWMessageToEM(const Message& report, const Dictionary& additionalInfo) {
  return sendStudyEvent(slowWiFiEventName, "SW", additionalInfo, [&](Dictionary& payload) {
    addSlowWiFiEvent(payload, report);
    return true;
  });
}

}  // namespace radiostatd
