#pragma once

#include <cstdint>
#include <string_view>

#include "platform/drvbus/DriverCodes.h"
#include "platform/drvbus/Service.h"

/// What a driver offers to Countertap, the statistics layer. A statistics channel is one named counter, state machine
/// or histogram; it has nothing to do with a radio channel. The legend says which of them exist, and a sample gives
/// their values.
namespace platform::drvbus::statistics {

/// The properties of a service that has channels. Its `keys::countertapLegend` holds its whole legend as the bytes of a
/// property list, or no bytes where the legend is too large and `Request::legendQuery` gives it in parts.
namespace properties {
inline constexpr std::string_view entryID = keys::entryID;
/// A text that contains "WLAN" for the radio or "LSPipe" for its log pipe.
inline constexpr std::string_view driverName = "CountertapDriverName";
/// A log pipe, or one of its parents, has one of these two texts: "wlan0" or "morvanesys.driver.Halyard".
inline constexpr std::string_view logIdentifier = "LogIdentifier";
inline constexpr std::string_view owner = "Owner";
}  // namespace properties

inline constexpr std::string_view logPipeClass = "LSPipe";

/// A legend is an array of items. An item is a dictionary that lists channels of one subgroup which share their format,
/// unit and states or buckets. What the legend says of a channel holds as long as the service's entry identifier does.
///
///     {CountertapGroupName = "BT Coex", CountertapSubGroupName = "Antenna Ownership",
///      CountertapChannelInfo = {Format = 2, Unit = 0x0100007900000000, States = ["BT", "Wlan"]},
///      CountertapChannels = [[4711, "Antenna Ownership while on 2GHz"]]}
namespace legend {
inline constexpr std::string_view group = "CountertapGroupName";
inline constexpr std::string_view subgroup = "CountertapSubGroupName";
inline constexpr std::string_view channels = "CountertapChannels";  ///< Arrays of a channel's identifier and name.
inline constexpr std::string_view info = "CountertapChannelInfo";   ///< Simple channels need none.
// These are the keys of the info.
inline constexpr std::string_view format = "Format";
inline constexpr std::string_view unit = "Unit";            ///< The unit of residencies.
inline constexpr std::string_view unitLabel = "UnitLabel";  ///< The unit of bucket bounds, for people: "ms".
inline constexpr std::string_view states = "States";        ///< The names of the states.
inline constexpr std::string_view buckets = "Buckets";      ///< Arrays of a lower and an upper bound.
}  // namespace legend

/// A channel's format says how many 64-bit words it has in a sample.
enum class Format : std::uint8_t {
  simple = 1,     ///< One word, a signed number.
  state = 2,      ///< Two words for each state: the time spent in it (its residency), then how often it was entered.
  histogram = 3,  ///< One word for each bucket, its hits.
};

/// A unit of time is a power of ten of a second. The top byte says "time", and bits 32 to 39 hold the exponent plus
/// 127.
enum class Unit : std::uint64_t {
  none = 0,
  nanoseconds = 0x01'0000'76'00000000,
  microseconds = 0x01'0000'79'00000000,
  milliseconds = 0x01'0000'7C'00000000,
  seconds = 0x01'0000'7F'00000000,
};

/// Samples are taken over a connection of this type, which the service with the channels opens.
inline constexpr ConnectionType connectionType{5};

/// The connection's one method. Its input is a list of 64-bit channel identifiers, and its output is the words of those
/// channels in the same order, with nothing between them. An identifier that the driver lacks fails the whole call.
inline constexpr std::uint32_t sampleSelector = 0;
/// The virtual radio takes that call as a request of this number, so a test can refuse or script it like any other.
inline constexpr Request sampleRequest{0x1'0000};

}  // namespace platform::drvbus::statistics
