#include <ranges>

#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Join/OwnNetwork.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanParameters.h"
#include "WlanCtl/WlanCtlAPI/Set/SetRule.h"
#include "platform/text/Unicode.h"

// This file holds the rules for the station's modes, its work while the host sleeps, link quality monitoring (LQM) and
// recovery.
namespace wlanctl {
namespace {

using namespace fields;
using namespace setFlags;

/// Works like `writeFields`, but truncates a list that exceeds its capacity.
bool writeCuttingLists(RecordWriter record, Fields table, Dictionary from) {
  for (const auto& field : table) {
    auto* value = from.find(field.key);
    auto* list = value != nullptr ? value->get<Array>() : nullptr;
    if (list != nullptr && list->size() > field.kind.capacity) list->resize(field.kind.capacity);
  }
  return writeFields(record, table, from);
}

/// Returns the valid SSIDs, up to the list's capacity.
Array usableOffloadSSIDs(const Array& given) {
  Array usable;
  for (std::size_t index = 0; index < given.size() && usable.size() < offloadSSIDList.capacity; ++index) {
    const auto* name = given[index].get<ByteString>();
    if (const auto length = name != nullptr ? name->size() : 0; length == 0 || length > longestSSID) {
      logger.log("_getOffloadScanParams(): Index[{:3}], Invalid SSID length[{}] ... skipping", index, length);
    } else {
      usable.emplace_back(*name);
    }
  }
  return usable;
}

std::int32_t fillOffloadScan(SetCall& call) {
  auto parameters = call.dictionary();
  if (const auto* names = parameters["SSID_LIST"].get<Array>()) parameters.set("SSID_LIST", usableOffloadSSIDs(*names));
  return require(writeCuttingLists(call.record(), offloadScan.fields, std::move(parameters)));
}

std::int32_t fillBackgroundScan(SetCall& call) {
  const auto parameters = ScanParameters::fromDictionary(call.dictionary(), call.handle.binding()->capabilities);
  const auto record = parameters ? parameters->singleRecord() : std::nullopt;
  if (record) call.bytes.append(platform::bytesOf(*record));
  return require(record.has_value());
}

/// An RSSI level that is not a number is written as 0, but a null level is refused.
std::int32_t fillLinkQualityConfiguration(SetCall& call) {
  constexpr std::size_t mostLevels = 7;
  const auto* levels = call.object()["LQM_RSSI_LEVELS"].get<Array>();
  return require(levels != nullptr && std::ranges::none_of(*levels | std::views::take(mostLevels), &Value::isNull) &&
                 writeCuttingLists(call.record(), lqmConfig.fields, call.dictionary()));
}

constexpr Field leakySSIDFields[] = {{8, text(32).countedAt(4), "LEAKY_AP_SSID"}};

std::int32_t fillLeakyAccessPoints(SetCall& call) {
  constexpr std::uint32_t version = 2;
  constexpr std::size_t countOffset = 40, firstEntry = 44, entrySize = 120, mostEntries = 10;
  const auto& learned = call.object()["LEAKY_AP_LEARNED_DATA_ARRAY"];
  if (call.object()["LEAKY_AP_SSID"] == Value{""}) return kM11ParamErr;
  if (!learned.isNull() && learned.get<Array>() == nullptr) return kM11ParamErr;

  const auto accessPoints = entriesOf(learned);
  const auto count = std::min(accessPoints.size(), mostEntries);
  call.record().put<std::uint32_t>(0, version);
  call.record().put<std::uint32_t>(countOffset, count);
  for (std::size_t index = 0; index < count; ++index) {
    const auto entry = call.record().bytes(firstEntry + index * entrySize, entrySize);
    const auto& accessPoint = accessPoints[index];
    if (const auto status = writeMACText(entry, 40, accessPoint["LEAKY_AP_BSSID"])) return status;
    if (!writeValue(entry, 48, data(72), accessPoint["LEAKY_AP_LEARNED_DATA"])) return kM11ParamErr;
  }
  return 0;
}

/// The reason fills the record after its version, without a closing zero when it is that long. The driver takes one
/// byte for each character, so those beyond ASCII become question marks. Without a value the reason is empty.
bool writeReason(SetCall& call, const char* key) {
  constexpr std::size_t offset = 4;
  constexpr std::uint8_t firstContinuationByte = 0x80, firstLeadByte = 0xC0;
  if (call.value == nullptr) return true;
  const auto* reason = call.object()[key].get<std::string>();
  if (reason == nullptr || offset + platform::utf16Length(*reason) > call.written().size()) return false;

  for (auto at = offset; const std::uint8_t byte : platform::repairedUTF8(*reason)) {
    if (byte < firstContinuationByte) call.record().put<std::uint8_t>(at++, byte);
    if (byte >= firstLeadByte) call.record().put<char>(at++, '?');
  }
  return true;
}

std::int32_t fillResetReason(SetCall& call) { return require(writeReason(call, "CHIP_RESET_TRIGGER")); }

std::int32_t fillReassociationReason(SetCall& call) {
  constexpr const char* key = "REASSOC_LS_TRIGGER";
  logger.log("{}:{} Processing MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE", setFunctionName, __LINE__);
  if (writeReason(call, key)) return 0;
  logger.log("MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE: Validation failed... triggerString:{}", call.object()[key]);
  return kM11ParamErr;
}

std::int32_t logReassociation(SetCall&) {
  logger.log("{}: Processed MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE Ioctl error:0", setFunctionName);
  return 0;
}

/// A null value stops the mode.
std::int32_t changeAPMode(SetCall& call) {
  if (call.value != nullptr) {
    const auto* parameters = call.object().get<Dictionary>();
    return parameters != nullptr ? startAPMode(call.handle, *parameters, call.type) : kM11ParamErr;
  }
  call.word = drvbus::morvane80211_apmode_data::stop;
  return call.send();
}

constexpr SetRule stationRuleTable[] = {
    {.type = MORVANE80211_IOC_IBSS_MODE, .takes = Takes::anything, .flags = sendsItself, .fill = changeAPMode},
    {.type = MORVANE80211_IOC_HOST_AP_MODE, .takes = Takes::anything, .flags = sendsItself, .fill = changeAPMode},
    {.type = MORVANE80211_IOC_BACKGROUND_SCAN,
     .takes = Takes::dictionary,
     .flags = needsSize,
     .fill = fillBackgroundScan},
    {.type = MORVANE80211_IOC_WOW_PARAMETERS, .takes = Takes::dictionary, .record = wakeParameters, .flags = quiet},
    {.type = MORVANE80211_IOC_OFFLOAD_SCAN,
     .takes = Takes::dictionary,
     .record{offloadScan.length},
     .flags = quiet,
     .fill = fillOffloadScan},
    {.type = MORVANE80211_IOC_RESET_CHIP,
     .takes = Takes::anything,
     .record{132},
     .flags = quiet,
     .fill = fillResetReason},
    {.type = MORVANE80211_IOC_LEAKY_AP_SSID_STATS,
     .takes = Takes::dictionary,
     .record{1244, leakySSIDFields},
     .fill = fillLeakyAccessPoints},
    {.type = MORVANE80211_IOC_LQM_CONFIG,
     .takes = Takes::dictionary,
     .record{lqmConfig.length},
     .fill = fillLinkQualityConfiguration},
    {.type = MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE,
     .takes = Takes::anything,
     .record{68},
     .flags = quiet,
     .fill = fillReassociationReason,
     .finish = logReassociation},
};

}  // namespace

SetRules stationRules() { return stationRuleTable; }

}  // namespace wlanctl
