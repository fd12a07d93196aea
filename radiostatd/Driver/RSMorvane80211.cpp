#include "radiostatd/Driver/RSMorvane80211.h"

#include "WlanCtl/Morvane80211RequestTypes.h"
#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/sinks/Reporters.h"
#include "platform/text/Unicode.h"
#include "radiostatd/Driver/DriverAnswers.h"
#include "radiostatd/Driver/FirmwareTrapLog.h"
#include "radiostatd/Driver/InterfaceHandle.h"

namespace radiostatd {

using drvbus::morvane80211_channel;
using drvbus::morvane80211_ctp_legend_query_t;

namespace {

constexpr auto cacheLifetime = 2s;
constexpr std::uint32_t phyMode11AX = 256;
constexpr std::string_view binaryBugType = "221";

// The keys under which the library files the parts of a dump.
constexpr int trapTextKey = 0;
constexpr int trapRecordKey = 1;
constexpr int linkQualityKey = 2;

void writePattern(morvane80211_ctp_legend_query_t::Pattern& to, const LegendQuery::Pattern& from) {
  setFixedFieldText(to.beginsWith, from.beginsWith);
  setFixedFieldText(to.contains, from.contains);
  setFixedFieldText(to.endsWith, from.endsWith);
  setFixedFieldText(to.is, from.is);
}

std::shared_ptr<RSMorvane80211> wrapperOf(std::unique_ptr<InterfaceHandle> handle) {
  return handle ? std::make_shared<RSMorvane80211>(std::move(handle)) : nullptr;
}

}  // namespace

std::shared_ptr<RSMorvane80211> RSMorvane80211::byFindingInterfaceName() {
  return wrapperOf(InterfaceHandle::bindFirstInfrastructureInterface());
}

std::shared_ptr<RSMorvane80211> RSMorvane80211::withInterfaceName(const std::string& name) {
  return wrapperOf(InterfaceHandle::bind(name));
}

RSMorvane80211::RSMorvane80211(std::unique_ptr<InterfaceHandle> handle) : handle_{std::move(handle)} {}
RSMorvane80211::~RSMorvane80211() = default;

const std::string& RSMorvane80211::ifName() const { return handle_->name(); }

std::uint32_t RSMorvane80211::currentPHYMode() {
  Value modes = Dictionary{};
  if (const auto status = handle_->get(MORVANE80211_IOC_PHY_MODE, modes)) {
    logger.logError("Morvane80211Get(MORVANE80211_IOC_PHY_MODE) failed: {}", status);
    return 0;
  }
  const auto active = modes["PHYMODE_ACTIVE"].number<std::uint32_t>();
  if (!active)
    plainLogger.logFault("Failed to find MORVANE80211KEY_PHYMODE_ACTIVE in MORVANE80211_IOC_PHY_MODE dict {}", modes);
  return active.value_or(0);
}

bool RSMorvane80211::isAXAssociation() {
  const bool isAX = currentPHYMode() == phyMode11AX;
  logger.logInfo("PHYMODE is {}MORVANE80211_MODE_11AX", isAX ? "" : "not ");
  return isAX;
}

bool RSMorvane80211::isAssociated() {
  Value bssid = "";
  return handle_->get(MORVANE80211_IOC_BSSID, bssid) == 0 && noteAssociation(bssid);
}

bool RSMorvane80211::everAssociated() {
  if (wasAssociated_) return true;
  Value bssid = "";
  if (const auto status = handle_->get(MORVANE80211_IOC_BSSID, bssid)) {
    logger.logError("Failed to currentBSSID error {}", status);
    return false;
  }
  if (noteAssociation(bssid)) return true;
  plainLogger.logFault("Failed to find MORVANE80211KEY_BSSID in currentBSSID curBSSID {}", bssid);
  return false;
}

bool RSMorvane80211::noteAssociation(const Value& bssid) {
  if (bssid == "") return false;
  wasAssociated_ = true;
  logger.logInfo("everAssociated curBSSID {}", bssid);
  return true;
}

template <class T>
std::optional<T> RSMorvane80211::cached(Cached<T>& cache, std::optional<T> (RSMorvane80211::*query)()) {
  const auto asked = now();
  std::unique_lock lock{cacheMutex_};
  if (cache.queried && asked - *cache.queried <= cacheLifetime) {
    logger.logInfo("Using Cached instead of new query");
    return cache.outcome;
  }
  lock.unlock();
  auto outcome = (this->*query)();
  lock.lock();
  cache = {asked, outcome};
  return outcome;
}

std::optional<morvane80211_channel> RSMorvane80211::currentChannelInfo() {
  return cached(channel_, &RSMorvane80211::queryChannel);
}

std::optional<RSMorvane80211::Network> RSMorvane80211::currentBSSIDandSSID() {
  return cached(network_, &RSMorvane80211::queryNetwork);
}

std::optional<morvane80211_channel> RSMorvane80211::queryChannel() {
  Value answer = Dictionary{};
  const auto status = handle_->get(MORVANE80211_IOC_CHANNEL, answer);
  if (status == 0) {
    return morvane80211_channel{.channel = answer["CHANNEL"].number<std::uint32_t>().value_or(0),
                                .flags = answer["CHANNEL_FLAGS"].number<std::uint32_t>().value_or(0)};
  }
  if (status == errors::poweredOff) {
    logger.log("Failed to call MORVANE80211_IOC_CHANNEL due to EDEVOFF");
  } else {
    plainLogger.logFault("Failed to currentChannelInfo error {}", status);
  }
  return std::nullopt;
}

std::optional<RSMorvane80211::Network> RSMorvane80211::queryNetwork() {
  Value bssid = "";
  Value ssid = ByteString{};
  auto status = handle_->get(MORVANE80211_IOC_BSSID, bssid);
  if (status == 0) status = handle_->get(MORVANE80211_IOC_SSID, ssid);
  if (status != 0) {
    logger.logError("Failed to fetch currentBSSID or SSID with error {}", status);
    return std::nullopt;
  }
  Network network{.bssid = *bssid.get<std::string>()};
  if (const auto name = asText(*ssid.get<ByteString>()); isValidUTF8(name)) network.ssid = name;
  return network;
}

std::string RSMorvane80211::getChipSet() {
  Value version = "";
  if (const auto status = handle_->get(MORVANE80211_IOC_HARDWARE_VERSION, version)) {
    plainLogger.logFault("Failed to get MORVANE80211_IOC_HARDWARE_VERSION error {}", status);
    return "";
  }
  return chipNumberIn(*version.get<std::string>());
}

std::uint32_t RSMorvane80211::getCountertapingService() {
  std::uint32_t service = 0;
  const auto status = callWithRetries([&] { return Morvane80211GetCountertapingService(&service); });
  if (status == 0) return service;
  logger.logError("Failed Morvane80211GetCountertapingService error {}", status);
  return 0;
}

std::optional<Array> RSMorvane80211::getCountertapLegendItemsMatching(const LegendQuery& query) {
  morvane80211_ctp_legend_query_t record{};
  writePattern(record.group, query.group);
  writePattern(record.subgroup, query.subgroup);
  const auto status = handle_->get(MORVANE80211_CTP_LEGEND, mutableBytesOf(record));
  if (status == kernel::messageTooLarge) {
    plainLogger.logFault("Morvane80211Get MORVANE80211_CTP_LEGEND too large, query {} {}", query.group.description(),
                         query.subgroup.description());
  }
  auto items = status == 0 ? legendItemsIn(record) : std::nullopt;
  if (!items) logger.logError("Failed to getCountertapLegendItemsMatching error {}", status);
  return items;
}

bool RSMorvane80211::grabAndSubmitFWTrapInfo() {
  Value dump = Dictionary{};
  if (const auto status = handle_->get(MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP, dump)) {
    logger.logError("Morvane80211Get(MORVANE80211_IOC_TRAP_RUINLOG_MINI_DUMP) failed: {}", status);
    return false;
  }

  bool isTextLost = false;
  if (const auto* text = dump[trapTextKey].get<ByteString>()) {
    isTextLost = !writeFirmwareTrapTextLog(*text);
    logger.logInfo("Did pass human readable to LSSubmitLogToRuinlog() of length({})", text->size());
  } else {
    logger.log("No human readable tag represented in dictionary, skipping.");
  }

  const auto* record = dump[trapRecordKey].get<ByteString>();
  if (!record) {
    logger.log("No binary tag represented in dictionary, skipping.");
    return false;
  }
  const bool isRecordWritten = writeLogForSubmission(binaryBugType, "WiFiFWTrapBinary", *record);
  logger.logInfo("Did pass binary readable to LSSubmitBinaryToRuinlog() of length({})", record->size());
  return isRecordWritten && !isTextLost;
}

bool RSMorvane80211::grabAndSubmitLqmMetrics() {
  Value dump = Dictionary{};
  if (const auto status = handle_->get(MORVANE80211_IOC_LQM_METRICS_RUINLOG_DATA, dump)) {
    logger.logError("Morvane80211Get(MORVANE80211_IOC_LQM_METRICS_RUINLOG_DATA) failed: {}", status);
    return false;
  }
  const auto* block = dump[linkQualityKey].get<ByteString>();
  if (!block) logger.log("No LQM binary tag represented in dictionary, skipping.");
  return block && submitLqmMetrics(*block);
}

bool RSMorvane80211::submitLqmMetrics(ByteView block) {
  logger.log("LSSubmitLqmMetricsTLVBlockToRuinlog() length({})", block.size());
  return writeLogForSubmission(binaryBugType, "WiFiLQMMetrics", block);
}

bool RSMorvane80211::triggerDpsReset(std::string_view reason) {
  const auto status = handle_->set(MORVANE80211_IOC_RESET_CHIP, Dictionary{{"CHIP_RESET_TRIGGER", reason}});
  if (status == 0) return true;
  logger.logError("Morvane80211Set(MORVANE80211_IOC_RESET_CHIP) failed: {}", status);
  plainLogger.logFault("Failed to triggerDpsReset: {}, err {}", reason, status);
  return false;
}

bool RSMorvane80211::triggerReassociation(std::string_view reason) {
  const auto status =
      handle_->set(MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE, Dictionary{{"REASSOC_LS_TRIGGER", reason}});
  if (status == 0) return true;
  logger.logError("Morvane80211Set(MORVANE80211_IOC_REASSOCIATE_WITH_LOGSNARE) failed: {}", status);
  plainLogger.logFault("Failed to triggerReassociation: {}, err {}", reason, status);
  return false;
}

}  // namespace radiostatd
