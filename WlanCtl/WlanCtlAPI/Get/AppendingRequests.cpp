#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "platform/text/Unicode.h"

// This file answers the types whose result is appended to the caller's data, text or array.
namespace wlanctl {
namespace {

using namespace fields;
using enum Fill;

/// The answer to these requests has as many bytes as the driver reports.
struct DataRequest {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
};
constexpr DataRequest dataRequests[] = {
    {.type = MORVANE80211_IOC_SSID, .length = longestSSID, .fill = zeroed},
    {.type = MORVANE80211_IOC_ROM, .length = 32'768, .fill = marked},
    {.type = MORVANE80211_IOC_TIMESYNC_INFO, .length = 256, .fill = marked},
};

std::int32_t getData(const Query& query, const DataRequest& row) {
  auto* data = query.container<ByteString>();
  if (data == nullptr) return kM11ParamErr;
  if (row.type == MORVANE80211_IOC_TIMESYNC_INFO) {
    logger.logError("[WiFiTimeSync] {} Morvane80211GetWithIOCTL:{} MORVANE80211_IOC_TIMESYNC_INFO", __FILE_NAME__,
                    __LINE__);
  }
  auto record = makeRecord(row.length, row.fill);
  const auto reply = query.send(record);
  if (reply.error == 0) platform::append(*data, RecordReader{record}.bytes(0, reply.length));
  return mappedStatus(reply.error);
}

template <std::size_t longest>
std::string leadingText(RecordReader record) {
  return platform::repairedUTF8(record.text(0, longest));
}

template <std::size_t offset>
std::string addressAt(RecordReader record) {
  return macText(record.at<MACAddress>(offset));
}

struct TextRequest {
  std::int32_t type;
  std::uint32_t length;
  std::string (*read)(RecordReader);
};
constexpr TextRequest textRequests[] = {
    {.type = MORVANE80211_IOC_BSSID, .length = 6, .read = addressAt<0>},
    {.type = MORVANE80211_IOC_DRIVER_VERSION, .length = 256, .read = leadingText<256>},
    {.type = MORVANE80211_IOC_HARDWARE_VERSION, .length = 256, .read = leadingText<256>},
    {.type = MORVANE80211_IOC_COUNTRY_CODE, .length = 3, .read = leadingText<3>},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_PARENT, .length = 16, .read = leadingText<16>},
    {.type = MORVANE80211_IOC_FENNEL_TOP_MASTER, .length = 16, .read = addressAt<4>},
    {.type = MORVANE80211_IOC_COLOCATED_NETWORK_SCOPE_ID, .length = 37, .read = leadingText<36>},
};

std::int32_t getText(const Query& query, const TextRequest& row) {
  auto* text = query.container<std::string>();
  if (text == nullptr) return kM11ParamErr;
  auto record = makeRecord(row.length, zeroed);
  if (const auto status = query.fetch(record)) return status;
  *text += row.read(record);
  return 0;
}

constexpr Field supportedChannelFields[] = {{MEMBER(Channel, channel), "SUP_CHANNEL"},
                                            {MEMBER(Channel, flags), "SUP_CHANNEL_FLAGS"}};
constexpr Field stationFields[] = {{4, mac, "STATION_MAC"}, {12, i32, "STATION_RSSI"}};
constexpr Field pmkFields[] = {{0, i32, "PMKSA_AGE"}, {4, i32, "PMKSA_AKMP"}, {8, mac, "PMKSA_AUTHENTICATOR"}};
constexpr Field txChainPowerFields[] = {
    {0, i32, "CHAIN_POWER_STATE"}, {4, i32, "CHAIN_POWER_OFFSET"}, {8, i32, "CHAIN_POWER_CURRENT"},
    {12, i32, "CHAIN_POWER_MIN"},  {16, i32, "CHAIN_POWER_MAX"},
};
constexpr Field interruptFields[] = {{0, text(64), "DESC"}, {64, i64, "COUNT"}};
constexpr Field timerFields[] = {
    {0, text(64), "DESC"},
    {64, i64, "SCHEDULED_COUNT"},
    {72, i64, "CANCELED_COUNT"},
    {80, i64, "FIRED_COUNT"},
};
constexpr Field offloadFields[] = {{0, text(64), "DESC"}, {64, i64, "PACKETS_RECEIVED"}, {72, i64, "PACKETS_CONSUMED"}};

constexpr Field channels[] = {{8, nested(sizeof(Channel), supportedChannelFields).times(401).countedAt(4), wholeValue}};
constexpr Field stations[] = {{8, nested(16, stationFields).times(128).countedAt(4), wholeValue}};
constexpr Field pmkCache[] = {{8, nested(16, pmkFields).times(128).countedAt(4), wholeValue}};
constexpr Field chainPowers[] = {{8, nested(20, txChainPowerFields).times(4).countedAt(4), wholeValue}};
constexpr Field interrupts[] = {{8, nested(72, interruptFields).times(128).countedAt(9224), wholeValue}};
constexpr Field timers[] = {{8, nested(88, timerFields).times(128).countedAt(11'272), wholeValue}};
constexpr Field offloads[] = {{8, nested(80, offloadFields).times(128).countedAt(10'248), wholeValue}};

constexpr Field capabilityNumbers[] = {{0, bitNumbers(103), wholeValue}};
constexpr Field mcsNumbers[] = {{4, bitNumbers(77), wholeValue}};

constexpr RecordRequest listRequests[] = {
    {.type = MORVANE80211_IOC_CARD_CAPABILITIES, .record{13, capabilityNumbers}},
    {.type = MORVANE80211_IOC_POWER, .record = powerStates, .fill = versioned},
    {.type = MORVANE80211_IOC_SUPPORTED_CHANNELS, .record{4824, channels}},
    {.type = MORVANE80211_IOC_HW_SUPPORTED_CHANNELS, .record{4824, channels}},
    {.type = MORVANE80211_IOC_RATE_SET, .record = rateSet},
    {.type = MORVANE80211_IOC_TX_ANTENNA, .record = wordList, .fill = versioned},
    {.type = MORVANE80211_IOC_RX_ANTENNA, .record = wordList, .fill = versioned},
    {.type = MORVANE80211_IOC_ANTENNA_DIVERSITY, .record = wordList, .fill = versioned},
    {.type = MORVANE80211_IOC_STATION_LIST, .record{2056, stations}, .fill = versioned},
    {.type = MORVANE80211_IOC_MCS_INDEX_SET, .record{mcsIndexSet.length, mcsNumbers}, .fill = versioned},
    {.type = MORVANE80211_IOC_PMK_CACHE, .record{2056, pmkCache}, .fill = versioned},
    {.type = MORVANE80211_IOC_TX_CHAIN_POWER, .record{88, chainPowers}},
    {.type = MORVANE80211_IOC_THERMAL_THROTTLING, .record = wordList},
    {.type = MORVANE80211_IOC_CHAIN_ACK, .record = wordList},
    {.type = MORVANE80211_IOC_INTERRUPT_STATS, .record{9232, interrupts}, .fill = versioned},
    {.type = MORVANE80211_IOC_TIMER_STATS, .record{11'280, timers}, .fill = versioned},
    {.type = MORVANE80211_IOC_OFFLOAD_STATS, .record{10'256, offloads}, .fill = versioned},
};

std::int32_t getArray(const Query& query, const RecordRequest& row) {
  auto* array = query.container<Array>();
  if (array == nullptr) return kM11ParamErr;
  Dictionary answer;
  if (const auto status = getRecord(query, row, answer)) return status;
  std::ranges::move(*answer.find(wholeValue)->get<Array>(), std::back_inserter(*array));
  return 0;
}

}  // namespace

std::optional<std::int32_t> getAppending(Query& query) {
  if (const auto* row = rowFor(dataRequests, query.type)) return getData(query, *row);
  if (const auto* row = rowFor(textRequests, query.type)) return getText(query, *row);
  if (const auto* row = rowFor(listRequests, query.type)) return getArray(query, *row);
  return std::nullopt;
}

}  // namespace wlanctl
