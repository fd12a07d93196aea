#pragma once

#include <functional>

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"
#include "radiostatd/Events/StudyTimeStamps.h"
#include "radiostatd/Recovery/Verdicts.h"

/// What the payloads of the studies' events have in common.
namespace radiostatd {

/// Sends `additionalInfo` with what `addEntries` adds to it, unless that gives false. `logName` names the event in the
/// log.
bool sendStudyEvent(std::string_view name, std::string_view logName, const Dictionary& additionalInfo,
                    const std::function<bool(Dictionary& payload)>& addEntries);

/// An entry of a payload that is a field of the report as it stands.
struct EventField {
  std::string_view key;
  AnyKey field;
};

/// A number keeps its type and is zero when the field is not set; a text that is not set is left out.
void copyFields(Dictionary& payload, const Message& record, std::span<const EventField> fields);

/// Copies the fields of the last event, if there is one.
void copyUSBEvent(Dictionary& payload, std::span<const Message> usbEvents);
/// Copies the fields of the first access point of a stall report's epilogue, and says whether there is one.
void copyAccessPoint(Dictionary& payload, const Message& epilogue);
/// Copies the CCA, RSSI and SNR of a counter sample.
void copyLinkQuality(Dictionary& payload, const Message& sample);

bool didUserToggleWiFiOff(const Message& report);
/// Whether a notification of that symptom has come during a call.
bool wasCallInProgress(const Message& report, StallSymptom symptom);
bool isSetInAny(std::span<const Message> records, NumberKey flag);

/// Whether a coexistence snapshot, stamped in milliseconds since 1970, was at most 7 s old when the study took it.
bool isSnapshotValid(std::uint64_t timestamp, const StudyTimeStamps& timeStamps);
/// In whole seconds; 0 when a date is missing, or the clock was set back in between.
std::uint64_t secondsBetween(StudyTimeStamps::Moment start, StudyTimeStamps::Moment end);
/// 0 when `whole` is 0.
double percentOf(std::uint64_t part, std::uint64_t whole);

/// Says which side is higher. Percentages are compared without their fractions.
std::string_view comparisonOf(std::uint64_t before, std::uint64_t after);
std::string_view comparisonOf(double percentBefore, double percentAfter);
inline constexpr std::string_view sameComparison = "Same";

}  // namespace radiostatd
