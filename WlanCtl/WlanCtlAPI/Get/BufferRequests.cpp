#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"
#include "WlanCtl/WlanCtlAPI/Get/WordRequests.h"
#include "platform/drvbus/DiagnosticRecords.h"

// The types that are answered in the caller's memory: as a word, a double or the driver's record itself.
namespace wlanctl {
namespace {

constexpr std::size_t wordSize = sizeof(std::int32_t);

std::int32_t getWord(const Query& query) {
  if (query.size != wordSize) return kM11ParamErr;
  const auto reply = query.send();
  if (reply.error == 0) RecordWriter{query.buffer(wordSize)}.put<std::int32_t>(0, reply.value);
  return mappedStatus(reply.error);
}

struct WordInRecord {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
  std::uint32_t offset;
  bool takesAnySize = false;  ///< But 0.
};
constexpr WordInRecord wordsInRecords[] = {
    {MORVANE80211_IOC_TXPOWER, 12, Fill::zeroed, 8},
    {MORVANE80211_IOC_FENNEL_SYNC_ENABLED, 12, Fill::zeroed, 8},
    {MORVANE80211_IOC_FENNEL_STRATEGY, 24, Fill::zeroed, 8},
    {MORVANE80211_IOC_DESENSE_LEVEL, 8, Fill::zeroed, 4, true},
    {MORVANE80211_IOC_TX_NSS, 8, Fill::zeroed, 4, true},
    {MORVANE80211_IOC_FENNEL_OPER_MODE, 8, Fill::zeroed, 4},
    {MORVANE80211_IOC_FENNEL_SECONDARY_MASTER_CHANNEL, 8, Fill::versioned, 4},
    {MORVANE80211_IOC_FENNEL_COMMON_CHANNEL, 8, Fill::versioned, 4},
};

/// Gives the caller `count` bytes of a record that the library provides.
std::int32_t getPart(const Query& query, ByteString record, std::size_t offset, std::size_t count) {
  if (const auto status = query.fetch(record)) return status;
  platform::copyPrefix(query.buffer(count), RecordReader{record}.bytes(offset));
  return 0;
}

std::int32_t getWordInRecord(const Query& query, const WordInRecord& row) {
  if (row.takesAnySize ? query.size == 0 : query.size != wordSize) return kM11NotSupportedErr;
  return getPart(query, makeRecord(row.length, row.fill), row.offset, wordSize);
}

enum RecordRule : unsigned {
  zeroVersion = 0,
  zeroAll = 1 << 0,
  mayBeLarger = 1 << 1,  ///< The caller's buffer, than the record.
  sendBack = 1 << 2,     ///< The answer goes back to the driver as a set, whatever becomes of that.
};
struct CallersRecord {
  std::int32_t type;
  std::uint32_t length;
  unsigned rules;
};
constexpr CallersRecord callersRecords[] = {
    {MORVANE80211_IOC_LINK_CHANGED_EVENT_DATA, 32, zeroVersion},
    {MORVANE80211_IOC_FENNEL_PEER_TRAFFIC_REGISTRATION, 184, zeroVersion},
    {MORVANE80211_IOC_FENNEL_TANDEM_DIAGNOSTICS, 80, zeroVersion},
    {MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS, vidcastStatisticsLength, zeroVersion},
    {MORVANE80211_IOC_FENNEL_STATISTICS, fields::fennelStatisticsLength, zeroVersion | sendBack},
    {MORVANE80211_IOC_FENNEL_LOW_LATENCY_STATISTICS, 3992, zeroVersion | sendBack},
    {MORVANE80211_IOC_FENNEL_PEER_DATABASE, fields::fennelPeerDatabaseLength, zeroAll},
    {MORVANE80211_IOC_LAST_ASSOC_HISTORY, associationHistoryLength, zeroAll},
    {MORVANE80211_IOC_CHIP_POWER_RANGE, 52, zeroAll | mayBeLarger},
    {MORVANE80211_IOC_HW_ADDR, 12, zeroAll | mayBeLarger},
};

std::int32_t getCallersRecord(const Query& query, const CallersRecord& row) {
  if ((row.rules & mayBeLarger) != 0 ? query.size < row.length : query.size != row.length) return kM11ParamErr;
  const auto record = query.buffer(row.length);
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
  RecordWriter{query.buffer(query.size)}.put<double>(0, time.seconds + time.nanoseconds / 1e9);
  return 0;
}

std::int32_t getBeaconInfo(const Query& query) {
  constexpr std::size_t recordLength = 1032;
  constexpr std::size_t givenLength = 1024;
  if (query.size == 0) return kM11NotSupportedErr;
  if (query.size < givenLength) return kM11ParamErr;
  return getPart(query, makeRecord(recordLength, Fill::zeroed), 0, givenLength);
}

/// The buffer takes the query in and the answer out.
std::int32_t getLegend(const Query& query) {
  constexpr std::size_t length = sizeof(drvbus::morvane80211_ctp_legend_query_t);
  if (query.size != length) {
    logger.logError(
        "MORVANE80211_CTP_LEGEND::Morvane80211GetWithIOCTL({}) bad valLen {} compared to sizeof "
        "morvane80211_ctp_legend_query_t {}",
        __LINE__, query.size, length);
    return kM11ParamErr;
  }
  const auto reply = query.send(query.buffer(length));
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
      return query.send(query.buffer(query.size), query.index).error;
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
