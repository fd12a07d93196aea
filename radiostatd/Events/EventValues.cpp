#include "radiostatd/Events/EventValues.h"

#include <cmath>

#include "platform/sinks/EventSink.h"

namespace radiostatd {
namespace {

constexpr EventField usbEventFields[] = {
    {"usbAction", "USBEN_usbAction"},
    {"usbTotal", "USBEN_usbTotal"},
    {"timeSinceUSBEvent", "USBEN_durationSinceUSBEventInSeconds"},
    {"isSmartCCADesenseSupported", "USBEN_smartCCADesenseSupported"},
    {"isUSBDeviceVendorMorvane", "USBEN_isVendorMorvane"},
};

constexpr EventField accessPointFields[] = {
    {"APModelName", "RSTTELEMRSAAPI_modelName"},
    {"APModelNumber", "RSTTELEMRSAAPI_modelNumber"},
    {"APManufacturerElement", "RSTTELEMRSAAPI_manufacturerElement"},
};

constexpr EventField linkQualityFields[] = {
    {"ccaValue", "NWAPS_ccaValue"},
    {"rssiValue", "NWAPS_rssiValue"},
    {"snrValue", "NWAPS_snrValue"},
};

Value typedNumber(const Message& record, NumberKey key) {
  switch (key.field().type) {
    case FieldType::boolean:
      return record.flag(key);
    case FieldType::int32:
      return record.i32(key);
    case FieldType::uint32:
      return record.u32(key);
    case FieldType::int64:
      return record.i64(key);
    default:
      return record.u64(key);
  }
}

std::string_view higherSide(auto before, auto after) {
  if (before == after) return sameComparison;
  return before > after ? "BeforeHigher" : "AfterHigher";
}

}  // namespace

bool sendStudyEvent(std::string_view name, std::string_view logName, const Dictionary& additionalInfo,
                    const std::function<bool(Dictionary&)>& addEntries) {
  const bool isSent = eventSink::sendLazy(name, [&]() -> std::optional<Dictionary> {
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

void copyFields(Dictionary& payload, const Message& record, std::span<const EventField> fields) {
  for (const auto& [key, field] : fields) {
    if (field.field().shape() == FieldShape::number) {
      payload.set(key, typedNumber(record, NumberKey{field}));
    } else if (record.has(field)) {
      payload.set(key, record.text(TextKey{field}));
    }
  }
}

void copyUSBEvent(Dictionary& payload, std::span<const Message> usbEvents) {
  if (!usbEvents.empty()) copyFields(payload, usbEvents.back(), usbEventFields);
}

void copyAccessPoint(Dictionary& payload, const Message& epilogue) {
  const auto accessPoints = epilogue.list("DPSE_accessPointInfos");
  payload.set("IsAPInfoPresent", !accessPoints.empty());
  if (!accessPoints.empty()) copyFields(payload, accessPoints.front(), accessPointFields);
}

void copyLinkQuality(Dictionary& payload, const Message& sample) {
  copyFields(payload, sample.sub("DPSCS_peerStats"), linkQualityFields);
}

bool didUserToggleWiFiOff(const Message& report) {
  return std::ranges::any_of(report.list("DPSR_stallNotifications"), [](const Message& notification) {
    return isSymptom(notification, StallSymptom::userToggle);
  });
}

bool wasCallInProgress(const Message& report, StallSymptom symptom) {
  return std::ranges::any_of(report.list("DPSR_stallNotifications"), [&](const Message& notification) {
    return isSymptom(notification, symptom) && notification.flag("DPSN_callviewCallInProgress");
  });
}

bool isSetInAny(std::span<const Message> records, NumberKey flag) {
  return std::ranges::any_of(records, [&](const Message& record) { return record.flag(flag); });
}

bool isSnapshotValid(std::uint64_t timestamp, const StudyTimeStamps& timeStamps) {
  constexpr double oldestInSeconds = 7;
  if (!timeStamps.snapshotInstance) return false;
  const auto taken = std::chrono::duration<double>{timeStamps.snapshotInstance->time_since_epoch()}.count();
  const auto wholeSeconds = timestamp / std::milli::den;
  const auto stamped = static_cast<double>(wholeSeconds);
  return taken > stamped && std::trunc(taken) - stamped <= oldestInSeconds;
}

std::uint64_t secondsBetween(StudyTimeStamps::Moment start, StudyTimeStamps::Moment end) {
  return start && end && *end > *start ? static_cast<std::uint64_t>((*end - *start) / std::chrono::seconds{1}) : 0;
}

double percentOf(std::uint64_t part, std::uint64_t whole) {
  return whole != 0 ? static_cast<double>(part) / static_cast<double>(whole) * 100.0 : 0.0;
}

std::string_view comparisonOf(std::uint64_t before, std::uint64_t after) { return higherSide(before, after); }

std::string_view comparisonOf(double percentBefore, double percentAfter) {
  return higherSide(std::trunc(percentBefore), std::trunc(percentAfter));
}

}  // namespace radiostatd
