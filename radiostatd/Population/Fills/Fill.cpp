/*
 * Copies sampled counter channels into message fields as tables of rows direct. `fill` drops rows
 * whose condition fails, looks up the channel and lets the field's shape choose the copier, while
 * `accumulate` adds, so that one table can serve several groups. Bins and slice entries are found
 * again by label or position, but traffic elements are appended anew on each call.
 */
#include "radiostatd/Population/Fills/Fill.h"

#include <fmt/compile.h>

namespace radiostatd {
namespace {

Message& binLabelled(Message& message, MessagesKey list, TextKey labelKey, std::string_view label) {
  for (auto& bin : message.editList(list)) {
    if (bin.text(labelKey) == label) return bin;
  }
  auto& bin = message.append(list);
  bin.set(labelKey, label);
  return bin;
}

// An `always` row passes unchecked, so its lookup runs even if nothing has that exact name.
// `ifChannel` needs both the subgroup and the channel in it.
bool isPassedOver(const Fill& row, const ChannelGroup& group, std::string_view subgroupName) {
  if (row.when == Fill::always) return false;
  const auto* subgroup = group.subgroup(subgroupName);
  return !subgroup || (row.when == Fill::ifChannel && !subgroup->byName.contains(row.source.channel));
}

void copyNumber(Message& message, const Fill& row, const SampledChannel& channel) {
  const NumberKey field{row.field};
  if (row.state.empty()) {
    if (channel.format == countertap::Format::simple) message.set(field, channel.simpleValue());
    return;
  }
  // There is no early exit, so the last match wins: for "BT" among "BT", "BT Idle" and "Wlan", the
  // field keeps the time of "BT Idle".
  for (std::size_t state = 0; state < channel.states.size(); ++state) {
    if (containsText(channel.states[state], row.state)) message.set(field, channel.residencyInMilliseconds(state));
  }
}

void copyStates(Message& message, MessagesKey list, const SampledChannel& channel) {
  for (std::size_t state = 0; state < channel.states.size(); ++state) {
    binLabelled(message, list, "NWASB_state", channel.states[state])
        .set("NWASB_residentTime", channel.residencyInMilliseconds(state));
  }
}

void copyBuckets(Message& message, MessagesKey list, const SampledChannel& channel) {
  // Hits are read by bucket position, so `index` must advance exactly once per bucket.
  for (std::size_t index = 0; const auto& [lower, upper] : channel.buckets) {
    const auto label = fmt::format(FMT_COMPILE("{} - {} {}"), lower, upper, channel.unitLabel);
    setHistogramBin(message, list, label, channel.hits(index++));
  }
}

void copyTraffic(Message& message, const Fill& row, const ChannelGroup& group) {
  for (const auto& [category, name] : row.traffic) {
    const auto* channel = group.find(row.source.subgroup, name);
    // An absent channel adds no element, so an element's position says nothing about its category.
    if (!channel) continue;
    auto& element = message.append(MessagesKey{row.field});
    element.set("NWAT_traffic", category);
    element.set("NWAT_value", channel->simpleValue());
  }
}

}  // namespace

void fill(Message& message, const ChannelGroup& group, std::span<const Fill> rows) { fill(message, group, {}, rows); }

void fill(Message& message, const ChannelGroup& group, std::string_view subgroup, std::span<const Fill> rows) {
  for (const auto& row : rows) {
    const auto rowSubgroup = row.source.subgroup.empty() ? subgroup : row.source.subgroup;
    if (isPassedOver(row, group, rowSubgroup)) continue;
    // Traffic rows have an empty channel name, so they must branch off before the single lookup
    // below.
    if (!row.traffic.empty()) {
      copyTraffic(message, row, group);
      continue;
    }
    const auto* channel = group.find(rowSubgroup, row.source.channel);
    if (!channel) continue;
    if (row.field.field().shape() == FieldShape::number) {
      copyNumber(message, row, *channel);
    } else if (row.field.field().record == "NWASB") {
      copyStates(message, MessagesKey{row.field}, *channel);
    } else {
      copyBuckets(message, MessagesKey{row.field}, *channel);
    }
  }
}

// Reads each row from the given subgroup, not from one that the row names. Slices holding 3 and 2
// leave 5.
void accumulate(Message& message, const ChannelGroup& group, std::string_view subgroup, std::span<const Fill> rows) {
  for (const auto& row : rows) {
    if (isPassedOver(row, group, subgroup)) continue;
    const NumberKey field{row.field};
    if (const auto* channel = group.find(subgroup, row.source.channel)) {
      message.set(field, message.u64(field) + channel->simpleValue());
    }
  }
}

void setHistogramBin(Message& message, MessagesKey list, std::string_view label, std::uint64_t hits) {
  binLabelled(message, list, "NWAHB_bin", label).set("NWAHB_hits", hits);
}

// Pads the list to `sliceCount` first, so slice 1 stands at position 1 even when slice 0 has no
// data. `slice` must be less than `sliceCount`.
Message& sliceEntry(Message& message, MessagesKey list, std::size_t slice) {
  while (message.list(list).size() < sliceCount) message.append(list);
  return message.editList(list)[slice];
}

std::string sliceName(std::string_view prefix, std::size_t slice) {
  return std::string{prefix} + std::to_string(slice);
}

}  // namespace radiostatd
