#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "WlanCtl/WlanCtlAPI/NAN/NANGet.h"

namespace wlanctl {
namespace {

std::int32_t answer(Query& query) {
  if (query.value == nullptr || query.binding.interfaceName.empty()) return kM11ParamErr;
  for (const auto group : {getIntoBuffer, getAppending, getIntoDictionary}) {
    if (const auto status = group(query)) return *status;
  }
  // `getNANValue` refuses every remaining type as not supported.
  return getNANValue(query.handle, Request{query.type}, static_cast<MorvaneValueRef>(query.value));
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
