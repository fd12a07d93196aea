#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "platform/text/Unicode.h"

// The types whose answer is appended to the caller's data, text or array.
namespace wlanctl {
namespace {

using namespace fields;
using enum Fill;

/// The answer is as many bytes as the driver says it gave.
struct DataRequest {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
};
constexpr DataRequest dataRequests[] = {
    {MORVANE80211_IOC_SSID, longestSSID, zeroed},
    {MORVANE80211_IOC_ROM, 32'768, marked},
    {MORVANE80211_IOC_TIMESYNC_INFO, 256, marked},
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
  Size size = Size::ignored;
};
constexpr TextRequest textRequests[] = {
    {MORVANE80211_IOC_BSSID, 6, addressAt<0>},
    {MORVANE80211_IOC_DRIVER_VERSION, 256, leadingText<256>, Size::notZero},
    {MORVANE80211_IOC_HARDWARE_VERSION, 256, leadingText<256>, Size::notZero},
    {MORVANE80211_IOC_COUNTRY_CODE, 3, leadingText<3>},
    {MORVANE80211_IOC_VIRTUAL_IF_PARENT, 16, leadingText<16>},
    {MORVANE80211_IOC_FENNEL_TOP_MASTER, 16, addressAt<4>},
    {MORVANE80211_IOC_COLOCATED_NETWORK_SCOPE_ID, 37, leadingText<36>},
};

std::int32_t getText(const Query& query, const TextRequest& row) {
  if (row.size == Size::notZero && query.size == 0) return kM11NotSupportedErr;
  auto* text = query.container<std::string>();
  if (text == nullptr) return kM11ParamErr;
  auto record = makeRecord(row.length, zeroed);
  if (const auto status = query.fetch(record)) return status;
  *text += row.read(record);
  return 0;
}

constexpr Field supportedChannelFields[] = {{4, i32, "SUP_CHANNEL"}, {8, i32, "SUP_CHANNEL_FLAGS"}};
constexpr Kind supportedChannelList = nested(12, supportedChannelFields).times(401).countedAt(4);
constexpr Field stationFields[] = {{4, mac, "STATION_MAC"}, {12, i32, "STATION_RSSI"}};
constexpr Field pmkCacheFields[] = {{0, i32, "PMKSA_AGE"}, {4, i32, "PMKSA_AKMP"}, {8, mac, "PMKSA_AUTHENTICATOR"}};
constexpr Field chainPowerFields[] = {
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

constexpr std::size_t entriesOffset = 8;

struct ListRequest {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
  Kind list;
  Size size = Size::ignored;

  Array read(RecordReader record) const { return std::move(*readValue(record, entriesOffset, list).get<Array>()); }
};
constexpr ListRequest listRequests[] = {
    {MORVANE80211_IOC_POWER, 24, versioned, wordList},
    {MORVANE80211_IOC_SUPPORTED_CHANNELS, 4824, zeroed, supportedChannelList, Size::notZero},
    {MORVANE80211_IOC_HW_SUPPORTED_CHANNELS, 4824, zeroed, supportedChannelList, Size::notZero},
    {MORVANE80211_IOC_RATE_SET, 188, zeroed, rateList, Size::notZero},
    {MORVANE80211_IOC_TX_ANTENNA, 24, versioned, wordList},
    {MORVANE80211_IOC_RX_ANTENNA, 24, versioned, wordList},
    {MORVANE80211_IOC_ANTENNA_DIVERSITY, 24, versioned, wordList},
    {MORVANE80211_IOC_STATION_LIST, 2056, versioned, nested(16, stationFields).times(128).countedAt(4), Size::notZero},
    {MORVANE80211_IOC_PMK_CACHE, 2056, versioned, nested(16, pmkCacheFields).times(128).countedAt(4)},
    {MORVANE80211_IOC_TX_CHAIN_POWER, 88, zeroed, nested(20, chainPowerFields).times(4).countedAt(4), Size::notZero},
    {MORVANE80211_IOC_THERMAL_THROTTLING, 24, zeroed, wordList, Size::notZero},
    {MORVANE80211_IOC_CHAIN_ACK, 24, zeroed, wordList, Size::notZero},
    {MORVANE80211_IOC_INTERRUPT_STATS, 9232, versioned, nested(72, interruptFields).times(128).countedAt(9224)},
    {MORVANE80211_IOC_TIMER_STATS, 11'280, versioned, nested(88, timerFields).times(128).countedAt(11'272)},
    {MORVANE80211_IOC_OFFLOAD_STATS, 10'256, versioned, nested(80, offloadFields).times(128).countedAt(10'248)},
};
static_assert(std::ranges::all_of(listRequests, [](const ListRequest& row) {
  return fitsRecord(std::array{Field{entriesOffset, row.list, ""}}, row.length);
}));

/// The answer is the numbers of the bits that are set.
struct BitmapRequest {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
  std::uint32_t offset;
  std::int32_t bitCount;
  Size size = Size::ignored;

  Array read(RecordReader record) const { return numbersOfSetBits(record.bytes(offset), bitCount); }
};
constexpr BitmapRequest bitmapRequests[] = {
    {MORVANE80211_IOC_CARD_CAPABILITIES, 13, zeroed, 0, 103},
    {MORVANE80211_IOC_MCS_INDEX_SET, 16, versioned, 4, 77},
};

std::int32_t getArray(const Query& query, const auto& row) {
  if (row.size == Size::notZero && query.size == 0) return kM11NotSupportedErr;
  auto* array = query.container<Array>();
  if (array == nullptr) return kM11ParamErr;
  auto record = makeRecord(row.length, row.fill);
  if (const auto status = query.fetch(record)) return status;
  std::ranges::move(row.read(record), std::back_inserter(*array));
  return 0;
}

}  // namespace

Array numbersOfSetBits(ByteView bitmap, std::int32_t bitCount) {
  Array numbers;
  for (std::int32_t number = 0; number < bitCount; ++number) {
    if (platform::isBitSetInBytes(bitmap, number)) numbers.emplace_back(number);
  }
  return numbers;
}

std::optional<std::int32_t> getAppending(Query& query) {
  if (const auto* row = rowFor(dataRequests, query.type)) return getData(query, *row);
  if (const auto* row = rowFor(textRequests, query.type)) return getText(query, *row);
  if (const auto* row = rowFor(listRequests, query.type)) return getArray(query, *row);
  if (const auto* row = rowFor(bitmapRequests, query.type)) return getArray(query, *row);
  return std::nullopt;
}

}  // namespace wlanctl
