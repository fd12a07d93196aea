#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Get/Query.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/drvbus/InterfaceRecords.h"

namespace wlanctl {
namespace {

using drvbus::Capability, drvbus::ChannelFlag, drvbus::hasFlag;

struct Width {
  ChannelFlag flag;
  std::uint32_t dataSubcarriers;
  Capability shortGuardInterval;
};
constexpr Width width20MHz{ChannelFlag::width20MHz, 52, Capability::shortGuardInterval20MHz};
constexpr Width width40MHz{ChannelFlag::width40MHz, 108, Capability::shortGuardInterval40MHz};
constexpr Width width80MHz{ChannelFlag::width80MHz, 234, Capability::shortGuardInterval80MHz};
// The driver has no capability of its own for the short guard interval at 160 MHz.
constexpr Width width160MHz{ChannelFlag::width160MHz, 468, Capability::shortGuardInterval80MHz};

// The data that one subcarrier carries in a symbol is counted in sixths of a bit, which keeps every coding rate whole.

/// The data of one stream at modulation and coding scheme (MCS) 0 to 9, from BPSK at rate 1/2 to 256-QAM at rate 5/6.
constexpr std::uint32_t sixthsPerStream[] = {3, 6, 9, 12, 18, 24, 27, 30, 36, 40};

constexpr std::uint32_t htModulations = 8;
constexpr std::uint32_t duplicateMCS = 32;  // MCS 32 sends one stream of MCS 0 in both halves of 40 MHz.
constexpr std::uint32_t duplicateSubcarriers = 48;

/// The data of all streams together at HT MCS 33 to 76, which modulate each stream differently.
// clang-format off
constexpr std::uint8_t unequalSixths[] = {
    18, 24, 30,                                      // two streams, rate 1/2
    27, 36, 45,                                      // rate 3/4
    24, 30, 30, 36, 42, 42, 48,                      // three streams, rate 1/2
    36, 45, 45, 54, 63, 63, 72,                      // rate 3/4
    30, 36, 42, 36, 42, 48, 54, 48, 54, 60, 60, 66,  // four streams, rate 1/2
    45, 54, 63, 54, 63, 72, 81, 72, 81, 90, 90, 99,  // rate 3/4
};
// clang-format on
constexpr std::uint32_t htMCSCount = duplicateMCS + 1 + std::size(unequalSixths);

/// Asks the driver for the link's rates: VHT first, then HT, then the legacy rates. Speeds are in Mbit/s, and 0 if
/// unknown.
class Link {
 public:
  explicit Link(const Handle& handle) : handle_{handle}, binding_{handle.binding()} {}

  std::uint32_t highestSpeed() const {
    const auto record = read(MORVANE80211_IOC_CHANNEL, sizeof(drvbus::morvane80211_channel_data));
    if (!record) return 0;
    const auto flags = RecordReader{*record}.at<drvbus::morvane80211_channel_data>(0).channel.flags;
    if (const auto speed = vhtSpeed(flags)) return speed;
    if (const auto speed = htSpeed(hasFlag(flags, ChannelFlag::width40MHz) ? width40MHz : width20MHz)) return speed;
    return legacySpeed();
  }

 private:
  std::optional<ByteString> read(std::int32_t type, std::size_t length) const {
    auto record = makeRecord(length, Fill::versioned);
    if (transact(handle_, *binding_, Direction::get, Request{type}, record).error != 0) return std::nullopt;
    return record;
  }

  /// The speed is rounded to the nearest Mbit/s. A symbol takes 4 µs, or 3.6 µs with the short guard interval.
  std::uint32_t speedOf(std::uint32_t sixthsPerSymbol, const Width& width) const {
    const std::uint32_t tenthsOfMicroseconds =
        hasCapability(binding_->capabilities, width.shortGuardInterval) ? 36 : 40;
    const auto divisor = 6 * tenthsOfMicroseconds;
    return (10 * sixthsPerSymbol + divisor / 2) / divisor;
  }

  std::uint32_t vhtSpeed(std::uint32_t channelFlags) const {
    constexpr std::uint32_t mostStreams = 3, unsupported = 3;
    constexpr std::size_t recordLength = 8, mapOffset = 4;
    const auto record = read(MORVANE80211_IOC_VHT_MCS_INDEX_SET, recordLength);
    if (!record) return 0;

    // Two bits for each number of streams say whether it ends at MCS 7, 8 or 9.
    const auto map = RecordReader{*record}.at<std::uint16_t>(mapOffset);
    const auto limitOf = [map](std::uint32_t streams) { return map >> 2 * (streams - 1) & 3U; };
    std::uint32_t streams = 8;
    while (streams > 0 && limitOf(streams) == unsupported) --streams;
    if (streams == 0 || streams > mostStreams) return 0;

    for (const auto& width : {width20MHz, width40MHz, width80MHz, width160MHz}) {
      if (!hasFlag(channelFlags, width.flag)) continue;
      const bool lacksMCS9 = width.flag == (streams < 3 ? ChannelFlag::width20MHz : ChannelFlag::width160MHz);
      const auto mcs = 7 + std::min(limitOf(streams), lacksMCS9 ? 1U : 2U);
      return speedOf(width.dataSubcarriers * streams * sixthsPerStream[mcs], width);
    }
    return 0;
  }

  static std::uint32_t htSixthsPerSymbol(std::uint32_t mcs, const Width& width) {
    if (mcs > duplicateMCS) return width.dataSubcarriers * unequalSixths[mcs - duplicateMCS - 1];
    if (mcs == duplicateMCS)
      return width.flag == ChannelFlag::width40MHz ? duplicateSubcarriers * sixthsPerStream[0] : 0;
    return width.dataSubcarriers * (mcs / htModulations + 1) * sixthsPerStream[mcs % htModulations];
  }

  std::uint32_t htSpeed(const Width& width) const {
    const auto record = read(MORVANE80211_IOC_MCS_INDEX_SET, fields::mcsIndexSet.length);
    if (!record) return 0;
    const auto bitmap = RecordReader{*record}.bytes(fields::mcsIndexSet.fields.front().offset);
    std::uint32_t most = 0;
    for (std::uint32_t mcs = 0; mcs < htMCSCount; ++mcs) {
      if (platform::isBitSetInBytes(bitmap, mcs)) most = std::max(most, htSixthsPerSymbol(mcs, width));
    }
    return speedOf(most, width);
  }

  std::uint32_t legacySpeed() const {
    const auto record = read(MORVANE80211_IOC_RATE_SET, fields::rateSet.length);
    if (!record) return 0;
    const auto rates = readFields(*record, fields::rateSet.fields);
    std::uint32_t highest = 0;
    for (const auto& rate : *rates[wholeValue].get<Array>()) {
      highest = std::max(highest, rate["RATESET_RATE"].number<std::uint32_t>().value());
    }
    return highest;
  }

  const Handle& handle_;
  const std::shared_ptr<const Binding> binding_;
};

}  // namespace

extern "C" std::int32_t Morvane80211MaxLinkSpeed(Morvane80211Ref handle, std::uint32_t* speed) {
  if (speed == nullptr) return 0;
  return exported(handle, [&]() -> std::int32_t {
    const auto highest = handle != nullptr ? Link{*handle}.highestSpeed() : 0;
    if (!std::in_range<std::int16_t>(highest)) return kM11UnknownErr;
    *speed = highest;
    return 0;
  });
}

extern "C" std::int32_t Morvane80211CopyLeakyAPStatus(MorvaneValueRef record, MorvaneValueRef* status) {
  constexpr std::size_t recordLength = 72, statusOffset = 4;
  const auto* bytes = platform::payloadOf<ByteString>(record);
  const bool isRecord = bytes != nullptr && bytes->size() == recordLength;
  return exported([&] {
    if (status != nullptr)
      *status = platform::ownedRef(static_cast<std::int8_t>(isRecord ? (*bytes)[statusOffset] : 0));
    return isRecord ? 0 : kM11ParamErr;
  });
}

}  // namespace wlanctl
