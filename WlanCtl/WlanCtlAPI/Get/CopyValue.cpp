#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/Get/Statistics.h"
#include "WlanCtl/WlanCtlAPI/Get/WordRequests.h"
#include "platform/text/Unicode.h"

namespace wlanctl {
namespace {

constexpr std::int32_t dataTypes[] = {
    MORVANE80211_IOC_SSID,
    MORVANE80211_IOC_ROM,
};
constexpr std::int32_t textTypes[] = {
    MORVANE80211_IOC_BSSID,        MORVANE80211_IOC_DRIVER_VERSION,    MORVANE80211_IOC_HARDWARE_VERSION,
    MORVANE80211_IOC_COUNTRY_CODE, MORVANE80211_IOC_VIRTUAL_IF_PARENT, MORVANE80211_IOC_FENNEL_TOP_MASTER,
};
/// The typed get knows neither CHANNELS_INFO nor SET_MAC_ADDRESS, and refuses them.
constexpr std::int32_t arrayTypes[] = {
    MORVANE80211_IOC_CARD_CAPABILITIES, MORVANE80211_IOC_POWER,           MORVANE80211_IOC_SUPPORTED_CHANNELS,
    MORVANE80211_IOC_RATE_SET,          MORVANE80211_IOC_TX_ANTENNA,      MORVANE80211_IOC_RX_ANTENNA,
    MORVANE80211_IOC_ANTENNA_DIVERSITY, MORVANE80211_IOC_STATION_LIST,    MORVANE80211_IOC_MCS_INDEX_SET,
    MORVANE80211_IOC_PMK_CACHE,         MORVANE80211_IOC_INTERRUPT_STATS, MORVANE80211_IOC_TIMER_STATS,
    MORVANE80211_IOC_OFFLOAD_STATS,     MORVANE80211_IOC_CHANNELS_INFO,   MORVANE80211_IOC_HW_SUPPORTED_CHANNELS,
    MORVANE80211_IOC_SET_MAC_ADDRESS,
};
/// The typed get also refuses SCAN_BACKOFF_REPORT, and TXPOWER, which it gives only as a word.
constexpr std::int32_t dictionaryTypes[] = {
    MORVANE80211_IOC_AUTH_TYPE,
    MORVANE80211_IOC_CHANNEL,
    MORVANE80211_IOC_PROTMODE,
    MORVANE80211_IOC_TXPOWER,
    MORVANE80211_IOC_PHY_MODE,
    MORVANE80211_IOC_RSSI,
    MORVANE80211_IOC_NOISE,
    MORVANE80211_IOC_DEAUTH,
    MORVANE80211_IOC_BACKGROUND_SCAN,
    MORVANE80211_IOC_AP_IE_LIST,
    MORVANE80211_IOC_STATS,
    MORVANE80211_IOC_LAST_RX_PKT_DATA,
    MORVANE80211_IOC_RADIO_INFO,
    MORVANE80211_IOC_MPDU,
    MORVANE80211_IOC_BLOCK_ACK,
    MORVANE80211_IOC_WOW_PARAMETERS,
    MORVANE80211_IOC_CURRENT_NETWORK,
    MORVANE80211_IOC_POWER_DEBUG_INFO,
    MORVANE80211_IOC_FENNEL_SYNC_STATE,
    MORVANE80211_IOC_FENNEL_ELECTION_PARAMS,
    MORVANE80211_IOC_OFFLOAD_ARP,
    MORVANE80211_IOC_OFFLOAD_NDP,
    MORVANE80211_IOC_OFFLOAD_SCAN,
    MORVANE80211_IOC_MCS_VHT,
    MORVANE80211_IOC_SCAN_BACKOFF_REPORT,
    MORVANE80211_IOC_MIMO_STATUS,
    MORVANE80211_IOC_LQM_SUMMARY,
};

/// The typed calls take this as the `size` of a container.
constexpr std::uint32_t containerSize = 8;

/// `value` is null after a failure.
struct Copy {
  std::int32_t status = 0;
  Value value;
};

Copy copyInto(const Handle& handle, std::int32_t type, Value container) {
  const auto status = typedGet(handle, type, 0, platform::borrowedRef(container), containerSize);
  return status == 0 ? Copy{0, std::move(container)} : Copy{status};
}

Copy copyWithArgument(const Handle& handle, std::int32_t type, MorvaneValueRef reference, const char* key) {
  const auto* arguments = platform::payloadOf<Dictionary>(reference);
  if (arguments == nullptr || !arguments->contains(key)) return {kM11ParamErr};
  return copyInto(handle, type, Dictionary{{key, (*arguments)[key]}});
}

Copy copyNumber(const Handle& handle, std::int32_t type) {
  const auto reply = transact(handle, Direction::get, Request{type});
  return reply.error == 0 ? Copy{0, reply.value} : Copy{mappedStatus(reply.error)};
}

Copy copyFromRecord(const Handle& handle, std::int32_t type, std::size_t length, auto convert) {
  auto record = makeRecord(length, Fill::marked);
  const auto status = typedGet(handle, type, 0, record.data(), static_cast<std::uint32_t>(length));
  return status == 0 ? Copy{0, convert(RecordReader{record})} : Copy{status};
}

Copy copyAssociationHistory(const Handle& handle) {
  const auto attempt = [&] {
    return copyFromRecord(
        handle, MORVANE80211_IOC_LAST_ASSOC_HISTORY, associationHistoryLength,
        [](RecordReader record) { return platform::repairedUTF8(record.text(0, record.size() - 1)); });
  };
  auto first = attempt();
  return first.status == 0 ? std::move(first) : attempt();
}

Copy copyValue(const Handle& handle, std::int32_t type, MorvaneValueRef reference = nullptr) {
  using namespace fields;
  if (isOneOf(type, dataTypes)) return copyInto(handle, type, ByteString{});
  if (isOneOf(type, textTypes)) return copyInto(handle, type, std::string{});
  if (isOneOf(type, arrayTypes)) return copyInto(handle, type, Array{});
  if (isOneOf(type, dictionaryTypes)) return copyInto(handle, type, Dictionary{});
  if (isOneOf(type, copiedWordRequests)) return copyNumber(handle, type);

  switch (type) {
    case MORVANE80211_IOC_PHY_SUB_MODE:
      return copyWithArgument(handle, type, reference, "MODE");
    case MORVANE80211_IOC_STA_STATS:
      return copyWithArgument(handle, type, reference, "STATION_MAC");
    case MORVANE80211_IOC_FENNEL_PEER_DATABASE:
      return copyFromRecord(handle, type, fennelPeerDatabaseLength,
                            [](RecordReader record) { return readValue(record, fennelPeersOffset, fennelPeerList); });
    case MORVANE80211_IOC_FENNEL_STATISTICS:
      return copyFromRecord(handle, type, sizeof(FennelStatistics),
                            [](RecordReader record) { return readFields(record, fennelStatisticsFields); });
    case MORVANE80211_IOC_FENNEL_VIDCAST_STATISTICS:
      return copyFromRecord(handle, type, vidcastStatisticsLength, [&](RecordReader record) {
        return vidcastStatistics(record, hasCapability(handle.binding()->capabilities, drvbus::Capability::band6GHz));
      });
    case MORVANE80211_IOC_LAST_ASSOC_HISTORY:
      return copyAssociationHistory(handle);
    case MORVANE80211_IOC_CARD_SPECIFIC:
      return {kM11UnknownErr};
    default:
      return {kM11NotSupportedErr};
  }
}

bool isAnyRadioOn(const Value& powerStates) {
  return std::ranges::any_of(entriesOf(powerStates), [](const Value& state) { return state != Value{0}; });
}

constexpr std::pair<std::int32_t, const char*> infoEntries[] = {
    {MORVANE80211_IOC_INT_MIT, "INT_MIT"},   {MORVANE80211_IOC_POWERSAVE, "POWERSAVE"},
    {MORVANE80211_IOC_TXPOWER, "TXPOWER"},   {MORVANE80211_IOC_STATE, "STATE"},
    {MORVANE80211_IOC_PHY_MODE, "PHY_MODE"}, {MORVANE80211_IOC_OP_MODE, "OP_MODE"},
    {MORVANE80211_IOC_RATE, "RATE"},         {MORVANE80211_IOC_MCS, "MCS"},
    {MORVANE80211_IOC_RSSI, "RSSI"},         {MORVANE80211_IOC_NOISE, "NOISE"},
    {MORVANE80211_IOC_CHANNEL, "CHANNEL"},   {MORVANE80211_IOC_AUTH_TYPE, "AUTH_TYPE"},
    {MORVANE80211_IOC_PROTMODE, "PROTMODE"}, {MORVANE80211_IOC_SSID, "SSID"},
    {MORVANE80211_IOC_BSSID, "BSSID"},
};

Copy copyInfo(const Handle& handle) {
  auto power = copyValue(handle, MORVANE80211_IOC_POWER);
  if (power.status != 0) return power;
  Dictionary info{{"POWER", power.value}};
  if (!isAnyRadioOn(power.value)) return {0, std::move(info)};

  for (const auto& [type, key] : infoEntries) {
    auto entry = copyValue(handle, type);
    if (entry.status == 0) info.set(key, std::move(entry.value));
    if (entry.status == kM11NoMemoryErr && type == MORVANE80211_IOC_BSSID) return {entry.status};
  }
  const auto* ssid = info["SSID"].get<ByteString>();
  if (ssid != nullptr && platform::isValidUTF8(platform::asText(*ssid))) info.set("SSID_STR", platform::asText(*ssid));
  return {0, std::move(info)};
}

/// Runs `make` for an exported call and gives its result to the caller.
std::int32_t handOut(Handle* handle, MorvaneValueRef* out, auto make) {
  if (out != nullptr) *out = nullptr;
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || out == nullptr || !isBound(handle)) return kM11ParamErr;
    auto copy = make();
    if (copy.status == 0) *out = platform::ownedRef(std::move(copy.value));
    return copy.status;
  });
}

}  // namespace

extern "C" std::int32_t Morvane80211CopyValue(Morvane80211Ref handle, std::int32_t type, MorvaneValueRef reference,
                                              MorvaneValueRef* value) {
  return handOut(handle, value, [&] { return copyValue(*handle, type, reference); });
}

extern "C" std::int32_t Morvane80211CopyCurrentNetwork(Morvane80211Ref handle, MorvaneValueRef* network) {
  return Morvane80211CopyValue(handle, MORVANE80211_IOC_CURRENT_NETWORK, nullptr, network);
}

extern "C" std::int32_t Morvane80211GetInfoCopy(Morvane80211Ref handle, MorvaneValueRef* info) {
  return handOut(handle, info, [&] { return copyInfo(*handle); });
}

extern "C" std::int32_t Morvane80211GetPower(Morvane80211Ref handle, std::uint8_t* isOn) {
  if (isOn == nullptr) return kM11ParamErr;
  MorvaneValueRef states = nullptr;
  const auto status = Morvane80211CopyValue(handle, MORVANE80211_IOC_POWER, nullptr, &states);
  *isOn = isAnyRadioOn(platform::adoptRef(states));
  return status;
}

extern "C" std::int32_t Morvane80211SetPower(Morvane80211Ref handle, std::int32_t isOn) {
  MorvaneValueRef copied = nullptr;
  if (const auto status = Morvane80211CopyValue(handle, MORVANE80211_IOC_POWER, nullptr, &copied)) return status;
  auto states = platform::adoptRef(copied);
  std::ranges::fill(*states.get<Array>(), Value{isOn != 0 ? 1 : 0});
  return Morvane80211Set(handle, MORVANE80211_IOC_POWER, 0, platform::borrowedRef(states), containerSize);
}

}  // namespace wlanctl
