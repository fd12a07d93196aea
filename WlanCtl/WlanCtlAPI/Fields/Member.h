#pragma once

#include <array>
#include <cstddef>

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/InterfaceRecords.h"

/// Gives a row of a field table the offset, width and capacity of a struct's member, so that a record which has a
/// struct in `platform/drvbus` is described only there. It is a macro because `offsetof` is one.
///
///     {MEMBER(Statistics, rxBytes), "RX_BYTES"},
///     {MEMBER(Scan, bssid).as(mac), "BSSID"},
///     {MEMBER(Scan, plan.channels).holding(channelFields).countedBy(MEMBER(Scan, plan.num_channels)), "CHANNELS"},
#define MEMBER(Record, name) \
  (::wlanctl::Member{offsetof(Record, name), ::wlanctl::kindOf<decltype(std::declval<Record>().name)>})

namespace wlanctl {

/// The kind that a member has by its type. A struct has no keys until `Member::holding` gives it a table.
template <class T>
inline constexpr Kind kindOf{Kind::Form::dictionary, sizeof(T)};
template <class T>
  requires std::is_integral_v<T> || std::is_enum_v<T>
inline constexpr Kind kindOf<T>{Kind::Form::integer, sizeof(T), sizeof(T)};
template <>
inline constexpr Kind kindOf<double> = fields::f64;
template <class T, std::size_t count>
inline constexpr Kind kindOf<T[count]> = kindOf<T>.times(count);
template <class T, std::size_t count>
inline constexpr Kind kindOf<std::array<T, count>> = kindOf<T>.times(count);
template <std::size_t size>
inline constexpr Kind kindOf<std::array<std::uint8_t, size>> = fields::data(size);
template <std::size_t size>
inline constexpr Kind kindOf<char[size]> = fields::text(size);

namespace fields {

using Channel = platform::drvbus::morvane80211_channel;

/// The keys of the driver's channel entry. Its version is left alone.
inline constexpr Field channelFields[] = {{MEMBER(Channel, channel), "CHANNEL"},
                                          {MEMBER(Channel, flags), "CHANNEL_FLAGS"}};
inline constexpr Kind channelEntry = nested(sizeof(Channel), channelFields);

}  // namespace fields
}  // namespace wlanctl
