#include "standins/radio/Statistics/Legend.h"

#include "platform/base/Enumeration.h"
#include "platform/value/PropertyList.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {
namespace {

namespace legend = drvbus::statistics::legend;

Dictionary channelInfoOf(const LegendItem& item) {
  Dictionary info{{legend::format, rawValue(item.format)}};
  Array steps;
  if (item.format == drvbus::statistics::Format::state) {
    for (const auto& step : item.steps) steps.emplace_back(step.name);
    info.set(legend::unit, rawValue(drvbus::statistics::Unit::microseconds));
    info.set(legend::states, std::move(steps));
  } else {
    for (auto step = item.steps.begin(); step != item.steps.end(); ++step) {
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
  if (!item.steps.empty()) described.set(legend::info, channelInfoOf(item));
  return described;
}

}  // namespace

std::string legendText(const std::function<bool(const LegendItem&)>& isWanted) {
  Array items;
  auto id = firstChannelID;
  for (const auto& item : statisticsCatalogue()) {
    if (isWanted(item)) items.emplace_back(describeItem(item, id));
    id += item.channels.size();
  }
  return *propertyListText(items);
}

}  // namespace standins::radio
