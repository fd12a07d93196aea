#include "WlanCtl/Morvane80211Ranging.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Ranging/RangingRecord.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using namespace fields;

/// Sending this value as the timeout stops ranging.
constexpr std::int32_t stop = 0;
constexpr std::int32_t defaultTimeout = 5;

std::int32_t wholeSeconds(double timeout) {
  return timeout >= 1 ? static_cast<std::int32_t>(std::min<double>(timeout, INT32_MAX)) : defaultTimeout;
}

std::int32_t sendPeers(Handle& handle, MorvaneValueRef peers, std::int32_t timeout) {
  platform::crypto::SecretArray<ranging::recordSize> record;
  const MutableBytes bytes = record.mutableBytes();
  if (!ranging::writePeers(bytes, platform::valueOrNull(peers))) return kM11ParamErr;
  const auto binding = handle.binding();
  const auto send = [&] { return transact(handle, *binding, Direction::set, Request::ranging, bytes, timeout).error; };
  // A run that has been stopped is still to end, with an event.
  return timeout == stop ? send() : binding->pending->ranging.start({}, send);
}

/// Fetches a record and gives it to the caller as a dictionary.
std::int32_t copyRecord(Handle* handle, Request type, const RecordLayout& layout, Fill fill, MorvaneValueRef* result) {
  if (result != nullptr) *result = nullptr;
  return exported(handle, [&]() -> std::int32_t {
    if (!isBound(handle) || result == nullptr) return kM11ParamErr;
    auto record = makeRecord(layout.length, fill);
    const auto reply = transact(*handle, Direction::get, type, record);
    if (reply.error == 0) *result = platform::ownedRef(readFields(record, layout.fields));
    return reply.error;
  });
}

constexpr Field rangingChannelFields[] = {{MEMBER(Channel, channel), "RANGING_CHANNEL"},
                                          {MEMBER(Channel, flags), "RANGING_CHANNEL_FLAGS"}};
constexpr Field capabilityFields[] = {
    {4, i32, "RANGING_FEATURES"},
    {12, nested(channelEntry.size, rangingChannelFields).times(1).countedAt(8), "RANGING_SUPP_CHANNELS"},
};

using PreferredChannels = drvbus::morvane80211_fennel_preferred_channels;
constexpr Field preferredChannelFields[] = {
    {MEMBER(PreferredChannels, preferred), "FENNEL_INFO_PREFERRED_CHANNEL"},
    {MEMBER(PreferredChannels, master), "FENNEL_INFO_PEER_MASTER_CHANNEL"},
    {MEMBER(PreferredChannels, secondary_preferred).as(data(2)), "FENNEL_INFO_EXT"},
};

constexpr std::pair<std::uint32_t, std::string_view> phyErrors[] = {
    {0x1, "correlation/lo"}, {0x2, "correlation/rx"}, {0x4, "peak_power/lo"}, {0x8, "peak_power/rx"},
    {0x10, "bit_error"},     {0x20, "snr"},           {0x40, "start_win"},    {0x80, "end_win"},
    {0x8000, "group_delay"}, {0x100, "timing"},       {0x200, "EVM"},         {0x400, "LTE"},
    {0x800, "throttling"},
};

std::string phyErrorText(std::uint32_t errorBits) {
  if (errorBits == 0) return "no error";
  std::vector<std::string> names;
  for (const auto& [mask, name] : phyErrors) {
    if ((errorBits & mask) != 0) names.emplace_back(name);
    errorBits &= ~mask;
  }
  if (errorBits != 0) names.push_back(fmt::format("{:#x}", errorBits));
  return fmt::format("({})", fmt::join(names, ","));
}

}  // namespace

extern "C" {

int32_t Morvane80211RangeAsync(Morvane80211Ref handle, MorvaneValueRef peers, double timeout) {
  const auto* list = platform::payloadOf<Array>(peers);
  return exported(handle, [&]() -> std::int32_t {
    if (!isBound(handle) || list == nullptr || list->empty()) return kM11ParamErr;
    return sendPeers(*handle, peers, wholeSeconds(timeout));
  });
}

int32_t Morvane80211RangingStopAsync(Morvane80211Ref handle, MorvaneValueRef peers) {
  return exported(handle,
                  [&]() -> std::int32_t { return isBound(handle) ? sendPeers(*handle, peers, stop) : kM11ParamErr; });
}

int32_t Morvane80211CopyRangingCapabilities(Morvane80211Ref handle, MorvaneValueRef* capabilities) {
  return copyRecord(handle, Request::rangingCapabilities, {24, capabilityFields}, Fill::versioned, capabilities);
}

int32_t Morvane80211CopyFennelPreferredChannels(Morvane80211Ref handle, MorvaneValueRef* channels) {
  return copyRecord(handle, Request::fennelPreferredChannels, {sizeof(PreferredChannels), preferredChannelFields},
                    Fill::zeroed, channels);
}

int32_t Morvane80211GetRangingPhyErrorString(uint32_t errorBits, char* buffer, size_t size) {
  if (buffer == nullptr || size == 0) return kM11ParamErr;
  return exported([&] {
    platform::setFixedFieldText({buffer, size}, phyErrorText(errorBits));
    return 0;
  });
}

}  // extern "C"
}  // namespace wlanctl
