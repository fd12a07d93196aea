#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Population/Fills/ChannelIndex.h"

namespace radiostatd {

/// The chip has two radios, its slices, and reports many counters for each.
inline constexpr std::size_t sliceCount = 2;

/// The values of "NWAT_traffic". BK, BE, VO and VI are the access categories; SU is single-user.
enum class TrafficCategory : std::int32_t { rx, tx, txBK, txBE, txVO, txVI, rxSU, txSU, rxOFDMA, txOFDMA, rxMUMIMO };

struct TrafficChannel {
  TrafficCategory category;
  std::string_view name;
};

/// One row of a fill table: a field and the channel that it comes from. The field says what is copied. A number takes a
/// simple value, a list of "NWASB" the states, and a list of "NWAHB" the buckets.
struct Fill {
  /// A row that names no subgroup reads the one that `fill` is given.
  struct Source {
    constexpr Source(const char* channel) : channel{channel} {}
    constexpr Source(const char* subgroup, const char* channel) : subgroup{subgroup}, channel{channel} {}

    std::string_view subgroup;
    std::string_view channel;
  };

  enum When {
    always,      ///< A missing channel is logged.
    ifSubgroup,  ///< The row is passed over unless a subgroup has exactly its name.
    ifChannel,   ///< The row is passed over unless a channel has exactly its name.
  };

  AnyKey field;
  Source source;
  When when = always;
  std::string_view state;
  std::span<const TrafficChannel> traffic;
};

/// Makes a row whose number is the time, in milliseconds, spent in the last state whose name contains `state`.
constexpr Fill residency(NumberKey field, Fill::Source source, std::string_view state) {
  return {.field = field, .source = source, .state = state};
}

/// Makes a row that appends one "NWAT" for each of several channels of a subgroup.
constexpr Fill traffic(MessagesKey field, const char* subgroup, std::span<const TrafficChannel> channels,
                       Fill::When when = Fill::ifSubgroup) {
  return {.field = field, .source = {subgroup, ""}, .when = when, .traffic = channels};
}

/// Copies the channels of `rows` into their fields. A missing channel leaves its field unset.
void fill(Message& message, const ChannelGroup& group, std::span<const Fill> rows);
void fill(Message& message, const ChannelGroup& group, std::string_view subgroup, std::span<const Fill> rows);
/// Adds simple values to what the fields hold.
void accumulate(Message& message, const ChannelGroup& group, std::string_view subgroup, std::span<const Fill> rows);

/// Sets the hits of a list's "NWAHB" with that label, which is appended if it is missing.
void setHistogramBin(Message& message, MessagesKey list, std::string_view label, std::uint64_t hits);

/// Gives a slice's element of a list that is read by position, and so has either no element or one for each slice.
Message& sliceEntry(Message& message, MessagesKey list, std::size_t slice);

/// Gives "<prefix><slice>", as groups are named.
std::string sliceName(std::string_view prefix, std::size_t slice);

}  // namespace radiostatd
