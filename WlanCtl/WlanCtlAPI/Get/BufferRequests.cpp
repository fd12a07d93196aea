#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"
#include "WlanCtl/WlanCtlAPI/Get/WordRequests.h"
#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/drvbus/FennelRecords.h"

// This file answers the types whose result goes into the caller's memory: as a word, a double or the driver's record
// itself.
namespace wlanctl {
namespace {

using namespace fields;

constexpr std::size_t wordSize = sizeof(std::int32_t);

std::int32_t getWord(const Query& query) {
  if (query.size != wordSize) return kM11ParamErr;
  const auto reply = query.send();
  if (reply.error == 0) RecordWriter{query.buffer()}.put<std::int32_t>(0, reply.value);
  return mappedStatus(reply.error);
}

constexpr Field syncEnabled[] = {{MEMBER(drvbus::morvane80211_fennel_sync_enabled, enabled), wholeValue}};
constexpr Field strategy[] = {{MEMBER(drvbus::morvane80211_fennel_strategy, param), wholeValue}};

struct WordInRecord {
  std::int32_t type;
  RecordLayout record;
  Fill fill = Fill::zeroed;
  bool mayBeLarger = false;  ///< The caller's memory may be larger than a word.
};
constexpr WordInRecord wordsInRecords[] = {
    {.type = MORVANE80211_IOC_TXPOWER, .record = transmitPower},
    {.type = MORVANE80211_IOC_FENNEL_SYNC_ENABLED,
     .record{sizeof(drvbus::morvane80211_fennel_sync_enabled), syncEnabled}},
    {.type = MORVANE80211_IOC_FENNEL_STRATEGY, .record{sizeof(drvbus::morvane80211_fennel_strategy), strategy}},
    {.type = MORVANE80211_IOC_DESENSE_LEVEL, .record = singleWord, .mayBeLarger = true},
    {.type = MORVANE80211_IOC_TX_NSS, .record = singleWord, .mayBeLarger = true},
    {.type = MORVANE80211_IOC_FENNEL_OPER_MODE, .record = fennelMode},
    {.type = MORVANE80211_IOC_FENNEL_SECONDARY_MASTER_CHANNEL, .record = fennelChannel, .fill = Fill::versioned},
    {.type = MORVANE80211_IOC_FENNEL_COMMON_CHANNEL, .record = fennelChannel, .fill = Fill::versioned},
};

/// Fetches `record` and copies `count` bytes of it to the caller, whose memory is known to have room for them.
std::int32_t getPart(const Query& query, ByteString record, std::size_t offset, std::size_t count) {
  if (const auto status = query.fetch(record)) return status;
  platform::copyPrefix(query.buffer(), RecordReader{record}.bytes(offset, count));
  return 0;
}

std::int32_t getWordInRecord(const Query& query, const WordInRecord& row) {
  if (row.mayBeLarger ? query.size < wordSize : query.size != wordSize) return kM11NotSupportedErr;
  return getPart(query, makeRecord(row.record.length, row.fill), row.record.fields.front().offset, wordSize);
}

enum RecordRule : unsigned {
  zeroVersion = 0,
  zeroAll = 1 << 0,
  mayBeLarger = 1 << 1,  ///< The caller's buffer may be larger than the record.
  sendBack = 1 << 2,     ///< The answer is sent back to the driver as a set, whose result is ignored.
};
struct CallersRecord {
  std::int32_t type;
  std::uint32_t length;
  unsigned rules;
};
constexpr CallersRecord callersRecords[] = {
    {.type = MORVANE80211_IOC_LINK_CHANGED_EVENT_DATA, .length = 32, .rules = zeroVersion},
    {.type = MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION,
     .length = sizeof(drvbus::morvane80211_fennel_peer_traffic_registration),
     .rules = zeroVersion},
    {.type = MORVANE80211_IOC_FENNEL_TANDEM_DIAGNOSTICS, .length = 80, .rules = zeroVersion},
    {.type = MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS, .length = vidcastStatisticsLength, .rules = zeroVersion},
    {.type = MORVANE80211_IOC_FENNEL_STATISTICS, .length = sizeof(FennelStatistics), .rules = zeroVersion | sendBack},
    {.type = MORVANE80211_IOC_FENNEL_LOW_LATENCY_STATISTICS,
     .length = sizeof(drvbus::morvane80211_fennel_low_latency_statistics),
     .rules = zeroVersion | sendBack},
    {.type = MORVANE80211_IOC_FENNEL_PEER_DATABASE, .length = fennelPeerDatabaseLength, .rules = zeroAll},
    {.type = MORVANE80211_IOC_LAST_ASSOC_HISTORY, .length = associationHistoryLength, .rules = zeroAll},
    {.type = MORVANE80211_IOC_CHIP_POWER_RANGE, .length = 52, .rules = zeroAll | mayBeLarger},
    {.type = MORVANE80211_IOC_HW_ADDR, .length = 12, .rules = zeroAll | mayBeLarger},
};

std::int32_t getCallersRecord(const Query& query, const CallersRecord& row) {
  if ((row.rules & mayBeLarger) != 0 ? query.size < row.length : query.size != row.length) return kM11ParamErr;
  const auto record = query.buffer().first(row.length);
  std::ranges::fill((row.rules & zeroAll) != 0 ? record : record.first(wordSize), 0);
  if (const auto status = query.fetch(record)) return status;
  if ((row.rules & sendBack) != 0) transact(query.handle, query.binding, Direction::set, Request{query.type}, record);
  return 0;
}

std::int32_t getLastBroadcastScanTime(const Query& query) {
  if (query.size != sizeof(double)) return kM11NotSupportedErr;
  struct {
    std::uint32_t version = 1, seconds = 0, nanoseconds = 0;
  } time;
  if (const auto status = query.fetch(platform::mutableBytesOf(time))) return status;
  RecordWriter{query.buffer()}.put<double>(0, time.seconds + time.nanoseconds / 1e9);
  return 0;
}

std::int32_t getBeaconInfo(const Query& query) {
  constexpr std::size_t recordLength = 1032;
  constexpr std::size_t givenLength = 1024;
  if (query.size < givenLength) return kM11ParamErr;
  return getPart(query, makeRecord(recordLength, Fill::zeroed), 0, givenLength);
}

/// The driver answers with one byte, which the caller gets as a word. The word is 0 after a failure.
std::int32_t getNANEnabled(const Query& query) {
  if (query.size < wordSize) return kM11ParamErr;
  std::uint8_t isEnabled = 0;
  const auto error = query.send(platform::mutableBytesOf(isEnabled)).error;
  RecordWriter{query.buffer()}.put<std::int32_t>(0, error == 0 ? isEnabled : 0);
  return error;
}

/// The caller's buffer holds the query and receives the answer.
std::int32_t getLegend(const Query& query) {
  constexpr std::size_t length = sizeof(drvbus::morvane80211_ctp_legend_query_t);
  if (query.size != length) {
    logger.logError(
        "MORVANE80211_CTP_LEGEND::Morvane80211GetWithIOCTL({}) bad valLen {} compared to sizeof "
        "morvane80211_ctp_legend_query_t {}",
        __LINE__, query.size, length);
    return kM11ParamErr;
  }
  const auto reply = query.send(query.buffer());
  if (reply.error != 0 || reply.value == 0) return mappedStatus(reply.error);
  logger.logError("MORVANE80211_CTP_LEGEND::Morvane80211GetWithIOCTL({}) Command returned error, exiting", __LINE__);
  return kM11NoMemoryErr;
}

}  // namespace

std::optional<std::int32_t> getIntoBuffer(Query& query) {
  if (isOneOf(query.type, copiedWordRequests) || isOneOf(query.type, otherWordRequests)) return getWord(query);
  if (const auto* row = rowFor(wordsInRecords, query.type)) return getWordInRecord(query, *row);
  if (const auto* row = rowFor(callersRecords, query.type)) return getCallersRecord(query, *row);
  // Any other size asks for the address as a text.
  if (query.type == MORVANE80211_IOC_BSSID && query.size == sizeof(MACAddress)) {
    return getPart(query, ByteString(query.size), 0, query.size);
  }
  switch (query.type) {
    case MORVANE80211_IOC_CARD_SPECIFIC:
      return query.send(query.buffer(), query.index).error;
    case rawValue(Request::nanEnable):
      return getNANEnabled(query);
    case MORVANE80211_IOC_LAST_BCAST_SCAN_TIME:
      return getLastBroadcastScanTime(query);
    case MORVANE80211_IOC_BEACON_INFO:
      return getBeaconInfo(query);
    case MORVANE80211_CTP_LEGEND:
      return getLegend(query);
    default:
      return std::nullopt;
  }
}

}  // namespace wlanctl
