#include "WlanCtl/WlanCtlAPI/Get/Query.h"

namespace wlanctl {
namespace {

/// These types refuse a `size` of 0. Other types that take a container ignore the size.
constexpr std::int32_t typesThatNeedSize[] = {
    MORVANE80211_IOC_DRIVER_VERSION,
    MORVANE80211_IOC_HARDWARE_VERSION,
    MORVANE80211_IOC_SUPPORTED_CHANNELS,
    MORVANE80211_IOC_HW_SUPPORTED_CHANNELS,
    MORVANE80211_IOC_RATE_SET,
    MORVANE80211_IOC_STATION_LIST,
    MORVANE80211_IOC_TX_CHAIN_POWER,
    MORVANE80211_IOC_THERMAL_THROTTLING,
    MORVANE80211_IOC_CHAIN_ACK,
    MORVANE80211_IOC_AUTH_TYPE,
    MORVANE80211_IOC_CHANNEL,
    MORVANE80211_IOC_CDD_MODE,
    MORVANE80211_IOC_DESENSE,
    MORVANE80211_IOC_LQM_CONFIG,
    MORVANE80211_IOC_CURRENT_NETWORK,
    MORVANE80211_IOC_BEACON_INFO,
};

std::int32_t answer(Query& query) {
  if (query.value == nullptr || query.binding.interfaceName.empty()) return kM11ParamErr;
  if (query.size == 0 && isOneOf(query.type, typesThatNeedSize)) return kM11NotSupportedErr;
  for (const auto group : {getIntoBuffer, getAppending, getIntoDictionary}) {
    if (const auto status = group(query)) return *status;
  }
  return kM11NotSupportedErr;
}

}  // namespace

std::int32_t typedGet(const Handle& handle, std::int32_t type, std::int32_t index, void* value, std::uint32_t size) {
  const auto binding = handle.binding();
  Query query{handle, *binding, type, index, value, size};
  const auto status = exported([&] { return answer(query); });
  if (status != 0 && query.logsFailure) logFailedRequest("Morvane80211GetWithIOCTL", &handle, Request{type}, status);
  return status;
}

extern "C" std::int32_t Morvane80211Get(Morvane80211Ref handle, std::int32_t type, std::int32_t index, void* value,
                                        std::uint32_t size) {
  return exported(handle, [&]() -> std::int32_t {
    return handle != nullptr ? typedGet(*handle, type, index, value, size) : kM11ParamErr;
  });
}

}  // namespace wlanctl
