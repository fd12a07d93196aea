#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/text/Unicode.h"

namespace wlanctl {
namespace {

using namespace fields;
using platform::isValidUTF8;

/// Clients get this status for a text that is not UTF-8, because no text value can be made of it.
constexpr std::int32_t badTextStatus = kM11NoMemoryErr;

void logUnparsed(std::string_view what, std::int32_t status) {
  logger.logError("_eventRead Unable to parse event: {} error ({})", what, Morvane80211ErrToStr(status));
}

void dispatchLeakyStatistics(const Event& event) {
  constexpr std::size_t length = 120;
  static constexpr Field table[] = {
      {0, i32, "LEAKY_AP_STATS_VER"},
      {8, ssid.countedAt(4), "LEAKY_AP_SSID"},
      {40, mac, "LEAKY_AP_BSSID"},
      {48, data(72), "LEAKY_AP_LEARNED_DATA"},
  };
  if (event.payload.size() != length) return logUnparsed("leaky ap stats", kM11ParamErr);
  event.deliver(0, readFields(event.payload, table));
}

void dispatchNearbyLogTrigger(const Event& event) {
  constexpr std::size_t nameOffset = 12, nameRoom = 64;
  static constexpr Field table[] = {
      {0, i32, "NEARBY_LOG_TRIGER_VER"}, {4, i16, "NEARBY_LOG_TRIGER_UNIQUE_ID"}, {6, mac, "BSSID"}};
  if (event.payload.size() != nameOffset + nameRoom) return logUnparsed("P2P Log Trigger", kM11ParamErr);
  const auto fileName = RecordReader{event.payload}.text(nameOffset, nameRoom);
  if (!isValidUTF8(fileName)) return logUnparsed("P2P Log Trigger", badTextStatus);

  Dictionary trigger{{"FENNEL_DATA_EVENT_TYPE", "NEARBY_LOG_TRIGER"}, {"NEARBY_LOG_TRIGER_FILE_NAME_KEY", fileName}};
  readFields(event.payload, table, trigger);
  event.deliver(0, std::move(trigger));
}

constexpr Field stallFields[] = {
    {0, i32, "DPS_AC"}, {4, boolean32, "DPS_SYMPTOMS_TRIGGER"}, {8, i32, "DPS_CCA"}, {16, i64, "DPS_TIMESTAMP"}};
constexpr Field slowWiFiFields[] = {
    {8, i32, "SLOWWIFI_ACTION_STAGE"}, {12, i32, "SLOWWIFI_ACTION_TYPE"}, {16, i32, "SLOWWIFI_ACTION_REASON"}};
constexpr Field criticalTrafficFields[] = {{0, boolean, "CRITICAL_TRAFFIC_STATE"},
                                           {1, boolean, "NON_CRITICAL_TRAFFIC_STATE"}};

void dispatchServiceSoftError(const Event& event) {
  constexpr const char* function = "_dispatchFennelServiceRegSoftError";
  logger.log("_eventRead:{} Processing FENNEL SoftError ServiceReg Event", __LINE__);
  WlcLog("%s:%d Processing _dispatchFennelServiceRegSoftError\n", function, __LINE__);
  const auto record = platform::loadPrefix<drvbus::morvane80211_fennel_service_reg_soft_error_event>(event.payload);
  if (!record) return WlcLog("%s:%d Invalid event data args !\n", function, __LINE__);
  const auto nameLength = record->serviceNameLen;
  if (nameLength >= record->serviceName.size())
    return WlcLog("%s: serviceName length is invalid:%u\n", function, nameLength);

  Dictionary error{{"FENNEL_SOFT_ERROR_ANOMALY_MAP", static_cast<std::int32_t>(record->anomalyBitmap)}};
  if (nameLength != 0) {
    const std::string name{platform::asText(ByteView{record->serviceName}.first(nameLength))};
    WlcLog("%s: serviceName length(%u), serviceName:(%s)\n", function, nameLength, name.c_str());
    if (!isValidUTF8(name)) return WlcLog("%s: Failed to create serviceNameRef\n", function);
    error.set("FENNEL_SOFT_ERROR_SERVICE_NAME", name);
  }
  event.deliver(0, std::move(error));
}

constexpr Field coexistenceFields[] = {
    {0, i32, "BTC_STATS_HYBRID_CNT"}, {4, i32, "BTC_STATS_TDD_CNT"},       {8, i32, "BTC_STATS_TOT_DUR_MS"},
    {12, i32, "BTC_STATS_BT_DUR_MS"}, {16, i32, "BTC_STATS_PARALLEL_CNT"},
};

void dispatchProblemReportTrigger(const Event& event) {
  const RecordReader record{event.payload};
  const auto reason = record.text(4, 256);
  const bool isASCII = std::ranges::all_of(reason, [](unsigned char character) { return character < 0x80; });
  if (!isASCII) return;
  event.deliver(
      0, Dictionary{{"DRIVER_BUGDROP_Reason", record.at<std::int32_t>(0)}, {"DRIVER_BUGDROP_Reason_String", reason}});
}

void dispatchPeerCountryCode(const Event& event) {
  const RecordReader record{event.payload};
  const auto country = record.text(4, 4);
  logger.log("_dispatchP2PCountryCodeChange: CountryCode : {} ", country);
  Dictionary change{{"P2P_CC_VERSION", record.at<std::int32_t>(0)}};
  if (!isValidUTF8(country)) return event.deliver(badTextStatus, std::move(change));
  change.set("P2P_CC_COUNTRY", country);
  change.set("P2P_CC_FLAGS", record.at<std::int32_t>(8));
  event.deliver(0, std::move(change));
}

constexpr Decoder diagnosticDecoderTable[] = {
    {.code = drvbus::Event::leakyAPStatistics, .dispatch = dispatchLeakyStatistics},
    {.code = drvbus::Event::fennelNearbyLogTrigger, .dispatch = dispatchNearbyLogTrigger},
    {.code = drvbus::Event::dataPathStall, .record{24, stallFields}, .subject = "_dispatchDPS:DPS notification"},
    {.code = drvbus::Event::slowWiFi,
     .record{24, slowWiFiFields},
     .subject = "_dispatchSlowWiFi:SlowWiFi notification"},
    {.code = drvbus::Event::fennelServiceSoftError, .dispatch = dispatchServiceSoftError},
    {.code = drvbus::Event::criticalTraffic,
     .record{2, criticalTrafficFields},
     .subject = "_dispatchTrafficInfoEvent:Traffic Info event"},
    {.code = drvbus::Event::bluetoothCoexistenceStatistics, .record{20, coexistenceFields}},
    {.code = drvbus::Event::problemReportTrigger, .dispatch = dispatchProblemReportTrigger, .record{260}},
    {.code = drvbus::Event::peerCountryCode, .dispatch = dispatchPeerCountryCode, .shortest = 12},
};

}  // namespace

std::span<const Decoder> diagnosticDecoders() { return diagnosticDecoderTable; }

}  // namespace wlanctl
