/*
 * Turns the statistics catalogue into property lists that tell a client which channels exist and
 * how to read them. A single walk over the catalogue numbers the channels and describes the wanted
 * items. The radio's legend query and the log pipe's legend both use it with filters that exclude
 * each other, so their identifiers never collide.
 */
#include "standins/radio/Statistics/Legend.h"

#include "platform/base/Enumeration.h"
#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/value/PropertyList.h"

namespace standins::radio {
namespace {

namespace legend = drvbus::statistics::legend;
using LegendQuery = drvbus::morvane80211_ctp_legend_query_t;

// The parts of a pattern must hold together. An empty prefix, infix or suffix matches any name by
// itself, but an empty `is` would match no real name and needs its own test. A field that yields
// no text counts as empty.
bool matches(const LegendQuery::Pattern& pattern, std::string_view name) {
  const auto text = [](const auto& field) { return std::string{fixedFieldText(field).value_or("")}; };
  return name.starts_with(text(pattern.beginsWith)) && name.find(text(pattern.contains)) != std::string_view::npos &&
         name.ends_with(text(pattern.endsWith)) && (text(pattern.is).empty() || name == text(pattern.is));
}

Dictionary channelInfoOf(const LegendItem& item) {
  Dictionary info{{legend::format, rawValue(item.format)}};
  Array steps;
  if (item.format == drvbus::statistics::Format::state) {
    for (const auto& step : item.steps) steps.emplace_back(step.name);
    info.set(legend::unit, rawValue(drvbus::statistics::Unit::microseconds));
    info.set(legend::states, std::move(steps));
  } else {
    for (auto step = item.steps.begin(); step != item.steps.end(); ++step) {
      // A bucket ends where the next one begins, and the last is open: steps from 0, 10 and 50
      // give 0 to 10, 10 to 50 and 50 to INT32_MAX.
      const auto upper = step + 1 != item.steps.end() ? static_cast<std::int32_t>(step[1].from) : INT32_MAX;
      steps.emplace_back(Array{static_cast<std::int32_t>(step->from), upper});
    }
    info.set(legend::unitLabel, "ms");
    info.set(legend::buckets, std::move(steps));
  }
  return info;
}

Dictionary describeItem(const LegendItem& item, std::uint64_t id) {
  Array channels;
  for (const auto& channel : item.channels) channels.emplace_back(Array{id++, channel.name});
  Dictionary described{
      {legend::group, item.group}, {legend::subgroup, item.subgroup}, {legend::channels, std::move(channels)}};
  // An item without steps has simple channels, and its description carries no info entry.
  if (!item.steps.empty()) described.set(legend::info, channelInfoOf(item));
  return described;
}

/// Returns the property list that describes the wanted items of the catalogue.
std::string legendText(const std::function<bool(const LegendItem&)>& isWanted) {
  Array items;
  auto id = firstChannelID;
  for (const auto& item : statisticsCatalogue()) {
    if (isWanted(item)) items.emplace_back(describeItem(item, id));
    // Unwanted items use up their identifiers too. If the first item has 3 channels, the second
    // begins at 4 even when the first is left out.
    id += item.channels.size();
  }
  return *propertyListText(items);
}

}  // namespace

std::int32_t answerLegendQuery(Call& call) {
  auto query = loadPrefix<LegendQuery>(call.input);
  if (!query) return errors::invalidArgument;
  const auto text = legendText([&](const LegendItem& item) {
    return item.group != logPipeGroup && matches(query->group, item.group) && matches(query->subgroup, item.subgroup);
  });
  // `copyPrefix` would cut a longer text, and the client could not parse the rest.
  if (text.size() > query->reply.size()) return kernel::messageTooLarge;
  query->replyLength = static_cast<std::uint32_t>(copyPrefix(query->reply, asBytes(text)));
  return call.answer(bytesOf(*query));
}

ByteString logPipeLegend() {
  return copyOf(asBytes(legendText([](const LegendItem& item) { return item.group == logPipeGroup; })));
}

}  // namespace standins::radio
