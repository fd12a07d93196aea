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
  Size size = Size::ignored;
};
constexpr TextRequest textRequests[] = {
    {.type = MORVANE80211_IOC_BSSID, .length = 6, .read = addressAt<0>},
    {.type = MORVANE80211_IOC_DRIVER_VERSION, .length = 256, .read = leadingText<256>, .size = Size::notZero},
    {.type = MORVANE80211_IOC_HARDWARE_VERSION, .length = 256, .read = leadingText<256>, .size = Size::notZero},
    {.type = MORVANE80211_IOC_COUNTRY_CODE, .length = 3, .read = leadingText<3>},
    {.type = MORVANE80211_IOC_VIRTUAL_IF_PARENT, .length = 16, .read = leadingText<16>},
    {.type = MORVANE80211_IOC_FENNEL_TOP_MASTER, .length = 16, .read = addressAt<4>},
    {.type = MORVANE80211_IOC_COLOCATED_NETWORK_SCOPE_ID, .length = 37, .read = leadingText<36>},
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

constexpr Field supportedChannelFields[] = {{MEMBER(Channel, channel), "SUP_CHANNEL"},
                                            {MEMBER(Channel, flags), "SUP_CHANNEL_FLAGS"}};
constexpr Kind supportedChannelList = nested(sizeof(Channel), supportedChannelFields).times(401).countedAt(4);
constexpr Field stationFields[] = {{4, mac, "STATION_MAC"}, {12, i32, "STATION_RSSI"}};
constexpr Field pmkCacheFields[] = {{0, i32, "PMKSA_AGE"}, {4, i32, "PMKSA_AKMP"}, {8, mac, "PMKSA_AUTHENTICATOR"}};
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

/// Every list starts after a version and one further word.
constexpr std::size_t entriesOffset = 8;
static_assert(powerStates.offset == entriesOffset && ratesOffset == entriesOffset);

struct ListRequest {
  std::int32_t type;
  std::uint32_t length;
  Fill fill;
  Kind list;
  Size size = Size::ignored;

  Array read(RecordReader record) const { return std::move(*readValue(record, entriesOffset, list).get<Array>()); }
};
constexpr ListRequest listRequests[] = {
    {.type = MORVANE80211_IOC_POWER, .length = sizeof(PowerData), .fill = versioned, .list = powerStates.kind},
    {.type = MORVANE80211_IOC_SUPPORTED_CHANNELS,
     .length = 4824,
     .fill = zeroed,
     .list = supportedChannelList,
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_HW_SUPPORTED_CHANNELS,
     .length = 4824,
     .fill = zeroed,
     .list = supportedChannelList,
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_RATE_SET,
     .length = rateSetLength,
     .fill = zeroed,
     .list = rateList,
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_TX_ANTENNA, .length = wordListLength, .fill = versioned, .list = wordList},
    {.type = MORVANE80211_IOC_RX_ANTENNA, .length = wordListLength, .fill = versioned, .list = wordList},
    {.type = MORVANE80211_IOC_ANTENNA_DIVERSITY, .length = wordListLength, .fill = versioned, .list = wordList},
    {.type = MORVANE80211_IOC_STATION_LIST,
     .length = 2056,
     .fill = versioned,
     .list = nested(16, stationFields).times(128).countedAt(4),
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_PMK_CACHE,
     .length = 2056,
     .fill = versioned,
     .list = nested(16, pmkCacheFields).times(128).countedAt(4)},
    {.type = MORVANE80211_IOC_TX_CHAIN_POWER,
     .length = 88,
     .fill = zeroed,
     .list = nested(20, txChainPowerFields).times(4).countedAt(4),
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_THERMAL_THROTTLING,
     .length = wordListLength,
     .fill = zeroed,
     .list = wordList,
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_CHAIN_ACK,
     .length = wordListLength,
     .fill = zeroed,
     .list = wordList,
     .size = Size::notZero},
    {.type = MORVANE80211_IOC_INTERRUPT_STATS,
     .length = 9232,
     .fill = versioned,
     .list = nested(72, interruptFields).times(128).countedAt(9224)},
    {.type = MORVANE80211_IOC_TIMER_STATS,
     .length = 11'280,
     .fill = versioned,
     .list = nested(88, timerFields).times(128).countedAt(11'272)},
    {.type = MORVANE80211_IOC_OFFLOAD_STATS,
     .length = 10'256,
     .fill = versioned,
     .list = nested(80, offloadFields).times(128).countedAt(10'248)},
};
static_assert(std::ranges::all_of(listRequests, [](const ListRequest& row) {
  return fitsRecord(std::array{Field{entriesOffset, row.list, ""}}, row.length);
}));

/// The answer to these requests is an array with the numbers of the bits that are set.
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
    {.type = MORVANE80211_IOC_CARD_CAPABILITIES, .length = 13, .fill = zeroed, .offset = 0, .bitCount = 103},
    {.type = MORVANE80211_IOC_MCS_INDEX_SET,
     .length = mcsIndexSetLength,
     .fill = versioned,
     .offset = mcsBitmap.offset,
     .bitCount = 77},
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
